// A studio for each test, and ways to judge its pictures.
#pragma once

#include "studio.h"

#include <gtest/gtest.h>

#include <filesystem>

inline constexpr Pixel white_pixel{255, 255, 255, 255};

inline int difference(const Pixel& a, const Pixel& b)
{
    return std::max(
        {std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue), std::abs(a.alpha - b.alpha)});
}

// How many pixels the eye can tell apart.
inline int differences(const Picture& a, const Picture& b, int tolerance = 12)
{
    if (a.pixels.size() != b.pixels.size()) return INT_MAX;
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) count += difference(a.pixels[i], b.pixels[i]) > tolerance;
    return count;
}

class StudioTest : public testing::Test, public Studio {
  protected:
    StudioTest() { frame(400, 300, 20); }

    // From the front, without the ground: y runs to the right and z upwards, 40 pixels a centimetre.
    void lookFromTheFront()
    {
        clearStage();
        lookThrough(L"parallel_front_view");
        frame(400, 300);
    }
    // Upright, across the middle of the view from the front.
    sDEObject* wall(double x = 0) const
    {
        return make(L"triangle_by_three_points3", {{x, -3, -1}, {x, 3, -1}, {x, 0, 5}});
    }
    sDEObject* segment(const de::Vec& from, const de::Vec& to) const
    {
        return make(L"segment_by_two_points3", {from, to});
    }
    static void dropHiddenParts(sDEObject* object)
    {
        DEGraphicAttributesInfo change{};
        change.hiddenFlags = 1;
        DEProcessMessage(object, names::set_graphic_attributes_info, &change);
        DEProcessTasks(0);
    }
    Pixel at(const Picture& shown, const de::Vec& place) const { return shown.at(pixelOf(place).x, pixelOf(place).y); }

    // With ZYV_RENEW_PICTURES set, the picture becomes the stored one: look at it before you commit it.
    static testing::AssertionResult looksLike(const Picture& shown, const std::string& name)
    {
        const std::string stored = ZYV_SOURCE_DIR "/tests/interface/views/pictures/" + name + ".png";
        if (std::getenv("ZYV_RENEW_PICTURES")) shown.save(stored);
        const int wrong = differences(shown, Picture::load(stored));
        if (wrong <= std::ssize(shown.pixels) / 1000) return testing::AssertionSuccess();
        const std::string kept = std::filesystem::temp_directory_path() / ("zyv-" + name + ".png");
        shown.save(kept);
        return testing::AssertionFailure() << wrong << " pixels of " << kept << " differ from " << stored;
    }
};

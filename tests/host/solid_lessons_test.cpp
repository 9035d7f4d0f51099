// Lessons on solids, as a teacher gives them: the section of a cube, the net of a dodecahedron, the conics of a cone.

#include "lesson.h"
#include "zyvde-geometry3.h"
#include "zyvde-kernel.h"

#include <QProcess>
#include <QRegularExpression>

#include <numbers>

using namespace names;
using de::Vec;

namespace {

class SolidLesson : public Lesson {
  protected:
    double lastMeasure()
    {
        // NAN fails the comparisons in the tests if the message leaves the value unset.
        double value = NAN;
        DEProcessMessage(newest(real), get_real_double_value, &value);
        return value;
    }
    // Of the newest polyhedron or net, face by face.
    std::vector<Vec> corners(int faces, int sides)
    {
        DEPolynet3Info solid{};
        DEProcessMessage(newest(polynet3), get_polynet3_info, &solid);
        std::vector<Vec> found;
        // The corners lie in one flat list: with five sides, i = 7 is corner 2 of face 1.
        for (int i = 0; i < faces * sides; ++i) {
            const de::Point3 corner;
            double place[4];
            EXPECT_GT(de::mk().MKGetNetVertex3(solid.handle, i / sides, i % sides, corner), 0);
            de::mk().MKGetPointDoubleCoordinates3(corner, place);
            // The coordinates are homogeneous, so (2, 4, 6, 2) stands for the place (1, 2, 3).
            found.push_back(1 / place[3] * de::vec(place));
        }
        return found;
    }
    int kindOfConic()
    {
        DEConic3Info info{};
        DEProcessMessage(newest(conic3), get_conic3_info, &info);
        return info.type;
    }
    // The newest label shows the equation of a plane, which these places and the newest point satisfy to its digits.
    void expectEquationThrough(std::vector<Vec> places)
    {
        std::wstring shown;
        DEOutStreamToString collector(shown);
        DETextFacetRequest request{0, L"eqn", nullptr, 0, 0, 1, 1, 0, collector};
        ASSERT_GT(DEProcessMessage(newest(glabel), get_text_facet, &request), 0);
        // Markup and spaces go first, so "0.50x + 0.20y + 0.80z = 2.00" fits the pattern below,
        // where %lf also takes the sign. A term without a written coefficient would give fewer
        // than four numbers and fail.
        const QByteArray text = QString::fromStdWString(shown).remove(QRegularExpression("<[^>]*>| ")).toUtf8();
        Vec normal;
        double right = 0;
        ASSERT_EQ(std::sscanf(text, "%lfx%lfy%lfz=%lf", &normal.x, &normal.y, &normal.z, &right), 4) << text.data();
        places.push_back(placeOf(newest(point3)));
        for (const Vec place : places)
            EXPECT_NEAR((dot(normal, place) - right) / length(normal), 0, 0.15) << text.data();
    }
};

TEST_F(SolidLesson, TheSectionOfACubeBecomesARegularHexagon)
{
    // The centre of the base is the origin and (2, 2, 0) is a corner, so the edge is 4 and the top
    // lies at height 4.
    construct("cube_tool", {{-3, 3, 0}, {0, 0, 0}, {2, 2, 0}});
    const std::vector<Vec> cube = corners(6, 4);
    const double edge = length(cube[1] - cube[0]);
    ASSERT_NEAR(edge, 4, 0.05);

    construct("free_point_in_space3", {{2, -1.2, 4}, {-1.6, 2, 4}, {2, -2, 0.8}});
    const de::Objects points = all(point3);
    // The places are read back from the kernel, because the drags below must take hold of the
    // points where they really are.
    const Vec first = placeOf(points.end()[-3]), second = placeOf(points.end()[-2]), third = placeOf(points.back());
    construct("plane_by_three_points3", {first, second, third});
    const QPoint besideTheCube = spotOf({2, -2, 2}) - QPoint(25, 0);
    construct("polynet_intersection_with_visible_half_space3", {{2, 1, 3}});
    click(besideTheCube);
    ASSERT_EQ(all(polynet3).size(), 2u);
    pickTool("arrow_tool");
    pickContextMenu(besideTheCube, "edit_hide_show_menu");
    click(besideTheCube);
    EXPECT_EQ(std::ranges::count(selection(), newest(plane3)), 0) << "the plane is out of reach";

    // This place satisfies x + y - z = -2, the plane of the regular hexagon that the drags below
    // produce.
    const Vec onTheSection{0.8, 0.4, 3.2};
    construct("edges_and_faces_tool", {onTheSection});
    construct("area_of_object3", {onTheSection});
    // The hexagon joins midpoints of edges, so its side is edge / sqrt(2), and 3 * sqrt(3) / 2
    // times the side squared gives this, about 20.8 for an edge of 4.
    const double hexagon = 3 * std::sqrt(3) / 4 * edge * edge;
    // The area must differ at first, or the check after the drags wouldn't show that the measure
    // follows them.
    EXPECT_GT(std::fabs(lastMeasure() - hexagon), 0.3);
    pickTool("arrow_tool");
    dragAt(first, {2, 0, 4});
    dragAt(second, {0, 2, 4});
    dragAt(third, {2, -2, 2});
    EXPECT_NEAR(lastMeasure(), hexagon, 0.1);

    // The solid loses its bottom face, and the section is a pentagon over seven eighths of it.
    finish({2, -2, 2}, {2, -2, 3.5});
    // The plane falls from the top edge of the section to the third point, over a horizontal
    // distance of edge / 2 / sqrt(2). At height 3.5 the slope is 0.35 and the area 14 * 1.06 =
    // 14.8. The height is read back, as the drag needn't end exactly there.
    const double slope = (edge - placeOf(all(point3).end()[-2]).z) / (edge / 2) * std::numbers::sqrt2;
    EXPECT_NEAR(lastMeasure(), 7.0 / 8 * edge * edge * std::hypot(1, slope), 0.2);
}

TEST_F(SolidLesson, TheNetOfADodecahedronIsPrintedInItsTrueSize)
{
    construct("dodeca_tool", {{-3, 3, 0}, {0, 0, 0}, {1.3, 0.5, 0}});
    const double edge = length(corners(1, 5)[1] - corners(1, 5)[0]);
    const Vec upperRight{0.3, 1.3, 2.3};
    construct("polynet_free_folding_from_polynet3", {upperRight});
    ASSERT_EQ(all(polynet3).size(), 2u);

    // Looks at the newest polyhedron or net, so it speaks of the net only once that has been made.
    const auto isFlat = [&] {
        return std::ranges::all_of(corners(12, 5), [](Vec corner) { return std::fabs(corner.z) < 1e-9; });
    };
    pickTool("arrow_tool");
    move(spotOf(upperRight));
    mouse(QTest::MousePress, area(), spotOf(upperRight));
    QPoint hand = spotOf({0, 4, 2});
    // Pulls down four pixels at a time until the net lies flat; the window's height bounds the
    // loop. The step runs once more after the last move, hence the four pixels taken off at the
    // release.
    for (; !isFlat() && hand.y() < area()->height(); hand.ry() += 4) move(hand);
    mouse(QTest::MouseRelease, area(), hand - QPoint(0, 4));
    settle();
    ASSERT_TRUE(isFlat());

    pickContextMenu(spotOf({-0.5, -0.5, 0}), "context_insert_net_page_menu");
    // The box is in device pixels and the widget's height in logical ones, so the ratio has to be
    // divided out.
    const QPointF middle = boxOf(de::askObject(document(), get_active_page)).center() / area()->devicePixelRatioF();
    EXPECT_NEAR(middle.y(), area()->height() / 2, 2) << "the net is in sight";

    const QString file = folder.filePath("net.pdf");
    // The answer must be in place before the menu entry brings up the dialog.
    answerDialog([&](QWidget* dialog) {
        child<QLineEdit>(dialog, "filename")->setText(file);
        static_cast<QDialog*>(dialog)->accept();
    });
    pickMenu("file_print_menu");
    QProcess reader;
    // At 254 dots per inch a centimetre has 100 pixels, so a pixel covers 1e-4 square centimetres.
    // Without an output name the picture of page 2 goes to standard output.
    reader.start("pdftoppm", {"-r", "254", "-f", "2", "-singlefile", file});
    ASSERT_TRUE(reader.waitForFinished(patience));
    const QImage sheet = QImage::fromData(reader.readAllStandardOutput());
    double inked = 0; // square centimetres
    for (int y = 0; y < sheet.height(); ++y)
        for (int x = 0; x < sheet.width(); ++x) inked += qRed(sheet.pixel(x, y)) < 200 ? 1e-4 : 0;
    // Twelve pentagons, and the outer half of the line along the 38 edges of the outline.
    const double outline = 38 * edge * 0.05, pentagon = 1.25 / std::tan(std::numbers::pi / 5);
    EXPECT_NEAR(std::sqrt((inked - outline) / 12 / pentagon), edge, 0.005);

    pickMenu("document_goto_previous_page_menu");
    finish({0.8, 3, 0}, {0.8, 2, 2});
    EXPECT_FALSE(isFlat());
}

TEST_F(SolidLesson, TheSectionOfAConeTurnsFromEllipseToHyperbola)
{
    construct("circle_on_plane_by_center_and_point3", {{-3, 3, 0}, {0, 0, 0}, {0, 3, 0}});
    construct("cone_by_conic_and_point3", {{3, 0, 0}});
    move(spotOf({-0.5, -0.5, 0}));
    QTest::keyPress(mainWindow()->windowHandle(), Qt::Key_Shift, Qt::ShiftModifier);
    // The pointer first travels to the height with Shift held, then clicks there; the key is
    // released only after the click has settled.
    for (const auto action : {QTest::MouseMove, QTest::MouseClick}) {
        mouse(action, area(), spotOf({-0.5, -0.5, 5}), Qt::LeftButton, Qt::ShiftModifier);
        settle();
    }
    QTest::keyRelease(mainWindow()->windowHandle(), Qt::Key_Shift);
    ASSERT_EQ(all(quadric3).size(), 1u);
    ASSERT_NEAR(placeOf(newest(point3)).z, 5, 0.1);

    const Vec handle{4.5, -2, 0}, other{4.5, 4, 0}, onTheCone{1, 0.3, 2.5};
    construct("plane_by_three_points3", {handle, other, onTheCone});
    const Vec onThePlane{2, -3.5, 2};
    construct("line_by_two_planes3", {{0, -0.2, 4}, onThePlane});
    // The base circle and the section.
    ASSERT_EQ(all(conic3).size(), 2u);
    EXPECT_EQ(kindOfConic(), DEEllipse);

    // A conic in space has no equation of its own; its plane has one.
    construct("coordinates_tool", {onThePlane});
    expectEquationThrough({handle, other});
    pickTool("arrow_tool");
    // Near the third point, about (1, 0.3, 2.5), the plane rose 2.5 over 3.5, flatter than the
    // cone's sides. With the handle here it rises 2.5 over about 1, steeper than they are, so the
    // section becomes a hyperbola.
    const Vec nearer{-0.5, -4, 0};
    dragAt(handle, nearer);
    EXPECT_EQ(kindOfConic(), DEHyperbola);
    expectEquationThrough({nearer, other});

    finish(nearer, handle);
    EXPECT_EQ(kindOfConic(), DEEllipse);
}

} // namespace

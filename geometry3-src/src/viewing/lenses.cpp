// The optics of a view: how it makes a flat picture of space. Every lens has a scale, by which the user zooms.
//
// parallel_lens draws what leads away from the viewer aslant, as on squared paper; photo_lens draws it smaller the
// farther away it is, or not, when its coefficient is 0.

#include "objects/value-object.h"
#include "viewing/stored-numbers.h"

#include <numbers>

using namespace names;

namespace de {

namespace {

struct Lens {
    double scale = 1;
};

const Class<Lens> lens_class{
    .id = lens,
    .birth = DEDefined,
    .stored = {storedNumber<Lens, &Lens::scale>(scale, Value)},
    .messages = {{get_lens_scale,
                  [](const Lens& rep, double& scale) {
                      scale = rep.scale;
                      return 0;
                  }},
                 {set_lens_scale,
                  [](Lens& rep, const double& scale) { // who sets it tells the observers
                      rep.scale = scale;
                      return 0;
                  }}},
};

double scaleOf(sDEObject* object)
{
    return repOf<Lens>(object, lens)->scale;
}

// ---------------------------------------------------------------------------------------------- parallel lens

struct ParallelLens {
    double angle = 45; // of the lines that lead away from the viewer
    double scale = 1;  // of lengths on them
};

int getParallelMatrix(sDEObject* object, const ParallelLens& rep, double (&m)[16])
{
    constexpr double depth = 30;
    const double s = scaleOf(object), angle = rep.angle * std::numbers::pi / 180;
    std::fill_n(m, 16, 0.0);
    m[0] = m[5] = s;
    m[8] = -rep.scale * std::cos(angle) * s;
    m[9] = -rep.scale * std::sin(angle) * s;
    m[10] = -1 / depth;
    m[15] = 1;
    return 0;
}

const Class<ParallelLens> parallel_lens_class{
    .id = parallel_lens,
    .parent = lens,
    .stored = {storedNumber<ParallelLens, &ParallelLens::angle>(vanishing_angle, Value),
               {vanishing_scale,
                [](const ParallelLens& rep, std::wstring& text) { text += exactNumberText(rep.scale, 6); },
                [](ParallelLens& rep, const wchar_t* text) { return readLeadingNumber(text, rep.scale) != nullptr; },
                Value}},
    .messages = {{get_lens_matrix, getParallelMatrix}},
};

// ---------------------------------------------------------------------------------------------- photo lens

struct PhotoLens {
    double perspective = 0; // how much smaller things get with each unit of distance
};

int getPhotoMatrix(sDEObject* object, const PhotoLens& rep, double (&m)[16])
{
    constexpr double depth = 60; // that the view shows before and behind its centre
    const double s = scaleOf(object), p = rep.perspective;
    // With a strong perspective the viewer stands inside that depth, and what is behind him is left out.
    const double eye = p > 0 ? std::min(0.9 / p, depth) : depth;
    const double near = eye - depth, far = eye + depth;
    std::fill_n(m, 16, 0.0);
    m[0] = m[5] = s;
    m[10] = (p * near - 2) / far;
    m[11] = -p;
    m[14] = (eye * 2 * p * depth + near) / far;
    m[15] = 1;
    return 0;
}

const Class<PhotoLens> photo_lens_class{
    .id = photo_lens,
    .parent = lens,
    .stored = {storedNumber<PhotoLens, &PhotoLens::perspective>(pcoef, Value)},
    .messages = {{get_lens_matrix, getPhotoMatrix}},
};

} // namespace

DE_REGISTRATION(Lens, lens_class)
DE_REGISTRATION(ParallelLens, parallel_lens_class)
DE_REGISTRATION(PhotoLens, photo_lens_class)

} // namespace de

// Reads what objects draw, where only its places matter.
#pragma once

#include "zyvde-base-names.h"
#include "zyvde-base.h"

namespace de {

// `take` gets each command of the kernel for what lies within the volume: points, curves or surfaces, as the flags say.
template <class Take>
void readDrawing(sDEObject* object, sMKTransfo3* volume, int flags, Take take, sDEObject* view = nullptr)
{
    DEGraphicDevice device{};
    device.clipTransfo = device.clipTransfo2 = volume;
    device.view = view;
    device.kernel.flags = flags;
    device.kernel.user = &take;
    device.kernel.process = [](void* user, const MKGraphicDeviceData* data) { (*static_cast<Take*>(user))(*data); };
    DEProcessMessage(object, names::render_graphic3, &device);
}

} // namespace de

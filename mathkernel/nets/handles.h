#pragma once
// The objects behind the handles of nets.

#include "nets/folding3.h"
#include "subsets/handles.h"

namespace mk {

template <> struct Behind<sMKNet3> : std::type_identity<Nets::Net> {
};
template <> struct Behind<sMKNetFoldingContext3> : std::type_identity<Nets::FoldingContext> {
};

// Runs the body of an entry point on the object behind a handle.
template <class Handle, class Body> int on(Handle* handle, Body body)
{
    return guarded([&] { return int(body(*out(handle))); });
}

} // namespace mk

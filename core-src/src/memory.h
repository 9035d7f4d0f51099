// Memory for objects and their attributes. Blocks of one size come from the same large pieces, one behind the other, so
// that a figure lies in memory in the order in which it was built, and a drag walks through it in that order.
#pragma once

#include <cstddef>

namespace de {

void* takeMemory(size_t size);
void returnMemory(void* memory, size_t size);

} // namespace de

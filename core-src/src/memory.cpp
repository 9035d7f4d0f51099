#include "memory.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <sys/mman.h>

namespace de {

namespace {

constexpr size_t line = 64; // of the processor's cache
#ifdef __SANITIZE_ADDRESS__
constexpr size_t largest = 0; // the sanitizer has to see every block
#else
constexpr size_t largest = 1024;
#endif
constexpr size_t huge_page = 2 << 20;

struct FreeBlock {
    FreeBlock* next;
};
FreeBlock* free_blocks[largest / line + 1];

// Pieces grow with the figure, up to the size that the system can map as one page.
char* piece = nullptr;
size_t piece_left = 0;
size_t piece_size = 32 << 10;

size_t lines(size_t size)
{
    return (size + line - 1) / line;
}

} // namespace

void* takeMemory(size_t size)
{
    if (size > largest) return ::operator new(size, std::align_val_t(line));
    const size_t count = lines(size);
    if (FreeBlock* block = free_blocks[count]) {
        free_blocks[count] = block->next;
        return block;
    }
    if (piece_left < count * line) {
        piece_size = std::min(2 * piece_size, huge_page);
        piece = static_cast<char*>(::operator new(piece_size, std::align_val_t(piece_size)));
        if (piece_size == huge_page) madvise(piece, piece_size, MADV_HUGEPAGE);
        piece_left = piece_size;
    }
    void* memory = piece;
    piece += count * line;
    piece_left -= count * line;
    return memory;
}

void returnMemory(void* memory, size_t size)
{
    if (size > largest) return ::operator delete(memory, std::align_val_t(line));
    FreeBlock*& first = free_blocks[lines(size)];
    first = new (memory) FreeBlock{first};
}

} // namespace de

#include <emscripten/heap.h>
#include <malloc.h>

#include <new>
#include <utility>

#include "platform/memory.h"

namespace platform {
namespace {

bool ranOut = false;
[[maybe_unused]] const std::new_handler before = std::set_new_handler([] {
    ranOut = true;
    throw std::bad_alloc();
});

}  // namespace

Memory usedMemory() {
    const struct mallinfo own = mallinfo();
    return {static_cast<std::size_t>(own.uordblks), static_cast<std::size_t>(own.fordblks), emscripten_get_heap_size()};
}

std::size_t memoryForPictures() { return 56u << 20; }

bool memoryRanOut() { return std::exchange(ranOut, false); }

}  // namespace platform

#include <emscripten/heap.h>
#include <malloc.h>

#include "platform/memory.h"

namespace platform {

Memory usedMemory() {
    const struct mallinfo own = mallinfo();
    return {static_cast<std::size_t>(own.uordblks), static_cast<std::size_t>(own.fordblks), emscripten_get_heap_size()};
}

}  // namespace platform

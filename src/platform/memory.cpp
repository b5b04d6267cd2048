/*
 * Takes the figures of the heap from glibc's mallinfo2, and the resident pages from the second
 * number in /proc/self/statm.
 */
#include "platform/memory.h"

#include <malloc.h>
#include <unistd.h>

#include <fstream>

namespace platform {

Memory usedMemory() {
    const struct mallinfo2 own = mallinfo2();
    std::size_t pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    // Large blocks are mapped outside the heap and counted apart, in hblkhd.
    return {own.uordblks + own.hblkhd, own.fordblks, resident * static_cast<std::size_t>(sysconf(_SC_PAGESIZE))};
}

std::size_t memoryForPictures() { return 96u << 20; }  // a kitchen and its popups

bool memoryRanOut() { return false; }

}  // namespace platform

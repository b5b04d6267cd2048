#pragma once
#include <cstddef>

namespace platform {

struct Memory {
    std::size_t taken = 0, free = 0;  // of what the program has asked for
    std::size_t entire = 0;           // that it takes from the machine
};
Memory usedMemory();

// Whether the program has asked in vain since this was asked last. A page may take only so much (browser/link.txt).
bool memoryRanOut();

// What pictures that come out of files may take together while nobody draws them.
std::size_t memoryForPictures();

}  // namespace platform

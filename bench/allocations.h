#pragma once
#include <cstddef>

// How often this thread has asked for memory.
extern thread_local std::size_t allocations;

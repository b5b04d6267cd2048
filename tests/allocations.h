#pragma once
#include <cstddef>
#include <optional>

// Part of the address sanitizer, which counts for the tests; absent in other builds.
extern "C" __attribute__((weak)) int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, std::size_t),
                                                                               void (*)(const volatile void*));

inline int allocationsSoFar = 0;

// How often this asks for memory; none where nobody counts.
template <class F>
std::optional<int> allocationsOf(F&& run) {
    if (!__sanitizer_install_malloc_and_free_hooks) return std::nullopt;
    static const int installed = __sanitizer_install_malloc_and_free_hooks([](const volatile void*, std::size_t) { ++allocationsSoFar; },
                                                                           [](const volatile void*) {});
    if (!installed) return std::nullopt;
    const int before = allocationsSoFar;
    run();
    return allocationsSoFar - before;
}

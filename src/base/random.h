#pragma once
#include <cstddef>
#include <cstdint>

namespace base {

// The one source of chance. The same seed gives the same run on every machine.
class Random {
public:
    explicit Random(std::uint64_t seed) : state_(seed) {}
    virtual ~Random() = default;

    virtual double next();                                  // at least 0, below 1
    int between(int least, int most);                       // both ends included
    std::size_t index(std::size_t count);                   // below count; count must not be 0
    double between(double least, double most) { return least + next() * (most - least); }

private:
    std::uint64_t state_;
};

}  // namespace base

#include "base/random.h"

#include "base/text.h"

namespace base {

double Random::next() {  // splitmix64
    std::uint64_t z = (state_ += 0x9E3779B97F4A7C15u);
    z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9u;
    z = (z ^ (z >> 27)) * 0x94D049BB133111EBu;
    return static_cast<double>((z ^ (z >> 31)) >> 11) * 0x1p-53;
}

int Random::randomValue(int least, int most) {
    if (most <= least) return least;
    const double count = static_cast<double>(most) - least + 1;
    return static_cast<int>(least + static_cast<std::int64_t>(next() * count));
}

std::size_t Random::index(std::size_t count) { return static_cast<std::size_t>(next() * static_cast<double>(count)); }

std::string Random::randomSet(std::string_view set) {
    return set.size() < 2 ? "" : randomElement(split(set.substr(1, set.size() - 2), ","));
}

}  // namespace base

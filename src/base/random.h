#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace base {

// The one source of chance. The same seed gives the same run on every machine.
class Random {
public:
    explicit Random(std::uint64_t seed) : state_(seed) {}
    virtual ~Random() = default;

    virtual double next();  // at least 0, below 1
    double randomNumber(double least, double most) { return least + next() * (most - least); }
    int randomValue(int least, int most);  // both ends included
    std::size_t index(std::size_t count);  // below count; count must not be 0
    template <class T>
    T randomElement(const std::vector<T>& list) {  // a new one when the list is empty
        return list.empty() ? T() : list[index(list.size())];
    }
    std::string randomSet(std::string_view set);  // one of "[a,b,c]"

private:
    std::uint64_t state_;
};

}  // namespace base

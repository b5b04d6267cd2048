#pragma once
#include <utility>
#include <vector>

namespace base {

// Takes those that fit out of a list, and answers them in their order. What the end of one of them sets off may come back to the
// list: so keep the answer until the list may change again.
template <class T, class Fits>
[[nodiscard]] std::vector<T> takeOut(std::vector<T>& list, Fits fits) {
    std::vector<T> taken;
    std::size_t kept = 0;
    for (T& one : list)
        if (fits(std::as_const(one)))
            taken.push_back(std::move(one));
        else if (T& place = list[kept++]; &place != &one)
            place = std::move(one);
    list.resize(kept);
    return taken;
}

}  // namespace base

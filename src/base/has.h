#pragma once
#include <algorithm>

namespace base {

template <class List, class Item>
bool has(const List& list, const Item& item) {
    return std::find(std::begin(list), std::end(list), item) != std::end(list);
}

}  // namespace base

// What the standard library of the browser's compiler lacks: that of Debian 13 only reads no numbers with a fraction, that of Debian 12 lacks
// all of this. It is included before everything else, and can go, with compiler.cpp, once the game compiles without.
#pragma once
#include <charconv>

#if _LIBCPP_VERSION < 200000
namespace std {

from_chars_result from_chars(const char* first, const char* last, double& value);

}  // namespace std
#endif

#if _LIBCPP_VERSION < 16000
#include <algorithm>
#include <bit>
#include <cstring>
#include <functional>
#include <iterator>
#include <ranges>
#include <utility>

namespace std {

template <class To, class From>
To bit_cast(const From& from) {
    To to;
    std::memcpy(&to, &from, sizeof to);
    return to;
}

// Numbers with a fraction, the shortest text that reads as the same number.
to_chars_result to_chars(char* first, char* last, double value, chars_format format);

}  // namespace std

namespace std::ranges {

template <class Range, class Test, class Projection = identity>
auto find_if(Range&& range, Test test, Projection projection = {}) {
    return std::find_if(begin(range), end(range), [&](auto&& item) -> bool { return std::invoke(test, std::invoke(projection, item)); });
}
template <class Range, class T, class Projection = identity>
auto find(Range&& range, const T& value, Projection projection = {}) {
    return ranges::find_if(range, [&](auto&& item) { return item == value; }, projection);
}
template <class Range, class Test, class Projection = identity>
bool any_of(Range&& range, Test test, Projection projection = {}) {
    return ranges::find_if(range, test, projection) != end(range);
}
template <class Range, class Test, class Projection = identity>
bool none_of(Range&& range, Test test, Projection projection = {}) {
    return !ranges::any_of(range, test, projection);
}
template <class Range, class Test, class Projection = identity>
bool all_of(Range&& range, Test test, Projection projection = {}) {
    return ranges::none_of(range, std::not_fn(test), projection);
}
template <class Range, class Test, class Projection = identity>
auto count_if(Range&& range, Test test, Projection projection = {}) {
    return std::count_if(begin(range), end(range), [&](auto&& item) -> bool { return std::invoke(test, std::invoke(projection, item)); });
}
template <class Range, class T, class Projection = identity>
auto count(Range&& range, const T& value, Projection projection = {}) {
    return ranges::count_if(range, [&](auto&& item) { return item == value; }, projection);
}
template <class Range, class Out>
auto copy(Range&& range, Out out) {
    return std::copy(begin(range), end(range), out);
}
template <class Range, class Out>
auto move(Range&& range, Out out) {
    return std::move(begin(range), end(range), out);
}
template <class Range, class Out, class Test>
auto copy_if(Range&& range, Out out, Test test) {
    return std::copy_if(begin(range), end(range), out, [&](auto&& item) -> bool { return std::invoke(test, item); });
}
template <class Range, class Out, class Test>
auto remove_copy_if(Range&& range, Out out, Test test) {
    return ranges::copy_if(range, out, std::not_fn(test));
}
template <class Range, class Out, class Change>
auto transform(Range&& range, Out out, Change change) {
    return std::transform(begin(range), end(range), out, [&](auto&& item) -> decltype(auto) { return std::invoke(change, item); });
}
template <class Range, class Less = less, class Projection = identity>
void stable_sort(Range&& range, Less isLess = {}, Projection projection = {}) {
    std::stable_sort(begin(range), end(range), [&](const auto& a, const auto& b) -> bool {
        return std::invoke(isLess, std::invoke(projection, a), std::invoke(projection, b));
    });
}
template <class Range, class Less = less, class Projection = identity>
auto max_element(Range&& range, Less isLess = {}, Projection projection = {}) {
    return std::max_element(begin(range), end(range), [&](const auto& a, const auto& b) -> bool {
        return std::invoke(isLess, std::invoke(projection, a), std::invoke(projection, b));
    });
}
template <class Range, class Test>
auto stable_partition(Range&& range, Test test) {
    const auto rest = std::stable_partition(begin(range), end(range), [&](const auto& item) -> bool { return std::invoke(test, item); });
    return subrange(rest, end(range));
}
template <class Range>
bool is_sorted(Range&& range) {
    return std::is_sorted(begin(range), end(range));
}

}  // namespace std::ranges
#endif

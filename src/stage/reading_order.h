#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace stage {

// Letters that follow each other in one direction.
struct Stretch {
    std::size_t from, end;  // in bytes
    bool fromRight;
};

// The stretches of a line as they stand on it, from left to right: names may be Hebrew or Arabic, with Latin letters and numbers in them.
std::vector<Stretch> readingOrder(std::string_view line);

// What stands between such letters and goes to the left with them, as it looks there: " (" becomes ") ".
std::string mirrored(std::string_view signs);

// Whether a text has such letters and no others: it begins at the right.
bool readsFromRight(std::string_view text);

}  // namespace stage

#pragma once
#include <string>
#include <vector>

namespace art {

// The packed screens of a library, with the pictures that many of them show, such as plates and buttons, in atlases that they share:
// one more screen. What is in memory for one popup is there for all.
std::vector<std::string> shareAmong(std::vector<std::string> screens);

}  // namespace art

#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "stage/text_format.h"

namespace stage {

struct FormattedText {
    std::string text;
    TextFormat format;
};

// The little HTML that texts of the game use: <b>, <br>, <p align>, <font face size color> and character references. Other tags
// vanish.
std::vector<FormattedText> readHtml(std::string_view html, const TextFormat& format);

}  // namespace stage

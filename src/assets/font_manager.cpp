#include "assets/font_manager.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/text.h"

namespace assets {
namespace {

struct Font {
    const char* family;
    std::vector<std::string_view> authoredNames;
};
const Font fonts[] = {
    {"Game Arial", {"Arial", "Arial Regular"}},
    {"Game Hudson", {"Hudson", "Hudson Regular"}},
    {"Game MyriadPro Black", {"Myriad Pro Black", "MyriadPro Black", "MyriadProBlack"}},
    {"Game MyriadPro Black Cond", {"Myriad Pro Black Cond", "MyriadPro BlackCond", "MyriadPro Black Cond", "MyriadProBlackCond"}},
    {"Game MyriadPro Bold",
     {"Myriad Pro", "MyriadPro", "Myriad Pro Bold", "MyriadPro Bold", "MyriadProBold", "MyriadProBold Bold", "Myraid Pro Bold",
      "MyraidPro Bold", "Myraid Pro", "MyraidPro"}},
    {"Game MyriadPro BoldCond",
     {"Myriad Pro Cond", "MyriadPro Cond", "MyriadProCond", "Myriad Bold Condensed", "Myriad Pro Bold Condensed"}},
    {"Game MyriadPro Regular", {"MyriadPro Regular", "Myriad Pro Regular", "MyriadProRegular"}},
    {"Game MyriadPro Semibold",
     {"Myriad Pro Semibold", "MyriadPro Semibold", "MyriadProSemibold", "MyriadPro Semi Bold", "Myriad Pro Semi Bold", "Myriad Pro Light"}},
    {"Game Flash Regular", {"Flash FS", "Flash FS Regular"}},
};

constexpr double largestLeading = 500;  // more is a slip of the drawing program

}  // namespace

std::string_view FontManager::getFontType(std::string_view authoredName) {
    for (const Font& font : fonts)
        if (std::find(font.authoredNames.begin(), font.authoredNames.end(), authoredName) != font.authoredNames.end()) return font.family;
    return {};
}

std::optional<stage::TextFormat> FontManager::getNewTextFormat(stage::TextFormat format) {
    if (!base::contains(base::lowerCase(format.font), "game")) format.font = getFontType(format.font);
    if (format.font.empty()) return std::nullopt;
    if (std::abs(format.leading) > largestLeading) format.leading = format.size;
    if (std::isnan(format.letterSpacing)) format.letterSpacing = 0;
    return format;
}

void FontManager::setFontTextField(stage::TextField* field) {
    if (!field) return;
    stage::TextFormat authored = field->defaultFormat();
    authored.font = field->format().font.value_or(authored.font);
    const auto format = getNewTextFormat(std::move(authored));
    if (!format) return;
    field->setDefaultFormat(*format);
    field->setFont(format->font);
}

}  // namespace assets

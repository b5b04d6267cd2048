#pragma once
#include <optional>
#include <string_view>

#include "stage/text_field.h"

namespace assets {

// Drawings name fonts that the game doesn't have, "Myriad Pro Bold". Each stands for one of its own.
struct FontManager {
    static std::string_view getFontType(std::string_view authoredName);  // "Game MyriadPro Bold"; empty for a name that nobody knows
    static std::optional<stage::TextFormat> getNewTextFormat(stage::TextFormat format);  // none when its font isn't known
    static void setFontTextField(stage::TextField* field);                               // left as it is when its font isn't known
};

}  // namespace assets

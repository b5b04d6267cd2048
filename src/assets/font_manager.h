#pragma once
#include <optional>
#include <string_view>

#include "assets/font_container.h"
#include "stage/text_field.h"

namespace assets {

// Gives text fields the fonts of the game in place of those that their drawing names.
class FontManager {
public:
    static void addFonts(const FontContainerBase::FontsMap& fonts);
    inline static bool debugMode = false;  // a field whose font nobody knows becomes red, and the developer's log tells of it

    static std::string_view getFontType(std::string_view authoredName);  // "Game MyriadPro Bold"; empty for a name that nobody knows
    static std::optional<stage::TextFormat> getNewTextFormat(stage::TextFormat format);  // none when its font isn't known
    static void setFontTextField(stage::TextField* field);                               // left as it is when its font isn't known

private:
    inline static FontContainerBase::FontsMap fonts_;  // for all fields, like the letters themselves
};

}  // namespace assets

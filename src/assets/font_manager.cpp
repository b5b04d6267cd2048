#include "assets/font_manager.h"

#include <cmath>

#include "base/log.h"
#include "base/text.h"

namespace assets {
namespace {

constexpr double largestLeading = 500;  // more is a slip of the drawing program

}  // namespace

void FontManager::addFonts(const FontContainerBase::FontsMap& fonts) {
    for (const auto& [authoredName, family] : fonts) fonts_.insert_or_assign(authoredName, family);
}

std::string_view FontManager::getFontType(std::string_view authoredName) {
    const auto found = fonts_.find(authoredName);
    return found == fonts_.end() ? std::string_view() : found->second;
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
    if (!format) {
        if (!debugMode) return;
        base::Trace::write(base::LogLevel::warning, "No font of the game for " + field->defaultFormat().font + ": " + field->text());
        field->background = 0xff0000;
        return;
    }
    field->setDefaultFormat(*format);
    field->setFont(format->font);
}

}  // namespace assets

#pragma once
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>

namespace assets {

// A set of fonts. Drawings name fonts that the game doesn't have: each of its own stands for some of them.
class FontContainerBase {
public:
    using FontsMap = std::map<std::string, std::string, std::less<>>;  // "Myriad Pro Bold" is "Game MyriadPro Bold"
    const FontsMap& fontsMap() const { return fontsMap_; }

protected:
    FontContainerBase() = default;
    void registFont(const std::string& family, std::initializer_list<const char*> authoredNames);

private:
    FontsMap fontsMap_;
};

struct FontContainerEn : FontContainerBase {
    FontContainerEn();
};

}  // namespace assets

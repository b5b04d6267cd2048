#pragma once
#include <map>
#include <pugixml.hpp>
#include <string>
#include <string_view>

#include "stage/symbol.h"

namespace art {

// The style rules of a drawing, as far as text fields need them: rules for classes and for elements.
class Styles {
public:
    explicit Styles(const pugi::xml_document& document);
    // Of the element or what it inherits from; empty when nobody says.
    std::string get(const pugi::xml_node& element, std::string_view property) const;

private:
    std::map<std::string, std::map<std::string, std::string, std::less<>>, std::less<>> rules_;  // ".title", "text"
};

// A <text> element as a text field, in units of the drawing. `scale` is how much larger it is drawn.
stage::TextPart textPart(const pugi::xml_node& element, const Styles& styles, stage::Fonts& fonts, double scale);

}  // namespace art

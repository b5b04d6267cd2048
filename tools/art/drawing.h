#pragma once
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <pugixml.hpp>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "stage/geometry.h"

// The art compiler: turns drawings (SVG) into art libraries and images. How to draw is told at the top of data/art/kit.svg.
namespace art {

// What is wrong with a drawing: the element, and what to do about it.
struct Mistake : std::runtime_error {
    Mistake(const pugi::xml_node& element, const std::string& advice);
    using std::runtime_error::runtime_error;
};

// The vector icons, by name.
class Icons {
public:
    explicit Icons(const std::filesystem::path& file);
    ~Icons();
    std::string body(std::string_view name) const;     // empty when there is none
    std::string similar(std::string_view name) const;  // names that share a word with this one

private:
    struct Index;
    std::unique_ptr<Index> index_;
};

// The parts that drawings are made of: the groups in the <defs> of all SVG files in one folder.
struct Kit {
    using Parts = std::map<std::string, pugi::xml_node, std::less<>>;  // by id
    explicit Kit(const std::filesystem::path& folder);

    struct File {
        pugi::xml_document document;
        Parts parts;
    };
    std::map<std::string, File, std::less<>> files;  // by name
};

// A drawing in plain SVG: parts and icons are filled in, styles and gradients come along.
std::unique_ptr<pugi::xml_document> expand(const std::filesystem::path& file, const Kit& kit, const Icons& icons);

// Moves each point of a part away from its centre by half of the growth; what lies close to a centre line stays there.
void grow(pugi::xml_node element, double moreWidth, double moreHeight);

stage::Matrix matrixOf(const pugi::xml_node& element);  // its transform attribute
std::vector<double> numbers(std::string_view text);     // all that stand in a text
std::string number(double value);
bool isElement(const pugi::xml_node& node, std::string_view name);

}  // namespace art

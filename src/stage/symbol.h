#pragma once
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "stage/display_object.h"
#include "stage/text_format.h"

// What art libraries are made of: data only, read once and shared by all clips that show it.
namespace stage {

struct Symbol;

// Where a placed thing stands at one frame.
struct Pose {
    double x = 0, y = 0, scaleX = 1, scaleY = 1, rotation = 0, alpha = 1;
    friend bool operator==(const Pose&, const Pose&) = default;
};
struct PoseKey {
    int frame;  // from here on; poses between two keys are in between
    Pose pose;
};

struct PicturePart {
    Picture picture;
    Point corner;  // of its upper left corner, from the origin of its placement
};
struct TextPart {
    std::string text;
    Rect field;  // from the origin of its placement
    TextFormat format;
    bool wordWrap = false;
    bool input = false;  // people type into it
};
using SymbolPart = std::shared_ptr<const Symbol>;

// A child of a symbol. It is one object for as long as it is placed, also when the clip jumps away and comes back.
struct Placement {
    std::string name;
    int firstFrame = 1, lastFrame = 1;
    std::vector<PoseKey> poses;  // at least one
    BlendMode blendMode = BlendMode::normal;
    int maskedBy = -1;  // index of the placement that is its mask
    std::variant<PicturePart, TextPart, SymbolPart> content;
};

struct Label {
    std::string name;
    int frame;
};

struct Symbol {
    std::string linkageName;  // empty for a group inside another symbol
    int frames = 1;
    double framesPerSecond = 15;
    bool plays = false;                 // from the moment it is made; all others wait to be told
    std::vector<Label> labels;          // by frame
    std::vector<Placement> placements;  // the lowest first
    // When the clip is scaled, its pictures stretch only inside this rectangle, and their corners keep their shape and size.
    std::optional<Rect> stretch;

    int frameOf(std::string_view label) const;  // 0 when there is none
};

}  // namespace stage

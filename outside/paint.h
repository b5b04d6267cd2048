#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "outside/world.h"
#include "stage/bitmap.h"
#include "stage/stage.h"
#include "stage/text_field.h"

// What a phone draws itself: plain shapes and its own letters, never the game's art.
namespace outside::paint {

inline constexpr stage::Argb dark = 0x1d1b20, grey = 0x79747e, light = 0xf3f1f8, blue = 0x0a66d8, green = 0x2fb457, red = 0xe0392f;

struct Words {
    double size = 40;
    stage::Argb colour = dark;
    bool bold = false;
    stage::Align align = stage::Align::centre;
    const char* font = nullptr;  // another one than the system's
    double outline = 0;
};
// In a box of this width, as high as its lines need; `y` is where it begins.
std::shared_ptr<stage::TextField> words(std::string_view text, const Words& how, double x, double y, double width);

// Something that can be tapped: what `draw` has drawn, and below it or inside it the words.
std::shared_ptr<stage::Container> button(std::string_view name, const stage::Rect& area, stage::Argb colour, double corner,
                                         const std::function<void()>& tapped);
std::shared_ptr<stage::Container> button(std::string_view label, const stage::Rect& area, stage::Argb colour, double corner,
                                         const Words& how, const std::function<void()>& tapped);

std::shared_ptr<stage::Container> cross(const stage::Rect& area, const std::function<void()>& tapped);  // to close something

// A picture of the package, round if wanted; empty where there is none, and while it is on its way to a page.
std::shared_ptr<stage::Container> picture(const platform::Platform& platform, const std::string& name, const stage::Rect& area,
                                          bool round = false);

std::string clock(const platform::Platform& platform);  // "9:41"

}  // namespace outside::paint

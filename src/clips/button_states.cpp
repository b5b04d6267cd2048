#include "clips/button_states.h"

#include <array>

#include "clips/find_child.h"

namespace clips {
namespace {

enum Layer { up, over, down, off };
constexpr std::array<const char*, 4> names{"up", "over", "down", "off"};

// For each state: what becomes of the layers "up", "over", "down" and "off" ("+" shows, "-" hides, " " stays), which layer takes
// the place of a missing one that would show, and the frame of a button without layers.
struct Look {
    const char* layers;
    Layer instead;
    const char* frame;
    const char* needs;  // layers without which nothing changes
};
constexpr Look looks[] = {
    {"+- -", up, "up", "+   "},      // up
    {"+- -", up, "out", "+   "},     // left
    {"-+--", over, "over", "++  "},  // over
    {"--+-", up, "down", "+   "},    // down
    {"---+", off, "off", "+   "},    // disabled
    {"+---", up, "up", "++ +"},      // tabUp
    {"--+-", off, "down", "++ +"},   // tabDown
};

}  // namespace

void showState(stage::Clip* button, ButtonState state) {
    if (!button) return;
    const Look& look = looks[static_cast<int>(state)];
    std::array<stage::DisplayObject*, 4> layers{};
    for (int i = 0; i < 4; ++i) layers[i] = FindChild::byName(names[i], button);
    if (!layers[up]) {
        button->gotoAndStop(look.frame);
        return;
    }
    for (int i = 0; i < 4; ++i)
        if (look.needs[i] == '+' && !layers[i]) return;
    bool shown = false;
    for (int i = 0; i < 4; ++i) {
        if (!layers[i] || look.layers[i] == ' ') continue;
        layers[i]->visible = look.layers[i] == '+';
        shown |= layers[i]->visible;
    }
    if (!shown && layers[look.instead]) layers[look.instead]->visible = true;
}

}  // namespace clips

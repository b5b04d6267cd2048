#pragma once

namespace game {
class CorvaneContext;
}

namespace map {

// Inside a web page the map has arrows in place of swipes, and the switches of the settings fold out below their button.
void leadWebControls(game::CorvaneContext& context);

}  // namespace map

#pragma once

namespace stage {
class Clip;
}

namespace clips {

// How a button or a tab looks. Its art has either layers named "up", "over", "down" and "off", or frames with these labels and
// "out".
enum class ButtonState { up, left, over, down, disabled, tabUp, tabDown };  // left: up again, after the pointer was over it

// A button whose art lacks this state stays as it is.
void showState(stage::Clip* button, ButtonState state);

}  // namespace clips

#pragma once
#include "stage/clip.h"

namespace game {
class CorvaneContext;
}

// Makes buttons feel alive. A button that is a timeline plays its own frames "idle", "over" and "out"; light runs over all others, inside
// their part "bg_mask". With `newEffects` it runs over all. One of them glitters or shines at a time.
namespace screens::ButtonEffects {

void makeButtonSparkle(const game::CorvaneContext& context, stage::Clip& button, bool newEffects = false);  // it should be next
// Under the mouse. `makeMask`: a button without "bg_mask" gets one of its own shape, as long as the light runs.
void makeButtonRollover(const game::CorvaneContext& context, stage::Container& button, bool newEffects = false, bool makeMask = false);
void makeButtonRollout(stage::Clip& button, bool newEffects = false);

// Raise it to end what runs.
inline constexpr const char* CANCEL_BUTTON_FX = "kill.button.fx";

}  // namespace screens::ButtonEffects

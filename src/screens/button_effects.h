#pragma once
#include "stage/clip.h"

namespace game {
class CorvaneContext;
}

// Makes buttons feel alive. A button that is a timeline plays its own frames "idle" and "over"; light runs over all others, inside
// their part "bg_mask". One of them glitters at a time.
namespace screens::ButtonEffects {

void makeButtonSparkle(const game::CorvaneContext& context, stage::Clip& button);   // on the button that should be next
void makeButtonRollover(const game::CorvaneContext& context, stage::Clip& button);  // under the mouse

}  // namespace screens::ButtonEffects

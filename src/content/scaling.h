#pragma once

namespace frame {
class SystemContext;
}

// How the displays and popups of the game, drawn for one screen, come to fit every other one.
namespace content::Scaling {

double getUITargetWidth(const frame::SystemContext& context);  // what they are drawn for
double getUIScale(const frame::SystemContext& context);        // makes them as wide as the stage
int getKitchenOffsetY(const frame::SystemContext& context);    // how much of the play area lies above the screen: none at 4:3, 192 at 16:9

}  // namespace content::Scaling

/*
 * Computes from the screen's resolution how far the interface is scaled and how far the play area
 * is moved up.
 */
#include "content/scaling.h"

#include <cmath>

#include "base/numbers.h"
#include "content/meta_data.h"
#include "frame/system_context.h"

namespace content::Scaling {

double getUITargetWidth(const frame::SystemContext& context) {
    return context.metaData ? context.metaData->getConstantsNumber("c_ui_target_width", 1280) : 1280;
}

double getUIScale(const frame::SystemContext& context) {
    return context.screenResolutionX / std::trunc(getUITargetWidth(context)) / context.topLayer->scaleX;
}

// A play area of 2048 by 1536 on a 16:9 screen shows 1152 of its height; half of the other 384
// gives 192.
int getKitchenOffsetY(const frame::SystemContext& context) {
    const double visible = context.screenResolutionY * context.gamePlayableWidth / context.screenResolutionX;
    return base::toInt32((context.gamePlayableHeight - visible) / 2);
}

}  // namespace content::Scaling

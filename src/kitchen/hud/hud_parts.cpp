#include "kitchen/hud/hud_parts.h"

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "content/scaling.h"
#include "frame/hashtable.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"

namespace kitchen {

std::shared_ptr<stage::Clip> showAtTop(const game::CorvaneContext& context, std::string_view symbol, std::string_view name,
                                       stage::Container& layer, double x) {
    const auto clip = context.uiFactory->getMovieClip(symbol);
    if (!clip) return nullptr;
    clip->name = name;
    clip->buttonMode = true;
    clip->scaleX = clip->scaleY = content::Scaling::getUIScale(context.systemContext);
    clip->x = x;
    clip->y = content::Scaling::getKitchenOffsetY(context.systemContext);
    layer.addChild(clip);
    return clip;
}

std::shared_ptr<reel::AnimList> playAround(const stage::DisplayObject& object, const std::string& effect, const stage::Container& layer,
                                           const game::CorvaneContext& context) {
    const stage::Rect area = object.bounds(layer);
    const stage::Picture picture = context.assetHash->getBitmapData("anim_" + effect + "_fx");
    context.animVars->setString(effect + ".layer", layer.name);
    context.animVars->setInt(effect + ".x", base::toInt32(area.x + (area.width - picture.width()) / 2));
    context.animVars->setInt(effect + ".y", base::toInt32(area.y + (area.height - picture.height()) / 2));
    return context.animControl->makeProto(effect);
}

}  // namespace kitchen

#include "social/portrait.h"

#include "assets/simple_assets.h"
#include "clips/view_utils.h"
#include "content/zest_const.h"
#include "game/corvane_context.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"

namespace social {

void showPortrait(game::CorvaneContext& context, std::string_view id, stage::Container* frame) {
    if (!frame) return;
    const std::string key = content::ZestConst::FB_PROFILE_IMG_KEY_PREFIX + std::string(id);
    const bool known = context.assetHash->has(key);
    clips::ViewUtils::replaceImgContainerIcon(frame, known ? key : "img_map_staffing_mentor_big", *context.assetHash);
    if (known) return;
    context.nativeShell->social->getFacebookPhoto(
        id, [&context, key, place = std::weak_ptr(frame->shared())](const stage::Picture& photo) {
            if (!photo) return;
            context.assetHash->putBitmapData(key, photo);
            if (const auto still = std::dynamic_pointer_cast<stage::Container>(place.lock()))
                clips::ViewUtils::replaceImgContainerIcon(still.get(), key, *context.assetHash);
        });
}

}  // namespace social

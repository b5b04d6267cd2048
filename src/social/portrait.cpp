#include "social/portrait.h"

#include "assets/simple_assets.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "content/rows/social_rows.h"
#include "content/zest_const.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"
#include "social/soma/soma_user.h"

namespace social {

void PortraitQueue::add(std::string_view id, base::Callback<void(const stage::Picture&)> shown) {
    if (waiting_.empty()) context_.clock->schedule(base::on<&PortraitQueue::askNext>(this), 0);
    waiting_.push_back({std::string(id), std::move(shown)});
}

void PortraitQueue::askNext() {
    constexpr int inOneFrame = 5;
    for (int i = 0; i < inOneFrame && !waiting_.empty(); ++i) {
        const Face face = std::move(waiting_.front());
        waiting_.pop_front();
        context_.nativeShell->social->getFacebookPhoto(face.id, face.shown);
    }
    if (!waiting_.empty()) context_.clock->schedule(base::on<&PortraitQueue::askNext>(this), 0);
}

void showPortrait(game::CorvaneContext& context, std::string_view id, stage::Container* frame, bool isOnCup) {
    if (!frame) return;
    const std::string key = content::ZestConst::FB_PROFILE_IMG_KEY_PREFIX + std::string(id);
    const bool known = context.assetHash->has(key);
    clips::ViewUtils::replaceImgContainerIcon(frame, known ? key : "img_map_staffing_mentor_big", *context.assetHash);
    if (known || (!isOnCup && !context.metaData->getConstantsBoolean("c_load_facebook_images"))) return;
    context.room<PortraitQueue>().add(id, [&context, key, place = std::weak_ptr(frame->shared())](const stage::Picture& photo) {
        if (!photo) return;
        context.assetHash->putBitmapData(key, photo);
        if (const auto still = std::dynamic_pointer_cast<stage::Container>(place.lock()))
            clips::ViewUtils::replaceImgContainerIcon(still.get(), key, *context.assetHash);
    });
}

void showPortrait(game::CorvaneContext& context, const SOMAUser& user, stage::Container* frame) {
    if (user.somaID.empty() && user.gameAccountID.empty())
        clips::ViewUtils::replaceImgContainerIcon(frame, strangersPortrait(context, user), *context.assetHash);
    else
        showPortrait(context, user.getID(SOMASocialNetwork::FACEBOOK), frame);
}

std::string strangersPortrait(const game::CorvaneContext& context, const SOMAUser& stranger) {
    const std::string name = stranger.getUserName(SOMASocialNetwork::FACEBOOK);
    const auto* character = context.metaData->find<content::StrangerGiftingVO>(name);
    const auto all = context.metaData->all<content::StrangerGiftingVO>();
    if (!character && !all.empty()) character = all[std::hash<std::string>()(name) % all.size()];  // always the same one
    return character && !character->characterPortrait.empty() ? character->characterPortrait : "img_placeholder_thumb";
}

}  // namespace social

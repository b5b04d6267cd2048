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

void showPortrait(game::CorvaneContext& context, std::string_view id, stage::Container* frame) {
    if (!frame) return;
    const std::string key = content::ZestConst::FB_PROFILE_IMG_KEY_PREFIX + std::string(id);
    const bool known = context.assetHash->has(key);
    clips::ViewUtils::replaceImgContainerIcon(frame, known ? key : "img_map_staffing_mentor_big", *context.assetHash);
    if (known) return;
    context.room<PortraitQueue>().add(id, [&context, key, place = std::weak_ptr(frame->shared())](const stage::Picture& photo) {
        if (!photo) return;
        context.assetHash->putBitmapData(key, photo);
        if (const auto still = std::dynamic_pointer_cast<stage::Container>(place.lock()))
            clips::ViewUtils::replaceImgContainerIcon(still.get(), key, *context.assetHash);
    });
}

// The face of a stranger lies with him, or in the content under his name.
void showPortrait(game::CorvaneContext& context, const SOMAUser& user, stage::Container* frame) {
    constexpr SOMASocialNetwork facebook = SOMASocialNetwork::FACEBOOK;
    const std::string id = user.getID(facebook);
    if (frame && id.empty()) {
        const auto* const character = context.metaData->find<content::StrangerGiftingVO>(user.getUserName(facebook));
        const stage::Picture& photo = user.getPhotoThumbnailBitmapData(facebook);
        const std::string key = photo       ? "stranger." + getPreferredName(user)
                                : character ? character->characterPortrait
                                            : "img_placeholder_thumb";
        if (photo) context.assetHash->putBitmapData(key, photo);
        clips::ViewUtils::replaceImgContainerIcon(frame, key, *context.assetHash);
        return;
    }
    showPortrait(context, id, frame);
}

}  // namespace social

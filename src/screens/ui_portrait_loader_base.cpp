#include "screens/ui_portrait_loader_base.h"

#include "assets/simple_assets.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace screens {
namespace {

constexpr const char *loadedEvent = "high_score_img_loaded", *strangerKey = "img_map_staffing_mentor_big";
constexpr int mostLoads = 3;

}  // namespace

std::shared_ptr<UIPortraitLoaderBase> UIPortraitLoaderBase::make(game::CorvaneContext& context, std::shared_ptr<stage::Container> parent,
                                                                 const base::Value& friendData, int width, base::Callback<void()> placed) {
    const std::shared_ptr<UIPortraitLoaderBase> portrait(new UIPortraitLoaderBase(context));
    portrait->parent_ = std::move(parent);
    portrait->friendData_ = friendData;
    portrait->width_ = width;
    portrait->placed_ = std::move(placed);
    portrait->parent_->visible = friendData.truthy();
    if (friendData.truthy()) portrait->place();
    return portrait;
}

void UIPortraitLoaderBase::place() {
    const std::string key = friendData_["imgKey"].text();
    auto* const frame = clips::FindChild::byName<stage::Container>("img_container", parent_.get());
    if (!key.empty()) {
        const bool there = context_.assetHash->has(key);
        if (!there && loadRetries_ < mostLoads) {
            ++loadRetries_;
            context_.log->info("loadFriendProfilePic");
            context_.dispatcher->addKeyListener(loadedEvent, base::on<&UIPortraitLoaderBase::loaded>(this));
            context_.viewMaster->game.loadFriendProfilePic(friendData_);
        }
        const auto picture = clips::RecyclableBitmap::make(there ? key : strangerKey, frame, context_.assetHash);
        picture->setWidth(width_);
        picture->setHeight(width_);
    }
    if (placed_) placed_();
}

void UIPortraitLoaderBase::loaded(const std::string&, const base::Value& imageKey) {
    context_.log->info("retryAddPortrait key:" + imageKey.text());
    if (imageKey.text() != friendData_["imgKey"].text()) return;
    context_.dispatcher->removeKeyListener(loadedEvent, base::on<&UIPortraitLoaderBase::loaded>(this));
    place();
}

}  // namespace screens

#include "screens/ui_gift_icon_base.h"

#include <cmath>

#include "clips/find_child.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace screens {

UIGiftIconBase::UIGiftIconBase(game::CorvaneContext& context, std::string_view iconName, const stage::Container& parent,
                               const base::Value& friendData)
    : context_(context), friendData_(!context.webVersion || context.platform->page->has("PAGE.startGifting") ? friendData : base::Value()) {
    if (auto* const icon = clips::FindChild::byName<stage::Clip>(iconName, &parent))
        icon_ = std::static_pointer_cast<stage::Clip>(icon->shared());
}

bool UIGiftIconBase::canSendGift() const {
    const double now = static_cast<double>(context_.serverClock->curServerTime()),
                 interval = context_.metaData->getConstantsNumber("c_gifting_interval", 24) * 60 * 60;
    const double passed = now - context_.viewMaster->game.lastGiftTime(friendData_["id"].text());
    return friendData_.truthy() && (now <= interval || std::abs(passed) >= interval);  // below 0 after a clock was ahead
}

void UIGiftIconBase::update() {
    if (friendData_.truthy())
        togglePortraitGiftIcons(!canSendGift());
    else if (icon_)
        icon_->visible = false;
}

// A friend who can't be reached stays one to whom a gift can be sent.
void UIGiftIconBase::processUserSelection() {
    const std::string id = friendData_["id"].text();
    if (!friendData_.truthy()) {
        togglePortraitGiftIcons(icon_ && icon_->visible);
    } else if (context_.viewMaster->game.sendGift(id, "ps_supplies")) {
        if (context_.webVersion) return;  // the page asks first, and "gifts_sent" tells when it has gone out
        togglePortraitGiftIcons(true);
        removeListeners();
    } else {
        context_.log->warning(".sendingGift: nobody to send to: " + id, this);
    }
}

}  // namespace screens

#include "social/send_gifts_event_handler.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "social/friends.h"
#include "social/klv_services.h"
#include "social/portrait.h"

namespace social {

SendGiftsEventHandler::SendGiftsEventHandler(game::CorvaneContext& context)
    : Popup(context, {.id = "SendGiftsEventHandler", .clip = "popup_social_sendGift"}) {
    buttons_ = {{"btn_close", {}, {}, "PSG.close"}, {"s_btn_send", [this] { send(); }, {}, "PSG.send"}};
}

void SendGiftsEventHandler::initEveryTime() {
    newButtonEffects();
    stage::DisplayObject* const window = clips::FindChild::byName("mask_friendselector", clip());
    const int columns = context_.mobileVersion ? 1 : 2;  // fingers need large rows
    screens::ScrollList::Rows rows;
    for (const base::Value& person : context_.room<Friends>().getFriendsDataArray()) {
        const std::string id = person["id"].text();
        if (id.empty() || id == context_.systemContext.playerId) continue;
        const auto item = context_.uiFactory->getNewMovieClip("component_social_friendSelector");
        item->name = "item" + id;
        if (window) item->scaleX = item->scaleY = window->width() / columns / item->width();
        const std::string name = person["name"].text();
        setTextField("s_msg_player_name", name.empty() ? "s_friend" : name, item.get());
        showPortrait(context_, id, fetchImgCont(item.get()));
        connectButton(*item, {.hover = false, .passEvent = true});
        items_.push_back({id, item});
        rows.push_back(item);
    }
    list_.show(context_, window, rows,
               {.columns = columns, .spacing = columns == 1 ? 8.0 : 0.0, .columnSpacing = 2, .bar = {.offsetRight = 5}});
    clips::ViewUtils::showChild(clip(), "s_send_gift_empty", items_.empty());
    clips::ViewUtils::showChild(clip(), "s_btn_send", !items_.empty());
    setDefaultButton("s_btn_send");
}

void SendGiftsEventHandler::removeConnections() {
    list_.clear();
    items_.clear();
}

void SendGiftsEventHandler::selectItemObj(stage::DisplayObject& object) {
    Popup::selectItemObj(object);
    const auto item = std::ranges::find(items_, &object, [](const Item& one) -> const stage::DisplayObject* { return one.clip.get(); });
    if (item == items_.end()) return;
    item->chosen = !item->chosen;
    for (const char* const part : {"checkmark_social", "over"})
        if (auto* const mark = clips::FindChild::byName(part, item->clip.get())) mark->visible = item->chosen;
}

void SendGiftsEventHandler::send() {
    std::vector<std::string> ids;
    for (const Item& item : items_)
        if (item.chosen) ids.push_back(item.id);
    context_.room<KLVServices>().startGifting("", "ps_supplies", ids);
    slideOutThenClose();
}

}  // namespace social

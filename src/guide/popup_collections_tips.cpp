#include "guide/popup_collections_tips.h"

#include <algorithm>

#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "content/rows/tutorial_rows.h"
#include "frame/clock.h"
#include "frame/sound_control.h"
#include "frame/view_utils.h"
#include "guide/popup_collections.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "map/map_panels.h"

namespace guide {

PopupCollectionsTips::PopupCollectionsTips(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupCollectionsTips", .clip = "popup_collections_item"}) {
    const auto closed = [this] { context_.clock->schedule([&bus = *context_.dispatcher] { bus.dispatchKeyEvent("grinds.shown"); }, 100); };
    const auto never = [] { return false; };
    buttons_ = {{"btn_close", [this, closed] { slideOutThenClose(closed); }},
                {"s_collections_btn_goTo", [this] { goThere(); }, [this] { return found_ || !findLevel().empty(); }},
                {"ui_btn_arrow_left", {}, never},
                {"ui_btn_arrow_right", {}, never}};
}

void PopupCollectionsTips::show(game::CorvaneContext& context, const std::string& prize, bool found) {
    PopupCollectionsTips& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.prize_ = prize;
    popup.found_ = found;
    if (found) context.audio->play("snd_token_completed");
    popup.open();
}

void PopupCollectionsTips::initEveryTime() {
    newButtonEffects();
    const auto& prize = context_.metaData->get<content::PrizesVO>(prize_);
    const std::string joke = context_.systemContext.text(prize.desc);
    setTextField("collection_item_name_txt", prize.title);
    setTextField("txt_description", found_ ? context_.systemContext.text("s_collections_found") + " " + joke : joke);
    setTextField("s_collections_btn_goTo", found_ ? "s_collections_show" : "s_collections_btn_goTo");
    setIcon("img_container", prize.image);
    setDefaultButton("s_collections_btn_goTo");
}

std::string PopupCollectionsTips::findLevel() const {
    for (const auto* const collection : context_.metaData->all<content::CollectionsVO>()) {
        const auto isThis = [this](const std::string& item) { return base::split(item, "|")[0] == prize_; };
        if (std::ranges::none_of(collection->items, isThis)) continue;
        const std::string level = collection->levels.empty() ? "" : collection->levels[0];
        const map::Locations& locations = *context_.mapLocations;
        return locations.getLocationByLevel(level) && !locations.isLockedLevel(level) ? level : "";
    }
    return "";
}

// To the level where it can be found; from a find to all others.
void PopupCollectionsTips::goThere() {
    if (found_) return slideOutThenClose([this] { PopupCollections::show(context_); });
    PopupCollections::getInstance(context_).slideOutThenClose();
    slideOutThenClose(
        [this, level = findLevel()] { context_.mapPanels->panToLevel(level, [this, level] { context_.mapEvents->iconClicked(level); }); });
}

}  // namespace guide

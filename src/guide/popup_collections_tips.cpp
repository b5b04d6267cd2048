#include "guide/popup_collections_tips.h"

#include <set>

#include "base/has.h"
#include "content/rows/level_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/tutorial_rows.h"
#include "frame/clock.h"
#include "guide/popup_collections.h"
#include "map/locations.h"
#include "map/map_event_handler.h"

namespace guide {

PopupCollectionsTips::PopupCollectionsTips(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupCollectionsTips", .clip = "popup_collections_item"}) {
    const auto closed = [this] { context_.clock->schedule([&bus = *context_.dispatcher] { bus.dispatchKeyEvent("grinds.shown"); }, 100); };
    const auto never = [] { return false; };
    buttons_ = {{"btn_close", [this, closed] { slideOutThenClose(closed); }},
                {"s_collections_btn_goTo", [this] { goThere(); }, [this] { return canGoThere(); }},
                {"ui_btn_arrow_left", {}, never},
                {"ui_btn_arrow_right", {}, never}};
}

void PopupCollectionsTips::show(game::CorvaneContext& context, const std::string& prize) {
    PopupCollectionsTips& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.prize_ = prize;
    popup.open();
}

void PopupCollectionsTips::initEveryTime() {
    newButtonEffects();
    const auto& prize = context_.metaData->get<content::PrizesVO>(prize_);
    setTextField("collection_item_name_txt", prize.title);
    setTextField("txt_description", describe(prize.desc));
    setIcon("img_container", prize.image);
    setDefaultButton("s_collections_btn_goTo");
}

const content::CollectionsVO* PopupCollectionsTips::findCollection() const {
    for (const auto* const collection : context_.metaData->all<content::CollectionsVO>())
        if (base::has(collection->items, prize_)) return collection;
    return nullptr;
}

std::string PopupCollectionsTips::findLevel() const {
    const auto* const collection = findCollection();
    return collection && !collection->levels.empty() ? collection->levels[0] : "";
}

bool PopupCollectionsTips::canGoThere() const {
    const std::string level = findLevel();
    return context_.mapLocations->getLocationByLevel(level) && !context_.mapLocations->isLockedLevel(level);
}

std::string PopupCollectionsTips::describe(const std::string& joke) const {
    const frame::SystemContext& system = context_.systemContext;
    const auto* const collection = findCollection();
    std::set<const content::LandVO*> lands;
    for (const std::string& level : collection ? collection->levels : std::vector<std::string>())
        lands.insert(context_.mapLocations->getLocationByLevel(level));
    lands.erase(nullptr);
    if (lands.empty()) return system.text(joke);
    if (lands.size() > 1) return system.text(joke) + "\n" + system.text("s_collections_anywhere");
    return system.text(joke) + "\n" +
           base::replaceFirst(system.text("s_collections_where"), "{*land*}", system.text((*lands.begin())->descr));
}

void PopupCollectionsTips::goThere() {
    PopupCollections::getInstance(context_).slideOutThenClose();
    slideOutThenClose([this, level = findLevel()] { context_.mapEvents->leadTo(level); });
}

}  // namespace guide

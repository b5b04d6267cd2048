/*
 * Shows the gifts of the message center in a grid, in one of two modes that share the same cells:
 * sending to friends or requesting for oneself. showGifts() sets requesting_, clears the old cells
 * and lays out what giftsOf() lets through. Each cell bears the uid of its gift as its name, and
 * selectItemObj() finds the gift again by it when the player picks one. From there a popup lets
 * him choose friends, except that requests without a Facebook login go to StrangerGiftManager.
 */
#include "social/gifts_tab_component.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "content/rows/level_rows.h"
#include "content/rows/social_rows.h"
#include "map/locations.h"
#include "screens/popup_system_feedback.h"
#include "social/isocial_networks.h"
#include "social/popup_social_select_friends.h"
#include "social/stranger_gift_manager.h"

namespace social {
namespace {

using clips::FindChild::byName;
// There is one page of eight cells, and gifts beyond that aren't shown.
constexpr std::size_t columns = 4, rows = 2;

}  // namespace

void GiftsTabComponent::initEveryTime() {
    place("component_social_msg_center_gifts", -10, 10);
    // Without its content the tab has no place for buttons or cells, so nothing else is set up.
    if (!content_) return;
    buttons_ = {{"s_msg_send_gifts", [this] { showGifts(false); }}, {"s_msg_request_gifts", [this] { showGifts(true); }}};
    connectButtons();
    showGifts(false);
}

void GiftsTabComponent::removeConnections() {
    for (const auto& cell : cells_) cell->removeFromParent();
    cells_.clear();
    MessageCenterTab::removeConnections();
}

// Some belong to a land: for friends it is the player's newest one, for himself where he is.
std::vector<const content::GiftsVO*> GiftsTabComponent::giftsOf(const content::LandVO* land) const {
    const map::Locations& locations = *context_.mapLocations;
    std::vector<const content::GiftsVO*> gifts = context_.metaData->all<content::GiftsVO>();
    // True means that the gift is dropped. Gifts not marked "y" belong to no land and stay; marked
    // ones need a land with levels.
    std::erase_if(gifts, [&](const content::GiftsVO* gift) {
        if (base::lowerCase(gift->dynamic) != "y") return false;
        if (!land || land->levels.empty()) return true;
        // Both ends belong to the land: if its levels run from 21 to 40, gifts unlocked at 21 and
        // at 40 stay, and one at 41 goes.
        return gift->unlockLevelSeq < locations.getLevelSeqById(land->levels.front()) ||
               gift->unlockLevelSeq > locations.getLevelSeqById(land->levels.back());
    });
    if (gifts.size() > columns * rows) gifts.resize(columns * rows);
    return gifts;
}

void GiftsTabComponent::showGifts(bool requesting) {
    requesting_ = requesting;
    // Emptied before the new cells are made, because the place of a cell is worked out from the
    // number of cells in the list.
    for (const auto& cell : std::exchange(cells_, {})) cell->removeFromParent();
    byName("bg_send_gifts", content_.get())->visible = !requesting;
    byName("bg_request_gifts", content_.get())->visible = requesting;
    const map::Locations& locations = *context_.mapLocations;
    // May be null if no level has that number; then there is no land, and the gifts bound to lands
    // are left out.
    const content::LevelsVO* const highest = locations.findLevelBySeq(locations.highestLevel());
    const content::LandVO* const land = requesting ? context_.locationRow()
                                        : highest  ? locations.getLocationByLevel(highest->uid)
                                                   : nullptr;

    // Measured against content_, because the cells become its children.
    const stage::Rect area = byName(requesting ? "bg_request_gifts" : "bg_send_gifts", content_.get())->bounds(*content_);
    for (const content::GiftsVO* const gift : giftsOf(land)) {
        const auto cell = makeCell(*gift);
        const double width = cell->width(), height = cell->height();
        // Across, seven gaps are two on the left, three between four columns and two on the right.
        // An area 470 wide with cells of 100 has gaps of 10: the cells begin at 20, 130, 240 and
        // 350, and the last ends 20 before the edge.
        const double gapX = (area.width - columns * width) / 7, gapY = (area.height - rows * height) / 7;
        // The list grows as the loop runs: with five cells in it, the sixth gets column 1 and row
        // 1, both counted from 0.
        const auto column = static_cast<double>(cells_.size() % columns), row = static_cast<double>(cells_.size() / columns);
        cell->x = std::trunc(area.x + 2 * gapX + column * (width + gapX));
        cell->y = std::trunc(area.y + 2 * gapY + row * (height + gapY));
        content_->addChild(cell);
        cells_.push_back(cell);
    }
}

std::shared_ptr<stage::Clip> GiftsTabComponent::makeCell(const content::GiftsVO& gift) {
    const auto cell = context_.uiFactory->getNewMovieClip("component_social_giftSelector");
    // selectItemObj() depends on this name; with another one the click would find no gift and do
    // nothing.
    cell->name = gift.uid;
    setTextField("txt_gift_state", requesting_ ? "s_msg_request_gifts_request" : "s_msg_send_gifts_send", cell.get());
    setTextField("txt_gift_name", gift.title, cell.get());
    setIcon("img_container", "img_gift_" + gift.scalar, cell.get());
    connectButton(*cell, {.passEvent = true});
    return cell;
}

void GiftsTabComponent::selectItemObj(stage::DisplayObject& cell) {
    const auto* const gift = context_.metaData->find<content::GiftsVO>(cell.name);
    if (!gift) return;
    if (requesting_ && !context_.nativeShell->social->isFacebookLoggedIn())
        return context_.room<StrangerGiftManager>().giftRequest(gift->scalar);
    // Keeps a copy of the mode and no pointer to the tab, since the answer may come after the tab
    // has switched or closed.
    const auto sent = [&context = context_, requesting = requesting_](SOMAStatus status) {
        if (status.reachedSomebody())
            screens::PopupSystemFeedback::show(context, requesting ? "s_msg_gift_requested" : "s_msg_gift_sent", "img_tq_gift");
    };
    const SOMARequestType type = requesting_ ? SOMARequestType::MATERIALS : SOMARequestType::GIFT;
    PopupSocialSelectFriends::show(context_, type, [&context = context_, gift, sent](const SOMAUsers& friends) {
        // Nobody chosen means nothing is sent, and no feedback appears.
        if (friends.empty()) return;
        context.nativeShell->social->sendRequest(SOMARequestType::GIFT, gift->scalar, friends, sent,
                                                 context.systemContext.text(gift->title));
    });
}

}  // namespace social

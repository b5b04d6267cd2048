#include "store/store_tab_boost.h"

#include "assets/ui_factory.h"
#include "content/energy_regeneration_model.h"
#include "content/power_ups.h"
#include "content/rows/rule_rows.h"
#include "kitchen/rules/power_up_shop.h"
#include "social/popup_incentivized_invites_share.h"
#include "store/packs.h"
#include "store/popup_purchase_prompt.h"

namespace store {

using clips::FindChild::byName;
using clips::ViewUtils::showChild;
using content::PowerUpsVO;

namespace {

constexpr const char* doors[] = {"btn_subtab_boosts", "btn_subtab_powerups", "btn_subtab_super_rewards"};

}  // namespace

StoreTabBoost::StoreTabBoost(screens::ClipEventHandler& store) : UITabWindowBase(store) {
    for (const Shelf shelf : shelves) {
        const auto open = [this, shelf] {
            if (shelf != shown_) show(shelf);
        };
        buttons_.push_back({doors[static_cast<int>(shelf)], open, [this, shelf] { return !isEmpty(shelf); }});
    }
}

std::vector<std::string> StoreTabBoost::getAssetList() {
    std::vector<std::string> pictures;
    for (const auto* const row : context_.metaData->all<PowerUpsVO>())
        if (shelfOf(*row) != Shelf::none) pictures.push_back(row->image);
    return pictures;
}

// "Special" ones aren't sold: packs of the bank bring them, and they are used here. Where there is no bank, nothing brings them.
StoreTabBoost::Shelf StoreTabBoost::shelfOf(const PowerUpsVO& powerUp) const {
    if (!context_.scalarUtil->hasScalars(powerUp.unlockRequirement)) return Shelf::none;
    if (powerUp.subType == "super_reward") return Shelf::superRewards;
    const bool isShown = powerUp.subType == "special" ? context_.nativeShell->getInAppPurchaseManager() || canTake(powerUp)
                                                      : !powerUp.cantPurchase && powerUp.subType != "specialland_powerups";
    if (!isShown) return Shelf::none;
    return powerUp.type == "boost" ? Shelf::boosts : Shelf::powerUps;
}

bool StoreTabBoost::isEmpty(Shelf shelf) const {
    return std::ranges::none_of(context_.metaData->all<PowerUpsVO>(), [&](const auto* row) { return shelfOf(*row) == shelf; });
}

bool StoreTabBoost::canTake(const PowerUpsVO& powerUp) const {
    return powerUp.subType == "special" ? context_.scalarUtil->getScalar(powerUp.uid) > 0
                                        : !powerUp.cantPurchase && powerUp.subType.empty();
}

void StoreTabBoost::initEveryTime() {
    const auto* const first = std::ranges::find_if(shelves, [this](Shelf shelf) {
        return std::ranges::any_of(context_.metaData->all<PowerUpsVO>(),
                                   [&](const auto* row) { return shelfOf(*row) == shelf && canTake(*row); });
    });
    show(first == std::end(shelves) ? Shelf::boosts : *first);
}

void StoreTabBoost::removeConnections() {
    list_.clear();
    items_.clear();
}

void StoreTabBoost::show(Shelf shelf) {
    constexpr int columns = 4;
    shown_ = shelf;
    for (const Shelf one : shelves) {
        auto* const door = byName<stage::Container>(doors[static_cast<int>(one)], clip());
        showChild(door, "up", one == shelf);
        showChild(door, "off", one != shelf);
    }
    disconnectAllRowData();
    items_.clear();
    screens::ScrollList::Rows clips;
    std::vector<const PowerUpsVO*> all = context_.metaData->all<PowerUpsVO>();
    std::erase_if(all, [&](const auto* row) { return shelfOf(*row) != shelf; });
    std::ranges::stable_partition(all, [](const auto* row) { return row->subType.empty(); });  // first what is for sale
    for (const auto* const row : all) {
        const auto clip = context_.uiFactory->getNewMovieClip("component_bazaar_item");
        if (!clip) return;
        clip->name = row->uid;
        items_.push_back({row, clip});
        clips.push_back(clip);
        showItem(items_.back());
    }
    list_.show(context_, byName("component_powerup_list", clip()), clips, {.columns = columns});
    for (const Item& item : items_)
        for (const char* const name : {"info_btn", "purchase_btn"})
            if (auto* const button = byName<stage::Clip>(name, item.clip.get()); button && button->visible) {
                connectButton(*button);
                connectRowData(*button, *item.row);
            }
}

void StoreTabBoost::showItem(const Item& item) {
    const PowerUpsVO& row = *item.row;
    stage::Clip& clip = *item.clip;
    const int owned = std::max(0, base::toInt32(context_.scalarUtil->getScalar(row.uid)));
    setIcon("img_container", row.image, &clip);
    setTextField("desc_txt", row.title, &clip);
    setTextField("txt_boost_qty", std::to_string(owned), &clip);

    auto* const button = byName<stage::Container>("purchase_btn", &clip);
    const bool isSpecial = row.subType == "special", isUsed = isSpecial && canTake(row);
    setTextField("txt_qty", row.subType == "super_reward" ? "" : describeQuantity(context_, row), &clip);
    showChild(&clip, "purchase_btn", canTake(row));
    setTextField("txt_note", isSpecial && !isUsed ? "s_bazaar_energy_boost_from" : "", &clip);
    showPrice(context_, row, button);
    showChild(button, "img_container", !isUsed);
    if (!isUsed) return;
    showChild(button, "btn_primary_monetization_sale_strike", false);
    setTextField("txt_amount_old", "", button);
    setTextField("txt_amount", "s_bazaar_energy_boost_btn", button);
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::centre, byName("up", button), {byName("txt_amount", button)}, 0);
}

void StoreTabBoost::selectRowData(const content::BaseVO& row, stage::DisplayObject&) {
    const auto& powerUp = static_cast<const PowerUpsVO&>(row);
    const std::string& price = content::priceNow(context_, powerUp);
    PopupPurchasePrompt::show(context_, {.cost = price,
                                         .image = powerUp.image,
                                         .title = powerUp.title,
                                         .description = powerUp.descr,
                                         .quantity = content::getRewardQuantity(powerUp, *context_.scalarUtil),
                                         .subType = powerUp.subType,
                                         .owned = context_.scalarUtil->getScalar(powerUp.uid),
                                         .cantPurchase = powerUp.cantPurchase,
                                         .purchase = base::guarded(this, [this, &powerUp, price] { buy(powerUp, price); })});
}

void StoreTabBoost::buy(const PowerUpsVO& powerUp, const std::string& price) {
    if (powerUp.subType == "special")
        context_.energyRegenerationModel->activateBoost(&powerUp);
    else if (!kitchen::purchasePowerUp(context_, powerUp, price))
        return;
    const auto item = std::ranges::find(items_, &powerUp, &Item::row);
    if (item != items_.end()) showItem(*item);
}

void StoreTabCrystal::initEveryTime() {
    auto* const slot = fetchAndClearImgCont(nullptr, "crystal_1");
    const auto offer = context_.uiFactory->getNewMovieClip("component_bank_item_free_crystals");
    if (!slot || !offer) return;
    slot->addChild(offer);
    context_.viewMaster->convertTextFields(offer.get());
    setTextField("btn_purchase", "s_invite_free_crystals_btn", slot);
    connectButton("btn_purchase", {.container = slot});
}

bool StoreTabCrystal::selectItem(std::string_view name) {
    if (name != "btn_purchase") return false;
    social::PopupIncentivizedInvitesShare::show(context_);
    return true;
}

}  // namespace store

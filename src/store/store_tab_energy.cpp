#include "store/store_tab_energy.h"

#include "assets/ui_factory.h"
#include "map/locations.h"
#include "social/social_screens.h"
#include "store/popup_watch_and_earn.h"
#include "store/refill.h"

namespace store {

using clips::FindChild::byName;

bool StoreTabEnergy::selectItem(std::string_view name) {
    if (name == "purchase_btn")
        buyRefill(context_);
    else if (name == "btn_watch")
        PopupWatchAndEarn::show(context_, "ia_bazaar_selected");
    else if (name == "btn_ask")
        context_.room<social::SocialScreens>().sendToFriends(social::SOMARequestType::GIFT,
                                                             context_.mapLocations->getLevelStartSupplyType(), *this);
    else
        return false;
    return true;
}

void StoreTabEnergy::initEveryTime() {
    showOffers();
    context_.dispatcher->addKeyListener("scalar_updated", base::on<&StoreTabEnergy::valueChanged>(this));
}

void StoreTabEnergy::removeConnections() {
    context_.dispatcher->removeKeyListener("scalar_updated", base::on<&StoreTabEnergy::valueChanged>(this));
}

void StoreTabEnergy::valueChanged(const std::string&, const base::Value& change) {
    if (change["uid"].text() == context_.mapLocations->getLevelStartSupplyType()) showOffers();
}

void StoreTabEnergy::showOffers() {
    const auto slot = [this](std::size_t number) { return byName("energy_" + std::to_string(number + 1), clip()); };
    if (slots_.empty())
        while (const auto* const place = slot(slots_.size())) slots_.push_back(place->x);
    used_ = 0;
    if (const Pack refill = makeRefill(context_); refill.item.amount > 0)
        if (auto* const offer = addOffer("component_energy_item", "purchase_btn"))
            showPrice(context_, fetchImgCont(offer, "purchase_btn"), refill.cost);
    if (PopupWatchAndEarn::isOffered(context_))
        if (auto* const offer = addOffer("component_energy_item_watch", "btn_watch"))
            setTextField("btn_watch", "s_buy_supplies_watch_ad", offer);
    if (context_.room<social::SocialScreens>().hasFriends())
        if (auto* const offer = addOffer("component_energy_item_ask", "btn_ask")) {
            setTextField("btn_ask", "s_energy_askfriends", offer);
            // Phones send them a gift, in the hope of one in return. The page around the game only asks.
            if (!context_.platform->page->available()) setTextField("s_store_energy_ask", "s_store_energy_swap", offer);
        }

    // What is left stands in the middle.
    for (std::size_t i = 0; i < slots_.size(); ++i) {
        slot(i)->visible = i < used_;
        if (i < used_) slot(i)->x = slots_[i] + (slots_.back() - slots_[used_ - 1]) / 2;
    }
    clips::ViewUtils::showChild(clip(), "energy_full", used_ == 0);
}

stage::Container* StoreTabEnergy::addOffer(const char* symbol, const char* button) {
    auto* const slot = fetchAndClearImgCont(nullptr, "energy_" + std::to_string(used_ + 1));
    const auto offer = context_.uiFactory->getNewMovieClip(symbol);
    if (!slot || !offer) return nullptr;
    ++used_;
    slot->addChild(offer);
    context_.viewMaster->convertTextFields(offer.get());
    connectButton(button, {.container = slot});
    return offer.get();
}

}  // namespace store

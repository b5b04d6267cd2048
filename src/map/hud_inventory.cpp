#include <algorithm>

#include "assets/ui_factory.h"
#include "clips/control_harness.h"
#include "clips/find_child.h"
#include "clips/recyclable.h"
#include "clips/view_utils.h"
#include "content/scalar_util.h"
#include "content/scaling.h"
#include "content/timed_resources.h"
#include "game/corvane_context.h"
#include "map/hud_view.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "screens/scalar_display.h"
#include "screens/view_master.h"
#include "store/sales.h"

// What the player has: the amounts above the map and, while they are lent, above a popup.
namespace map {
namespace {

using clips::FindChild::byName;
using enum HUDView::World;

constexpr struct {
    const char *name, *field, *value;
    HUDView::World world;
    bool minimal;  // shows in the short form, too
} counters[] = {
    {"hud_btn_energy", "hud_tf_supplies", "ps_supplies", normal, false},
    {"hud_btn_soft_currency", "hud_tf_soft_currency", "ps_softCash", normal, true},
    {"hud_btn_hard_currency", "hud_tf_hard_currency", "ps_hardCash", everywhere, true},
    {"hud_btn_fuel", "hud_tf_tips", "ps_star_tokens", normal, false},
    {"hud_btn_spl_token", "hud_tf_spl_token", "ps_special_tokens", special, true},
};

}  // namespace

void HUDView::createInventory() {
    stage::Clip* const bar = add(*top_, "hud_map_inventory");
    if (!bar) return;
    inventory_ = std::static_pointer_cast<stage::Clip>(bar->shared());
    for (const auto& counter : counters)
        if (auto* const clip = bar->child<stage::Clip>(counter.name)) wire(*clip);
    context_.viewMaster->setTextField("hud_boost", "s_energy_boost_hud", bar, true);
}

// Whoever shows amounts elsewhere takes the fields over; here they are taken back.
void HUDView::connectCounters() {
    for (const auto& counter : counters) {
        auto* const field = byName<stage::TextField>(counter.field, inventory_.get());
        const bool energy = field && counter.value == std::string_view("ps_supplies");
        if (field)
            context_.scalarDisplay->connectTextField(counter.value, std::static_pointer_cast<stage::TextField>(field->shared()),
                                                     energy ? "/" + std::to_string(context_.timedResources->max()) : "");
    }
    if (auto* const countdown = byName<stage::TextField>("txt_counter", inventory_.get())) {
        context_.suppliesText = std::static_pointer_cast<stage::TextField>(countdown->shared());
        context_.viewMaster->setText(countdown, context_.timedResources->countdown());
    }
}

void HUDView::updateCounters() {
    const bool minimal = !loans_.empty() && loans_.back().minimal, taps = loans_.empty() || loans_.back().selectButtons;
    const store::Sales& sales = context_.room<store::Sales>();
    const bool onSale = loans_.empty() && sales.hasCurrencySale();  // the marks would lie on the popup
    for (const auto& counter : counters) {
        auto* const clip = inventory_->child<stage::Clip>(counter.name);
        if (!clip) continue;
        clip->visible = isIn(counter.world) && (counter.minimal || !minimal);
        clip->mouseEnabled = taps;
        clip->buttonMode = taps && shows(counter.name);
        clips::ViewUtils::showChild(clip, "plus_sign", clip->buttonMode);
        if (auto* const mark = byName("sale_tab", clip)) mark->visible = onSale && sales.isCurrencyOnSale(counter.value);
    }
    if (auto* const boost = inventory_->child<stage::Clip>("hud_btn_energy_boost"))
        boost->gotoAndStop(minimal ? "alone" : loans_.empty() ? "map" : "popup");
}

// ---- What was bought or earned

void HUDView::flyToCounter(std::string_view value, const stage::DisplayObject& from, const base::Callback<void()>& landed) const {
    constexpr int pieces = 5, gap = 100, flight = 800, untilAllLanded = 1300;
    constexpr double size = 120;  // whatever the picture has
    const auto* const counter = std::ranges::find_if(counters, [&](const auto& one) { return one.value == value; });
    const auto* const target = counter == std::end(counters) ? nullptr : byName(std::string_view(counter->name), inventory_.get());
    if (!target) return landed();
    stage::Container& layer = *context_.systemContext.viewHarness->topLayer;
    const stage::Point start = layer.toLocal(from.toGlobal({}));
    const stage::Rect place = target->bounds(layer);
    for (int i = 0; i < pieces; ++i) {
        const auto piece = clips::RecyclableBitmap::makeScaled(context_, context_.scalarUtil->getImageForScalar(value), &layer);
        piece->scaleX = piece->scaleY = piece->scaleX * size / std::max(piece->width(), piece->height());
        piece->x = start.x;
        piece->y = start.y;
        reel::BezierPath::make(*context_.pauseAnimControl->attachAnimList(piece.get(), piece), start, {start.x, start.y - 100},
                               {place.x, place.y}, {.wait = i * gap, .dur = flight, .killDob = true});
    }
    reel::TaskAnim::make(*context_.pauseAnimControl->attachAnimList(this, layer.shared()), {.wait = untilAllLanded})->addTask(landed);
}

// ---- Over popups

void HUDView::displayInventoryOverPopup(const stage::Container& popup, bool showSelectButtons, bool minimal) {
    if (!inventory_ || !popup.parent()) return;
    const auto layer = std::static_pointer_cast<stage::Container>(popup.parent()->shared());
    loans_.push_back({layer, showSelectButtons, minimal});
    connectCounters();
    moveInventory();
}

// Its layer has left the stage.
void HUDView::popupClosed() {
    const auto isOver = [](const Loan& loan) { return loan.layer.expired() || !loan.layer.lock()->stage(); };
    if (std::erase_if(loans_, isOver) > 0) moveInventory();
}

// To whom it belongs now, without moving on the screen.
void HUDView::moveInventory() {
    const auto layer = loans_.empty() ? top_ : loans_.back().layer.lock();
    if (!layer) return;
    const stage::Matrix inside = layer->globalMatrix();
    const stage::Point corner = layer->toLocal({});
    inventory_->x = corner.x;
    inventory_->y = corner.y;
    inventory_->scaleX = inventory_->scaleY = content::Scaling::getUIScale(context_.systemContext) / inside.a;
    layer->addChild(inventory_);
    update();
}

}  // namespace map

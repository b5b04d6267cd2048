#include "kitchen/customers/customer_controller.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "base/has.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/weighted_table.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/kitchen.h"
#include "kitchen/machines/product_factory.h"
#include "kitchen/rules/power_up_controller.h"
#include "reel/task_anim.h"

namespace kitchen {

CustomerController::CustomerController(Kitchen& kitchen) : IKitchenObjectController(kitchen) {}
CustomerController::~CustomerController() = default;

// A level

std::vector<std::string> CustomerController::buildAssetList() {
    std::vector<std::string> guests = kitchen.levelRow.customerSpawnList, pictures;
    for (const content::WeightedUid& each : kitchen.levelRow.customers) guests.push_back(each.uid);
    for (const std::string& uid : guests)
        if (const auto* const guest = context.metaData->find<content::CustomerVO>(uid))
            for (const std::string& sheet : CustomerView::pictures(context, *guest))
                if (!base::has(pictures, sheet)) pictures.push_back(sheet);
    return pictures;
}

void CustomerController::init(reel::AnimList&) {
    seats_.resize(static_cast<std::size_t>(context.metaData->getConstantsNumber("c_customer_slots", 4)));
    for (std::size_t i = 0; i < seats_.size(); ++i) seats_[i].bubble = std::make_shared<OrderBubbleView>(context, static_cast<int>(i));
    spawnList_ = kitchen.levelRow.customerSpawnList;

    kitchen.powerUps->registerForPowerup("patience", base::on<&CustomerController::patienceBought>(this),
                                         base::on<&CustomerController::patienceEnds>(this));
    kitchen.powerUps->registerForPowerup("heart_drop_chance", base::on<&CustomerController::gemChanceChanged>(this),
                                         base::on<&CustomerController::gemChanceChanged>(this));
    kitchen.modifiers->registerModifierListeners({"customer_heart", "change_order", "patience", "product_wait", "@"}, this);
    context.dispatcher->addKeyListener("loot_collected", base::on<&CustomerController::lootCollected>(this));
}

void CustomerController::render(stage::Container* layer) {
    constexpr double counterEdge = 620;  // nothing of a guest shows below it
    for (Seat& seat : seats_) {
        seat.layer = clips::RecyclableSprite::make(layer, "seat");
        seat.layer->scrollRect = {0, 0, static_cast<double>(context.gamePlayableWidth), counterEdge};
    }
}

void CustomerController::destroy() {
    stopBlinkCustomers();
    context.dispatcher->removeKeyListener("loot_collected", base::on<&CustomerController::lootCollected>(this));
    for (std::size_t i = 0; i < seats_.size(); ++i) destroyCustomer(static_cast<int>(i));
}

// Who comes

int CustomerController::customerSlotsUsed() const {
    return static_cast<int>(std::count_if(seats_.begin(), seats_.end(), [](const Seat& seat) { return seat.guest != nullptr; }));
}

bool CustomerController::hasEmptyChair() const {
    return std::any_of(seats_.begin(), seats_.end(), [](const Seat& seat) { return !seat.model; });
}

int CustomerController::freeSeat() const {
    for (const std::string& number : base::split(context.metaData->getConstantsString("c_customer_seat_order", "1 2 3 4"), " "))
        if (const int slot = base::parseInt(number) - 1; slot >= 0 && slot < static_cast<int>(seats_.size()) && !seats_[slot].guest)
            return slot;
    return -1;
}

bool CustomerController::isHere(const content::CustomerVO& guest) const {
    return std::any_of(seats_.begin(), seats_.end(), [&](const Seat& seat) { return seat.guest == &guest; });
}

// One of the level's guests, by their weights or all alike. Null when none of them may come.
const content::CustomerVO* CustomerController::drawGuest(const std::function<bool(const content::CustomerVO&)>& mayCome,
                                                         bool evenly) const {
    base::WeightedTable table;
    for (const auto& [uid, weight] : kitchen.levelRow.customers)
        if (const auto* const guest = context.metaData->find<content::CustomerVO>(uid); guest && weight > 0 && mayCome(*guest))
            table.addItem(uid, evenly ? 1 : weight);
    return context.metaData->find<content::CustomerVO>(table.getRandomItem(*context.platform->random));
}

const content::CustomerVO* CustomerController::chooseGuest(const std::string& preferred) {
    const content::CustomerVO* guest = nullptr;
    if (!spawnList_.empty()) {
        guest = context.metaData->find<content::CustomerVO>(spawnList_.front());
        spawnList_.erase(spawnList_.begin());
    } else if (!preferred.empty()) {
        guest = drawGuest([&](const auto& each) { return each.uid == preferred || each.hasTag(preferred); }, true);
    }
    if (!guest) guest = drawGuest([](const auto&) { return true; });
    const auto isTwin = [this](const content::CustomerVO& each) { return each.hasTag("@unique") && isHere(each); };
    if (!guest || !isTwin(*guest)) return guest;
    // Twins come only when nobody else is left, and never two of the same one after the other.
    const auto* const other = drawGuest([&](const auto& each) { return !isTwin(each); });
    return other ? other : drawGuest([&](const auto& each) { return &each != guest; });
}

// Nobody has to wait for guests in an empty room.
bool CustomerController::somebodyIsActive() const {
    return std::any_of(seats_.begin(), seats_.end(),
                       [](const Seat& seat) { return seat.model && seat.model->customerOrderState() < STATE_LEAVING; });
}

bool CustomerController::allHaveLeft() const {
    return std::all_of(seats_.begin(), seats_.end(),
                       [](const Seat& seat) { return !seat.guest || (seat.model && seat.model->customerOrderState() == STATE_LEAVING); });
}

bool CustomerController::somebodyWants(const Product& dish) const {
    return std::ranges::any_of(
        seats_, [&](const Seat& seat) { return seat.model && seat.model->isWaiting() && seat.model->currOrder().wants(dish); });
}

std::int64_t CustomerController::countWhoNeed(const Product& dish) const {
    if (dish.productVO().hasTag("@bene")) return 0;  // it is a treat
    return std::ranges::count_if(
        seats_, [&](const Seat& seat) { return seat.model && seat.model->isWaiting() && seat.model->currOrder().needs(dish, true); });
}

bool CustomerController::nobodyNeeds(const Product& product) const {
    const auto waitsForOther = [&](const Seat& seat) {
        return !seat.guest || (seat.model && seat.model->isWaiting() && !seat.model->currOrder().needs(product));
    };
    const bool isTreat = product.productVO().hasTag("@bene");
    return !isTreat && customerSlotsUsed() > 0 && std::ranges::all_of(seats_, waitsForOther);
}

int CustomerController::makeCustomer(bool instantSpawn, base::Callback<void(int slot)> spawnCallback, const std::string& preferred) {
    if (!hasFreeSlot()) throw std::logic_error("All slots busy");
    const int slot = freeSeat();
    const content::CustomerVO* const guest = slot < 0 ? nullptr : chooseGuest(preferred);
    if (!guest) return -1;
    Seat& seat = seats_[slot];
    seat.guest = guest;
    ++createdTotal_;
    if (!somebodyIsActive()) {
        spawnTimeOffset_ = 0;
        arrive(slot);
        if (spawnCallback) spawnCallback(slot);
        return slot;
    }
    const stage::Point range = kitchen.levelRow.arrivalTimeMinMax;
    const double delay = context.platform->random->randomNumber(range.x, range.y) * 1000;
    const double wait = instantSpawn ? 0 : delay + spawnTimeOffset_;
    spawnTimeOffset_ += delay;
    seat.arrival = reel::TaskAnim::make(*kitchen.animList, {.wait = static_cast<std::int64_t>(wait)});
    seat.arrival->addTask(base::guarded(this, [this, slot] { arrive(slot); }), "guest arrives");
    if (spawnCallback) seat.arrival->addTask([spawnCallback, slot] { spawnCallback(slot); });
    return slot;
}

void CustomerController::spawnWaitingCustomers(int maxAmount) {
    for (Seat& seat : seats_) {
        if (!seat.arrival) continue;
        if (maxAmount-- > 0) {
            seat.arrival->completeTask();
        } else {
            std::exchange(seat.arrival, nullptr)->destroy();
            seat.guest = nullptr;
        }
    }
}

void CustomerController::arrive(int slot) {
    Seat& seat = seats_[slot];
    seat.arrival = nullptr;
    if (context.tutorials->isShowing() && customerSlotsUsed() > 1) {  // a lesson shows one guest at a time
        seat.guest = nullptr;
        --createdTotal_;
    } else if (!base::guard("CustomerController.sitDown", [&] { sitDown(slot); })) {
        destroyCustomer(slot);
    }
    if (std::none_of(seats_.begin(), seats_.end(), [](const Seat& each) { return each.arrival != nullptr; })) spawnTimeOffset_ = 0;
}

void CustomerController::sitDown(int slot) {
    Seat& seat = seats_[slot];
    CustomerModel::Orders orders;
    for (int left = drawOrderCount(*seat.guest); left > 0; --left)
        orders.push_back(kitchen.products->createCustomerOrders(seat.guest->uid));
    seat.bubble->reset(static_cast<int>(orders.size()));
    seat.view = std::make_shared<CustomerView>(kitchen, *seat.guest, *seat.layer, seat.bubble, slot);
    seat.model = std::make_shared<CustomerModel>(kitchen, *seat.guest, std::move(orders), slot, seat.view);
    seat.model->orderChanged();
    seat.model->heartDropChanceMult = gemChance_;
    if (patienceMultiplier_ != 1) seat.model->multiplyPatience(patienceMultiplier_);
    ++appearTotal_;
    kitchen.animList->add(seat.model);
    kitchen.animList->add(seat.view);
}

// What a guest usually wants and what the level wants of him add up. Each may rule out a number with a weight of 0.
int CustomerController::drawOrderCount(const content::CustomerVO& guest) const {
    base::OrderedMap<int> weights;
    for (const auto* const entries : {&guest.multProb, &kitchen.levelRow.multProb}) {
        for (const auto& [count, number] : *entries) {
            if (count.empty() || std::isnan(number))
                throw std::invalid_argument("CustomerController._getNumOrders " + count + " is invalid, it needs a UID and a weight");
            const int weight = base::toInt32(number);
            int* const known = entries == &guest.multProb ? nullptr : weights.find(count);
            if (known)
                *known = *known > 0 && weight > 0 ? *known + weight : 0;
            else
                weights[count] = weight;
        }
    }
    base::WeightedTable table;
    for (const auto& [count, weight] : weights) table.addItem(count, weight);
    return std::max(1, base::parseInt(table.getRandomItem(*context.platform->random)));
}

void CustomerController::destroyCustomer(int slot) {
    Seat& seat = seats_[slot];
    const auto model = std::exchange(seat.model, nullptr);
    const auto view = std::exchange(seat.view, nullptr);
    if (const auto arrival = std::exchange(seat.arrival, nullptr)) arrival->destroy();
    seat.guest = nullptr;
    if (view) {
        view->disconnectElement();
        view->displayObj()->removeFromParent();
        view->destroy();
    }
    if (model) model->destroy();
}

// Who is here

std::shared_ptr<CustomerModel> CustomerController::getCustomer(int slot) const {
    return slot >= 0 && slot < static_cast<int>(seats_.size()) ? seats_[slot].model : nullptr;
}

std::vector<std::shared_ptr<CustomerModel>> CustomerController::getCustomerModels() const {
    std::vector<std::shared_ptr<CustomerModel>> models;
    for (const Seat& seat : seats_) models.push_back(seat.model);
    return models;
}

std::shared_ptr<CustomerView> CustomerController::getCustomerView(int slot) const {
    return slot >= 0 && slot < static_cast<int>(seats_.size()) ? seats_[slot].view : nullptr;
}

double CustomerController::getCustomerPatience(int slot) const {
    const auto customer = getCustomer(slot);
    return customer ? customer->getCustomerPatience() : 1;
}

void CustomerController::setCustomerPatience(int slot, double patience, bool resetOrderTime) {
    if (const auto customer = getCustomer(slot)) customer->setCustomerPatience(patience, resetOrderTime);
}

stage::Point CustomerController::getCustomerDooberCoordinate(int slot) const {
    const auto view = getCustomerView(slot);
    return view ? view->globalDooberPos() : stage::Point{};
}

void CustomerController::countOrder(const CustomerOrder& order) {
    if (order.mainOrder()) totalCustomersOrder_ += order.addOnOrder() ? 2 : 1;
}

void CustomerController::logCustomerProductsOrdered() const {
    if (seats_.empty()) context.log->info("No customers at the window to log products for", this);
    for (const Seat& seat : seats_)
        if (seat.model) seat.model->logProductsOrdered();
}

// The chef

void CustomerController::selectElement(const TouchData& tapped) {
    const auto* const touch = dynamic_cast<const CustomerTouchData*>(tapped.get());
    const auto view = touch ? getCustomerView(touch->slot) : nullptr;
    if (!view) return;
    view->orderBubble->selectElement();
    const stage::DisplayObject& sprite = *view->displayObj();
    kitchen.avatar->actionQueue().addGoToAction(
        tapped, {sprite.x + sprite.width() / 2, context.metaData->getConstantsNumber("c_customer_serve_y", 800)},
        view->orderBubble->middle(), context.stage->pointer());
}

void CustomerController::doAction(const ActionData& errand) {
    const auto* const touch = dynamic_cast<const CustomerTouchData*>(errand.touchData.get());
    const auto customer = touch ? getCustomer(touch->slot) : nullptr;
    if (customer && (!errand.done || getsSomething(errand))) customer->doAction();
}

bool CustomerController::getsSomething(const ActionData& errand) const {
    const auto* const touch = dynamic_cast<const CustomerTouchData*>(errand.touchData.get());
    const auto customer = touch ? getCustomer(touch->slot) : nullptr;
    const auto isOrdered = [&](const auto& dish) { return customer->currOrder().wants(*dish); };
    return customer && std::ranges::any_of(kitchen.avatar->getAvatarProducts(), isOrdered);
}

}  // namespace kitchen

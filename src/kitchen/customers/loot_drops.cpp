/*
 * Keeps the rewards lying at the seats and the totals collected from them. A reward becomes a drop
 * with its touch data, its picture and perhaps a timer; a tap, the timer or a call for everything
 * then leads to the same collecting step. That step takes the drop off the list first, then
 * settles orders and cookies, adds to the totals and lets the picture fly. The order matters,
 * because the bonus for coins and the prize of a cookie must be known before the picture is told
 * to go. There is at most one drop of a kind per seat.
 */
#include "kitchen/customers/loot_drops.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/customer_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "guide/tutorial_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_model.h"
#include "kitchen/customers/customer_order.h"
#include "kitchen/customers/doobers.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_view.h"
#include "kitchen/rules/level_model.h"
#include "map/worlds.h"
#include "reel/task_anim.h"
#include "screens/floaters.h"

namespace kitchen {
namespace {

constexpr const char *coins = "ps_softCash", *fortuneCookie = "pu_fortune_cookie", *autoCollect = "doober_auto_collect";

// 3 for "land001_lvl0003"
double levelNumber(std::string_view uid) {
    constexpr std::size_t prefix = 3;
    // With no underscore the search gives the largest value, and adding one wraps it to 0. From
    // "lvl0003" the first three characters are skipped and "0003" is read. The minimum keeps a
    // shorter name from throwing.
    const std::string_view level = uid.substr(uid.find('_') + 1);  // all of it when there is none
    return base::leadingInteger(level.substr(std::min(prefix, level.size())));
}

}  // namespace

LootDropController::LootDropController(Kitchen& kitchen) : IKitchenObjectController(kitchen) {}
LootDropController::~LootDropController() = default;

std::vector<std::string> LootDropController::buildAssetList() {
    std::vector<std::string> pictures;
    // Any row may drop during play, and a cookie can turn into any prize, so the pictures of both
    // are listed. The same name may appear more than once.
    for (const auto* const row : context.metaData->all<content::DooberVO>())
        for (const auto* const images : {&row->dooberImages, &row->collectImage})
            for (const content::NumberStringValue& image : *images) pictures.push_back(image.string);
    for (const auto* const prize : context.metaData->all<content::PrizesVO>())
        if (!prize->scalar.empty()) pictures.push_back(context.scalarUtil->getImageForScalar(prize->scalar));
    return pictures;
}

void LootDropController::init(reel::AnimList& animList) {
    // Timers are made in this list, so it must be set before the first drop and outlive the
    // timers.
    animList_ = &animList;
    kitchen.modifiers->registerModifierListener(autoCollect, this);
}

void LootDropController::destroy() {
    kitchen.modifiers->unregisterModifierListener(autoCollect, this);
    // The timers are stopped before the drops go, so that none tries to collect afterwards.
    // Clearing the list then lets go of the drops, whose pictures leave the stage with them.
    for (const Drop& drop : drops_)
        if (drop.timer) drop.timer->destroy();
    drops_.clear();
}

// What lies there

const content::DooberVO* LootDropController::rowOf(std::string_view type) const {
    // The loop runs on to the end, so if several rows have the same scalar the last one counts.
    // Null when none has it.
    const content::DooberVO* found = nullptr;
    for (const auto* const row : context.metaData->all<content::DooberVO>())
        if (row->scalar == type) found = row;
    return found;
}

// The pointer leads into the list of drops and must not be used after one has been added or
// removed.
LootDropController::Drop* LootDropController::find(std::string_view type, int slot) {
    const auto drop = std::find_if(drops_.begin(), drops_.end(),
                                   [&](const Drop& each) { return each.touchData->type == type && each.touchData->slot == slot; });
    return drop == drops_.end() ? nullptr : &*drop;
}

LootDropController::Drop LootDropController::take(const Drop& drop) {
    // The copy comes first because the argument usually lies in the list itself, and erasing would
    // leave it dangling. That is also why the comparison uses the copy. It keeps the picture alive
    // for the caller, while the stopped timer can no longer collect it.
    Drop taken = drop;
    if (taken.timer) taken.timer->destroy();
    std::erase_if(drops_, [&](const Drop& each) { return each.touchData == taken.touchData; });
    return taken;
}

bool LootDropController::isDropInSlot(int slot) const {
    return std::any_of(drops_.begin(), drops_.end(), [&](const Drop& drop) { return drop.touchData->slot == slot; });
}

void LootDropController::dropRewards(const std::vector<std::string>& rewards, int slot) {
    for (const std::string& reward : rewards) {
        const content::Scalar scalar = content::ScalarUtil::splitScalarString(reward);
        const content::DooberVO* const row = rowOf(scalar.uid);
        // A reward without a row, or with a negative amount, is passed over. An amount of 0 still
        // drops.
        if (row && scalar.amount >= 0) drop(*row, slot, base::toInt32(scalar.amount));
    }
}

// One more of the same kind joins the one that lies there.
void LootDropController::drop(const content::DooberVO& row, int slot, std::int32_t amount) {
    // 30 coins lying there and 20 new ones become one drop of 50, with a picture chosen for 50 and
    // a fresh timer. The old drop is gone before the new one is made, so its picture does not push
    // the new one aside.
    if (const Drop* const same = find(row.scalar, slot)) amount += take(*same).touchData->amount;
    const auto touchData = std::make_shared<DooberTouchData>(row.scalar, slot, amount);
    const stage::Point place = kitchen.customers->getCustomerDooberCoordinate(slot);
    drops_.push_back({touchData, std::make_shared<KitchenDoober>(kitchen, row, touchData, place)});
    // The drop has to be in the list by now, since it may be collected at once and is looked up
    // there. After this call it may no longer exist, so what follows uses the row.
    collectLater(drops_.back(), row);
    if (context.worlds->isNormalWorld()) context.scalarUtil->setTutScalar("tut_doober_dropped_" + row.scalar, 1);
}

void LootDropController::collectLater(Drop& drop, const content::DooberVO& row) {
    constexpr int asTheLevelSays = -1;
    const int time = base::toInt32(row.autoCollectTime);
    const int seconds = time == asTheLevelSays ? kitchen.levelRow.coinAutoPickup : time;
    // Type and slot are copied, as the drop is removed while the task runs. The task gives true as
    // long as a tutorial is showing, and false when it has collected.
    const auto now = base::guarded(this, [this, type = row.scalar, slot = drop.touchData->slot] {
        if (context.tutorials->isShowing()) return true;  // the player is to do it himself
        collect(type, slot);
        return false;
    });
    // Without a waiting time it is tried immediately. If that worked, the reference to the drop is
    // dead and must not be touched. If a tutorial prevented it, a timer with no wait takes over.
    if (seconds <= 0 && !now.function()) return;
    // The factor is applied when the timer is made: 3 seconds at a factor of 0.5 wait 1500 ms.
    drop.timer = reel::TaskAnim::make(*animList_, {.wait = base::toInt64(std::max(seconds, 0) * 1000 * autoCollectFactor_)});
    drop.timer->addTask(now);
}

// Picking up

void LootDropController::selectElement(const TouchData& tapped) {
    // Taps on anything other than a drop are ignored.
    if (const auto* const drop = dynamic_cast<const DooberTouchData*>(tapped.get())) collect(std::string(drop->type), drop->slot);
}

void LootDropController::collect(const std::string& type, int slot) {
    const Drop* const found = find(type, slot);
    // Nothing happens for a drop that has already been taken, so callers may ask for one twice.
    if (!found) return;
    // Taken off the list before anything else, so that nested collecting cannot find it again. The
    // pointer from the search is stale from here on.
    const Drop drop = take(*found);
    // Raises the amount in the shared touch data, so it must come before the total is added and
    // the number is shown.
    if (type == coins) reportOrders(*drop.touchData);
    const bool opened = openCookie(*drop.touchData, *drop.doober);
    addAmount(type, drop.touchData->amount);
    // An unopened cookie just vanishes, though it has been counted. An opened one flies as its
    // prize.
    drop.doober->collect(type != fortuneCookie || opened);
    collectNextTo(*drop.touchData);
    // With 20 coins and a cookie that costs 50, the total is -30 for a moment and is then set to
    // 0.
    if (getAmount(coins) < 0) setLootDropAmount(coins, 0);  // some cookies cost something
}

void LootDropController::collectAll() {
    // Collecting changes the list of drops, and coins take their neighbour along, so the loop goes
    // over a copy. Those already taken are skipped by the search.
    std::vector<std::shared_ptr<DooberTouchData>> lying;
    for (const Drop& drop : drops_)
        if (drop.touchData->type != fortuneCookie) lying.push_back(drop.touchData);
    for (const auto& drop : lying) collect(std::string(drop->type), drop->slot);
}

// Whoever takes the coins takes the hearts along. A cookie waits until it is wanted.
void LootDropController::collectNextTo(const DooberTouchData& collected) {
    // Hearts on their own take nothing along. This also ends the nesting: what is taken along is
    // neither coins nor a cookie, so no further step follows.
    if (collected.type != coins && collected.type != fortuneCookie) return;
    // The kind that stays: coins leave the cookie lying, and a cookie leaves the coins.
    const char* const other = collected.type == coins ? fortuneCookie : coins;
    const auto next = std::find_if(drops_.begin(), drops_.end(), [&](const Drop& drop) {
        return drop.touchData->slot == collected.slot && drop.touchData->type != other;
    });
    if (next != drops_.end()) collect(std::string(next->touchData->type), collected.slot);
}

// The server hears of an order when it has been paid. Coins that are picked up one after the other are worth more.
void LootDropController::reportOrders(DooberTouchData& paid) {
    // Counted before it is read below, so this pickup is part of its own chain. It counts even
    // when no guest is found.
    kitchen.level->addChainCount();
    const auto customer = kitchen.customers->getCustomer(paid.slot);
    if (!customer) return context.log->error(".reportOrders: Customer cannot be null", this);
    const int chain = kitchen.level->chainCount();
    for (const auto& order : customer->getCustomerOrders())
        if (!order->isMysteryOrder())
            context.playerLoader->kitchenCommands.makeProductCommand(kitchen.levelRow.uid, order->serialize(), customer->customerVO.uid,
                                                                     chain);
    // The touch data is shared with the picture, so the bonus reaches both the total and the
    // number that floats up.
    paid.amount += kitchen.level->getChainBonus(customer->currOrder());
    if (chain > 1) showChain(paid.slot);
}

// Beside the chef: below the number that tells what was earned, and at the last seat on her other side, beyond what she carries.
void LootDropController::showChain(int slot) const {
    constexpr double right = 130, room = 230, left = -540, below = 70;
    stage::Container& layer = *kitchen.view->fxLayer;
    const stage::Point seat = layer.toLocal(kitchen.customers->getCustomerDooberCoordinate(slot));
    // With a playable width of 1000, a seat at 600 gives 960 and the text goes to 730. A seat at
    // 700 gives 1060, and it goes to the left, to 160.
    const bool hasRoom = seat.x + right + room < kitchen.context.systemContext.gamePlayableWidth;
    screens::Floaters::makeChainFloater(context, layer, {seat.x + (hasRoom ? right : left), seat.y + below});
}

// Only for the player himself. What was in it flies in its place.
bool LootDropController::openCookie(const DooberTouchData& cookie, KitchenDoober& doober) {
    auto& cookies = context.kitchenController->fortuneCookies;
    if (cookie.type != fortuneCookie || !kitchen.isTouchedClicked || !context.worlds->isNormalWorld()) return false;
    // The mark of the tap is used up here, even if no cookie is found for the seat, so that one
    // tap opens no more than one. Cookies picked up by a timer without such a mark stay closed.
    kitchen.isTouchedClicked = false;
    const auto found = std::find_if(cookies.begin(), cookies.end(), [&](const auto& each) { return each.slot == cookie.slot; });
    if (found == cookies.end()) return false;
    // The prize is taken before the entry is erased, as the iterator is no longer valid
    // afterwards. Erasing also keeps the same cookie from being opened again.
    const content::PrizesVO& prize = *found->prize;
    cookies.erase(found);
    doober.updateDooberVO(prize);
    addAmount(prize.scalar, base::toInt32(prize.quantity));
    return true;
}

// Totals

std::int32_t LootDropController::getAmount(std::string_view type) const {
    // Looks the total up without creating an entry for a kind that has not been collected yet.
    const std::int32_t* const amount = totals_.find(type);
    return amount ? *amount : 0;
}

void LootDropController::setLootDropAmount(const std::string& type, std::int32_t amount) {
    // Sets the total instead of adding to it, with 0 as the lowest value. Tutorials are not told.
    totals_[type] = std::max(0, amount);
    context.dispatcher->dispatchKeyEvent("loot_collected", type);
}

void LootDropController::addAmount(const std::string& type, std::int32_t amount) {
    // May go below 0 when a prize costs something; the collecting step puts coins right
    // afterwards. The total is changed before the event, so listeners read the new one.
    totals_[type] += amount;
    context.dispatcher->dispatchKeyEvent("loot_collected", type);
    if (context.worlds->isNormalWorld()) tellTutorials(type);
}

// Some wait for the first coin, or for the first heart of one level.
void LootDropController::tellTutorials(const std::string& type) {
    const auto tell = [&](const std::string& name, bool alsoWithoutRow) {
        const auto* const flag = context.metaData->find<content::TutorialTriggerFlagVO>(name);
        // A name with a row must meet its conditions. Without a row, the two names built from the
        // kind are told anyway, but the magic wand is not. The value passed on is the running
        // total, not what was just picked up.
        if (flag ? holds(*flag) : alsoWithoutRow) context.scalarUtil->setTutScalar(name, getAmount(type));
    };
    const std::string collected = "tut_doober_collected_";
    tell(collected + "magic_wand", false);
    tell(collected + type, true);
    tell(collected + type + "_" + kitchen.levelRow.uid, true);
}

bool LootDropController::holds(const content::TutorialTriggerFlagVO& flag) const {
    constexpr double sequenceDone = 3;
    const double level = levelNumber(kitchen.levelRow.uid);
    const auto& exceptions = flag.levelExeceptionsInfo;
    // With a level condition of 3, "land001_lvl0003" passes and level 2 does not. Exceptions are
    // compared by level number alone, so the land in front plays no part.
    return level >= flag.levelCondition && context.scalarUtil->getScalar(flag.tutorialSequenceId) != sequenceDone &&
           std::none_of(exceptions.begin(), exceptions.end(), [&](const std::string& each) { return levelNumber(each) == level; });
}

}  // namespace kitchen

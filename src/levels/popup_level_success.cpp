#include "levels/popup_level_success.h"

#include "content/rows/kitchen_rows.h"
#include "kitchen/customers/loot_drops.h"
#include "reel/anim_control.h"
#include "reel/movie_clip_anim.h"
#include "reel/task_anim.h"

namespace levels {

PopupLevelSuccess::PopupLevelSuccess(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupLvlSuccess", .clip = "test_anim_lvl_success", .uncalled = true}) {
    const auto toMap = [this] { slideOutThenClose(base::on<&kitchen::KitchenController::quitToMap>(context_.kitchenController)); };
    buttons_ = {{"btn_close", toMap}, {"s_levelsuccess_next", toMap}};
}

void PopupLevelSuccess::show(game::CorvaneContext& context) {
    context.audio->play("snd_level_over_success");
    getInstance(context).open();
}

void PopupLevelSuccess::initEveryTime() {
    const kitchen::Kitchen& kitchen = *context_.kitchenController->kitchen();
    setTextField("txt_lvl_num", levelTitle());
    setTextField("header_txt", "s_success");
    setTextField("txt_btn", "s_done");
    setFrame("record", kitchen.level->isNewBest ? "new" : "none");
    setTextField("s_new_record", "s_new_record");  // it comes with the frame
    showFriends();
    setupCoinLine("component_star_success", "s_star_goal_score", "txt_coin_score", kitchen.lootDrops->getAmount("ps_softCash"));
    std::vector<std::string> besides = kitchen.level->besides;
    setupSlots("component_rewards", "lvl_reward", "txt_amount", rewards(besides));
    std::vector<Slot> others;
    for (const std::string& each : besides) {
        const content::Scalar thing = content::ScalarUtil::splitScalarString(each);
        const bool isMachine = context_.metaData->find<content::MachineVO>(thing.uid);
        others.push_back({context_.scalarUtil->getImageForScalar(thing.uid),
                          isMachine ? context_.scalarUtil->getTitleForScalar(thing.uid) : "+" + formatted(thing.amount),
                          isMachine ? "machine" : "value"});
    }
    setupSlots("component_besides", "lvl_besides", "txt_amount", others, "s_levelsuccess_bonus");
    setNextButton("s_levelsuccess_next");

    constexpr std::int64_t betweenStars = 450, betweenRewards = 200;
    std::int64_t next = 600;
    for (const stage::Clip* const star : setupEarnedStars()) {
        land(clips::FindChild::byName<stage::Clip>("star", star), next, "snd_star_achieved");
        next += betweenStars;
    }
    for (stage::Clip* const reward : clips::FindChild::numbered("lvl_reward", clip())) {
        if (!reward->visible) continue;
        land(reward, next, "snd_pickup_doober");
        next += betweenRewards;
    }
}

std::vector<stage::Clip*> PopupLevelSuccess::setupEarnedStars() {
    const std::size_t earned = context_.kitchenController->kitchen()->level->starsEarned();
    const int before = context_.kitchenController->kitchen()->level->previousStars();
    auto stars = setupStars([&](int star) -> StarLook {
        const bool now = star < static_cast<int>(earned), once = star < before;
        return {once ? "high" : "none", now ? "pass" : once ? "fail" : "none", !now && !once};
    });
    stars.resize(std::min(earned, stars.size()));
    return stars;
}

// It can't be seen until then.
void PopupLevelSuccess::land(stage::Clip* thing, std::int64_t wait, const char* sound) {
    if (!thing) return;
    constexpr std::int64_t fall = 230;
    constexpr double framesPerSecond = 26;
    const auto list = context_.pauseAnimControl->attachAnimList(this, thing->shared());
    reel::MovieClipAnim::make(*list, std::static_pointer_cast<stage::Clip>(thing->shared()), "land", {.wait = wait},
                              {.fps = framesPerSecond});
    reel::TaskAnim::make(*list, {.wait = wait + fall})->addTask([audio = context_.audio, sound] { audio->play(sound); });
}

// One of each kind that the art has a place for. What else the player got stands below, smaller.
std::vector<PopupLevelBase::Slot> PopupLevelSuccess::rewards(std::vector<std::string>& besides) const {
    using content::ScalarUtil;
    const kitchen::Kitchen& kitchen = *context_.kitchenController->kitchen();
    std::vector<std::string> earned = kitchen.level->firstTimeRewards();
    earned.insert(earned.begin(), ScalarUtil::buildScalarString(kitchen.lootDrops->getAmount("ps_softCash"), "ps_softCash"));
    earned.push_back(ScalarUtil::buildScalarString(kitchen.level->starsTokensEarned(), "ps_star_tokens"));

    std::vector<Slot> slots;
    for (const char* const kind : {"ps_softCash", "ps_hardCash", "ps_star_tokens", "ps_supplies"}) {
        const auto reward = std::find_if(earned.begin(), earned.end(), [&](const std::string& each) {
            return ScalarUtil::isScalarOfUID(each, kind) && ScalarUtil::splitScalarString(each).amount > 0;
        });
        if (reward == earned.end()) continue;
        const double amount = ScalarUtil::splitScalarString(*reward).amount;
        slots.push_back({context_.scalarUtil->getImageForScalar(kind), formatted(amount), "still",
                         context_.scalarUtil->getTitleForScalar(kind, amount)});
        if (const auto shown = std::find(besides.begin(), besides.end(), *reward); shown != besides.end()) besides.erase(shown);
    }
    return slots;
}

}  // namespace levels

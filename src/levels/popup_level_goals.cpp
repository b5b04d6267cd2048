#include "levels/popup_level_goals.h"

#include <map>

#include "frame/string_utils.h"
#include "map/worlds.h"
#include "reel/task_anim.h"

namespace levels {

void PopupLevelGoals::initEveryTime() {
    pause_ = context_.kitchenController->pause();
    setIcon("avatar_image", context_.metaData->getConstantsString("c_avatar_levelgoals_image", "img_story_ridad_idle"));
    const bool feast = context_.worlds->isSpecialWorld();
    for (const char* const part : {"component_goal_rounds", "s_goal"}) clips::ViewUtils::showChild(clip(), part, feast);
    clips::ViewUtils::showChild(clip(), "component_level_goals", !feast);
    setTextField("header_txt", feast || !level().orderGoal.empty() ? "s_goals_title" : "s_goal_title");
    setTextField("goal_txt", limitText());
    if (feast) {
        setTextField("s_goal", text("s_special_land_round") + " " + formatted(level().roundSeq));
        setupRounds("component_goal_rounds", level().roundSeq);
        clips::ViewUtils::showChild(clip(), "select_arrow", false);  // nothing has been reached yet
    } else {
        setupSlots("component_level_goals", "component_lvl_goal", "txt_goal", goals());
    }

    const auto wholeScreen = clips::ViewUtils::createAnimationLayer(context_.systemContext);
    wholeScreen->addEventListener(stage::events::click, base::on<&PopupLevelGoals::leave>(this));
}

// How the level ends.
std::string PopupLevelGoals::limitText() const {
    const content::LevelsVO& row = level();
    if (context_.worlds->isSpecialWorld())
        return text("s_special_land_Round_Time") + " " + std::to_string(row.time) + " " + text("s_special_land_Round_time_secs");
    static const std::map<std::string, const char*, std::less<>> texts{
        {"seat", "s_goal_seat_mode"}, {"timer", "s_goal_timed_mode"},           {"timer_seat", "s_goal_seat_mode_timed"},
        {"lose", "s_goal_lose_mode"}, {"lose_timer", "s_goal_lose_mode_timed"}, {"lose_limit", "s_goal_lose_mode_limited"},
    };
    const auto found = texts.find(row.limitType);
    std::string words = found == texts.end() ? "" : text(found->second);
    for (const auto& [place, value] : {std::pair{"{*limit*}", std::to_string(row.limit)},
                                       {"{*limit_max*}", std::to_string(row.limitMax)},
                                       {"{*time*}", frame::StringUtils::formatTime(row.time)}})
        words = base::replaceFirst(words, place, value);
    return words;
}

std::vector<PopupLevelBase::Slot> PopupLevelGoals::goals() const {
    const std::size_t star = std::min<std::size_t>(level().goal.size(), context_.mapLocations->starsOf(level().uid) + 1);
    std::vector<Slot> slots{{"img_coin_goal_" + std::to_string(star), formatted(nextCoinGoal())}};
    for (const kitchen::OrderGoal& goal : context_.kitchenController->kitchen()->level->orderGoals())
        slots.push_back({goal.getImageKey(), formatted(goal.wanted)});
    return slots;
}

std::shared_ptr<reel::AnimList> PopupLevelGoals::slideIn(std::int64_t fadeDuration) {
    const auto list = Popup::slideIn(fadeDuration);
    const double seconds = context_.metaData->getConstantsNumber("c_goal_banner_dur", 5);
    reel::TaskAnim::make(*list, {.wait = base::toInt32(seconds * 1000)})->addTask(base::on<&PopupLevelGoals::leave>(this));
    return list;
}

void PopupLevelGoals::leave() {
    if (!isVisible()) return;  // by tap and time together
    clips::ViewUtils::destroyAnimationLayer(context_.systemContext);
    slideOutThenClose([&bus = *context_.dispatcher] { bus.dispatchKeyEvent(EVT_POPUP_DONE); });
}

void PopupLevelGoals::removeConnections() {
    clips::ViewUtils::destroyAnimationLayer(context_.systemContext);
    pause_ = nullptr;
}

}  // namespace levels

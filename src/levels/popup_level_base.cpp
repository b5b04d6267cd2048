#include "levels/popup_level_base.h"

#include "kitchen/customers/loot_drops.h"
#include "levels/special_land_model.h"
#include "map/map_view.h"

namespace levels {

using clips::FindChild::byName;
using clips::FindChild::numbered;
using clips::ViewUtils::alignObjects;
using clips::ViewUtils::Row;

namespace {

constexpr const char* starButton = "btn_star_goal";

// The room that the art has for a row.
const stage::DisplayObject* roomOf(const stage::Container& row) {
    const stage::DisplayObject* const room = byName("align_container", &row);
    return room ? room : &row;
}

double gapBetween(const std::vector<stage::Clip*>& slots) {
    if (slots.size() < 2) return 0;
    const stage::Container& row = *slots[0]->parent();
    const stage::Rect first = slots[0]->bounds(row), second = slots[1]->bounds(row);
    return second.x - first.x - first.width;
}

// Of a row that goes from the first to the last of these.
double scaleThatFits(const stage::Container& row, const stage::DisplayObject& first, const stage::DisplayObject& last) {
    const stage::Rect end = last.bounds(row);
    return std::min(1.0, roomOf(row)->bounds(row).width / (end.x + end.width - first.bounds(row).x));
}

}  // namespace

PopupLevelBase::PopupLevelBase(game::CorvaneContext& context, screens::PopupDescription description)
    : ClipEventHandler(context, std::move(description)), friends_(*this, context) {}

bool PopupLevelBase::selectItem(std::string_view name) {
    if (!ClipEventHandler::selectItem(name)) return false;
    friends_.selectItem(name);
    return true;
}

void PopupLevelBase::selectItemObj(stage::DisplayObject& object) { friends_.selectItemObj(object); }

void PopupLevelBase::showFriends() {
    friends_.show(*clip(), level().uid);
    afterClose([this] { friends_.clear(); });
}

void PopupLevelBase::closeThenCook(std::function<bool()> isWaited) {
    slideOutThenClose();
    context_.mapView->keepBusy(0, [this, isWaited = std::move(isWaited)] {
        if (isOpen() || (isWaited && isWaited())) return true;
        context_.mapView->rest();
        context_.kitchenController->init();
        return false;
    });
}

// After a win the player may stand at the next one already.
const content::LevelsVO& PopupLevelBase::level() const {
    const kitchen::Kitchen* const kitchen = context_.kitchenController->kitchen();
    return kitchen ? kitchen->levelRow : *context_.levelRow();
}

std::string PopupLevelBase::levelTitle() const {
    const double number =
        level().world.empty() ? level().levelSeq : context_.kitchenController->feasts->firstRoundOf(level()).specialLandSeq;
    return base::replaceFirst(text("s_level"), "{*level_num*}", base::numberToText(number));
}

std::string PopupLevelBase::text(std::string_view key) const { return context_.metaData->getStringValue(key); }

void PopupLevelBase::highlightButton(stage::Clip& button, bool on) {
    if (!button.name.starts_with(starButton)) return ClipEventHandler::highlightButton(button, on);
    clips::ViewUtils::showChild(&button, "score_tooltip", on && context_.tooltipsEnabled);
}

std::vector<stage::Clip*> PopupLevelBase::setupStars(const std::function<StarLook(int star)>& lookOf) {
    std::vector<stage::Clip*> stars = numbered(starButton, clip());
    for (std::size_t i = 0; i < stars.size(); ++i) {
        stars[i]->visible = i < level().goal.size();
        if (!stars[i]->visible) continue;
        const StarLook look = lookOf(static_cast<int>(i));
        setFrame("outer_star_goal_state", look.outer, stars[i]);
        setFrame("inner_star_goal_state", look.inner, stars[i]);
        setTextField("score_txt", formatted(level().goal[i]), stars[i]);
        clips::ViewUtils::showChild(stars[i], "score_tooltip", look.goal);
        if (context_.tooltipsEnabled && !look.goal) connectButton(*stars[i]);
    }
    stars.resize(std::min(stars.size(), level().goal.size()));
    return stars;
}

void PopupLevelBase::setupSlots(const char* row, const char* slot, const char* textField, const std::vector<Slot>& shown,
                                const char* word) {
    auto* const holder = byName<stage::Container>(row, clip());
    if (!holder) return;
    const std::vector<stage::Clip*> slots = numbered(slot, holder);
    const double gap = gaps_.try_emplace(row, gapBetween(slots)).first->second;
    std::vector<stage::DisplayObject*> visible;
    if (auto* const before = byName(word, holder)) {
        before->visible = !shown.empty();
        visible.push_back(before);
    }
    for (std::size_t i = 0; i < slots.size(); ++i) {
        slots[i]->visible = i < shown.size();
        if (!slots[i]->visible) continue;
        slots[i]->gotoAndStop(shown[i].frame);
        clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(slots[i]), shown[i].image, *context_.assetHash);
        setTextField(textField, shown[i].text, slots[i]);
        if (shown[i].which) setTextField("txt_which", *shown[i].which, slots[i]);
        visible.push_back(slots[i]);
    }
    alignObjects(Row::centre, roomOf(*holder), visible, gap);
    holder->scaleX = holder->scaleY = visible.empty() ? 1 : scaleThatFits(*holder, *visible.front(), *visible.back());
}

std::vector<PopupLevelBase::Slot> PopupLevelBase::goals() const {
    const kitchen::Kitchen& kitchen = *context_.kitchenController->kitchen();
    const kitchen::LevelController& result = *kitchen.level;
    const auto slot = [this](std::string image, double reached, double wanted, bool success) {
        return Slot{std::move(image), formatted(reached) + "/" + formatted(wanted), success ? "success" : "fail", ""};
    };
    std::vector<Slot> slots{slot(context_.scalarUtil->getImageForScalar("ps_softCash"), kitchen.lootDrops->getAmount("ps_softCash"),
                                 result.coinGoal(), result.getCoinGoalAttained())};
    slots.front().which = result.starsToBeat() > 0 ? "s_next_star" : "";
    for (const kitchen::OrderGoal& goal : result.orderGoals())
        slots.push_back(slot(goal.getImageKey(), goal.wanted - goal.currRequirementAmount, goal.wanted, goal.isCompleted()));
    return slots;
}

void PopupLevelBase::setupCoinLine(const char* row, const char* label, const char* amountField, double amount,
                                   const std::vector<stage::Clip*>& beside) const {
    auto* const line = byName<stage::Container>(row, clip());
    if (!line) return;
    constexpr double gap = 10;
    setTextField(amountField, formatted(amount), line);
    std::vector<stage::DisplayObject*> parts{byName(label, line), byName(amountField, line), byName("img_coin", line)};
    parts.insert(parts.end(), beside.begin(), beside.end());
    alignObjects(Row::centre, roomOf(*line), parts, gap);
}

void PopupLevelBase::setupRounds(const char* strip, double current, const std::string& called) const {
    const std::vector<stage::Clip*> rounds = numbered("round_", byName<stage::Container>(strip, clip()));
    for (std::size_t i = 0; i < rounds.size(); ++i) {
        const std::string number = std::to_string(i + 1);
        const auto round = static_cast<double>(i + 1);
        rounds[i]->gotoAndStop(round < current ? "success" : round > current ? "idel" : "select");
        clips::ViewUtils::showChild(rounds[i], "tick",
                                    round < current && context_.kitchenController->feasts->hasFed(static_cast<int>(i) + 1));
        setTextField("txt_round", called.empty() ? "s_special_land_Round_title_00" + number : called + " " + number, rounds[i]);
    }
}

void PopupLevelBase::setupThing(stage::Clip& place, const char* name, const char* amount, const content::Scalar& thing) const {
    setTextField(name, context_.scalarUtil->getTitleForScalar(thing.uid, thing.amount), &place);
    setTextField(amount, formatted(thing.amount), &place);
    clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(&place), context_.scalarUtil->getImageForScalar(thing.uid), *context_.assetHash);
}

double PopupLevelBase::nextCoinGoal() const {
    const std::vector<double>& goals = level().goal;
    return goals.empty() ? 0 : goals[std::min<std::size_t>(goals.size() - 1, context_.mapLocations->starsOf(level().uid))];
}

}  // namespace levels

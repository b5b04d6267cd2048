#include "store/upgrades.h"

#include <algorithm>
#include <tuple>

#include "analytics/in_game_bi_tracking.h"
#include "base/has.h"
#include "base/numbers.h"
#include "base/ordered_map.h"
#include "base/text.h"
#include "commands/player_loader.h"
#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/tweens.h"
#include "shell/inative_shell.h"
#include "social/achievements_controller.h"

namespace store {
namespace {

using content::ScalarUtil;
using content::UpgradeSetVO;
using content::UpgradeVO;
using Stats = base::OrderedMap<double>;

double boughtOf(const game::CorvaneContext& context, const UpgradeSetVO& set) { return context.scalarUtil->getScalar(set.uid); }

clips::UpgradeStat makeStat(const game::CorvaneContext& context, const std::string& uid, double before, double after) {
    const auto& row = context.metaData->get<content::BonusStatVO>(uid);
    return {.uid = uid,
            .title = row.title,
            .icon = row.icon,
            .suffix = row.suffix,
            .oldStatVal = before,
            .newStatVal = after,
            .pip = row.pip};
}

// Of the machine that an item names, "1*app_grill".
Stats machineStats(const game::CorvaneContext& context, const std::vector<std::string>& items) {
    Stats stats;
    if (items.empty()) return stats;
    const content::Scalar item = ScalarUtil::splitScalarString(items.front());
    if (item.amount <= 0) return stats;
    for (const std::string& entry : context.metaData->get<content::MachineVO>(item.uid).bonusStats) {
        const content::Scalar stat = ScalarUtil::splitScalarString(entry);
        stats[stat.uid] += stat.amount;
    }
    return stats;
}

std::vector<clips::UpgradeStat> machineGains(const game::CorvaneContext& context, const UpgradeVO& upgrade) {
    const Stats before = machineStats(context, upgrade.baseItem), after = machineStats(context, upgrade.nextItem);
    std::vector<clips::UpgradeStat> gains;
    for (const auto& [uid, value] : after) {
        const double* const had = before.find(uid);
        gains.push_back(makeStat(context, uid, had ? *had : 0, value));
    }
    return gains;
}

// Its list says what each step brings.
std::vector<clips::UpgradeStat> ingredientGains(const game::CorvaneContext& context, const UpgradeVO& upgrade) {
    if (upgrade.nextItem.empty()) return {};
    const std::string uid = ScalarUtil::splitScalarString(upgrade.nextItem.front()).uid;
    const std::vector<std::string>& steps = context.metaData->get<content::IngredientVO>(uid).bonusStats;
    if (steps.empty()) return {};
    const std::size_t step = std::min(static_cast<std::size_t>(std::max(0.0, context.scalarUtil->getScalar(uid))), steps.size() - 1);
    const content::Scalar now = ScalarUtil::splitScalarString(steps[step]);
    const double before = step > 0 ? ScalarUtil::splitScalarString(steps[step - 1]).amount : 0;
    return {makeStat(context, now.uid, before, now.amount)};
}

void track(game::CorvaneContext& context, const UpgradeSetVO& set, const UpgradeVO& upgrade, const Cost& cost) {
    const content::LevelsVO* const level = context.levelRow();
    const int sequence = level ? level->levelSeq : 0;
    analytics::InGameBITracking tracking(context.systemContext);
    for (const std::string& text : cost) {
        const content::Scalar one = ScalarUtil::splitScalarString(text);
        const analytics::Money money{.subtype = upgrade.uid,
                                     .currency = one.uid,
                                     .amount = base::toInt32(one.amount),
                                     .balance = base::toInt32(context.scalarUtil->getScalar(one.uid))};
        set.type == "MACHINE" ? tracking.trackUpgradeMachine(money, sequence, context.currLevel)
                              : tracking.trackUpgradeIngredient(money, sequence, context.currLevel);
    }
}

}  // namespace

std::vector<const UpgradeSetVO*> upgradeSetsOf(const game::CorvaneContext& context, std::string_view type, const content::LandVO* land) {
    std::vector<const UpgradeSetVO*> sets = context.metaData->all<UpgradeSetVO>();
    if (!land) land = context.locationRow();
    std::erase_if(sets, [&](const auto* set) { return set->type != type || !land || !base::has(set->land, land->uid); });
    std::ranges::stable_sort(sets, {},
                             [&](const auto* set) { return std::tuple(set->isComplete(boughtOf(context, *set)), set->sortOrder); });
    return sets;
}

bool isUnlocked(const game::CorvaneContext& context, const UpgradeSetVO& set) { return context.scalarUtil->hasScalars(set.unlockCost); }

const UpgradeVO* nextUpgradeOf(const game::CorvaneContext& context, const UpgradeSetVO& set) {
    const double bought = std::max(0.0, boughtOf(context, set));
    return set.isComplete(bought) ? nullptr : &context.metaData->get<UpgradeVO>(set.sets[static_cast<std::size_t>(bought)]);
}

const UpgradeVO& shownUpgradeOf(const game::CorvaneContext& context, const UpgradeSetVO& set) {
    const UpgradeVO* const next = nextUpgradeOf(context, set);
    return next ? *next : context.metaData->get<UpgradeVO>(set.sets.empty() ? "" : set.sets.back());
}

// The level cooks with what it makes better. Machines that take no ingredient, such as a warming plate, serve all levels.
bool isUsedIn(const content::LevelsVO& level, const UpgradeVO& upgrade, const content::MetaData& content) {
    const std::string better = ScalarUtil::splitScalarString(upgrade.nextItem.front()).uid;
    const auto* const machine = content.find<content::MachineVO>(better);
    const auto concerns = [&](const content::IngredientVO& one) {
        return machine ? content.get<content::ComponentVO>(one.component).machine == machine->type : one.uid == better;
    };
    return std::ranges::any_of(level.ingredients,
                               [&](const auto& one) { return concerns(content.get<content::IngredientVO>(one.uid)); }) ||
           std::ranges::none_of(content.all<content::IngredientVO>(), [&](const auto* one) { return concerns(*one); });
}

std::vector<std::string> picturesOf(const game::CorvaneContext& context, const std::vector<const UpgradeSetVO*>& sets) {
    std::vector<std::string> pictures;
    const auto add = [&](const std::string& picture) {
        if (!picture.empty() && !base::has(pictures, picture)) pictures.push_back(picture);
    };
    for (const auto* const set : sets)
        for (const std::string& uid : set->sets) {
            const auto& upgrade = context.metaData->get<UpgradeVO>(uid);
            add(upgrade.image);
            for (const std::string& present : upgrade.reward)
                add(context.scalarUtil->getImageForScalar(ScalarUtil::splitScalarString(present).uid));
        }
    for (const auto* const stat : context.metaData->all<content::BonusStatVO>()) add(stat->icon);
    return pictures;
}

std::vector<Cost> pricesOf(const UpgradeVO& upgrade) {
    const std::vector<std::string> choice = upgrade.cost.empty() ? Cost{} : base::split(upgrade.cost.front(), "|");
    if (choice.size() != 2) return {upgrade.cost};
    return {{choice[0]}, {choice[1]}};
}

std::vector<clips::UpgradeStat> statsOf(const game::CorvaneContext& context, const UpgradeSetVO& set, const UpgradeVO& upgrade) {
    std::vector<clips::UpgradeStat> stats = set.type == "MACHINE" ? machineGains(context, upgrade) : ingredientGains(context, upgrade);
    for (const std::string& text : upgrade.reward) {
        const content::Scalar present = ScalarUtil::splitScalarString(text);
        stats.push_back({.uid = present.uid,
                         .title = context.scalarUtil->getTitleForScalar(present.uid, present.amount),
                         .icon = context.scalarUtil->getImageForScalar(present.uid),
                         .newStatVal = present.amount});
    }
    return stats;
}

// A machine takes the place of the one before it. It is there in the next level.
bool buyUpgrade(game::CorvaneContext& context, const UpgradeSetVO& set, const Cost& cost, const stage::DisplayObject* source,
                bool doBiTracking) {
    const UpgradeVO* const upgrade = nextUpgradeOf(context, set);
    content::ScalarUtil& scalars = *context.scalarUtil;
    if (!upgrade || !isUnlocked(context, set)) return false;
    if (!scalars.hasScalars(upgrade->baseItem)) {
        context.log->warning(".buyUpgrade: the player lacks what " + upgrade->uid + " improves");
        return false;
    }
    return pay(context, cost, source, [&] {
        context.audio->play("snd_item_purchased");
        if (doBiTracking) track(context, set, *upgrade, cost);
        context.playerLoader->commands.send<commands::PLAYER_PURCHASE_UPGRADE>(set.uid, base::join(cost, ","));
        scalars.spendScalars(upgrade->baseItem);
        scalars.addScalar(set.uid, 1);
        scalars.rewardScalars(upgrade->nextItem);
        scalars.rewardScalars(upgrade->reward);
        social::AchievementsController& achievements = *context.nativeShell->achievementsController;
        if (!nextUpgradeOf(context, set) && achievements.enabled()) achievements.newUpgradeCompleted(set.type);
    });
}

void makeJump(const game::CorvaneContext& context, stage::DisplayObject* picture) {
    if (!picture) return;
    const auto list = context.pauseAnimControl->attachAnimList(picture, picture->shared());
    constexpr double sizes[] = {1, 1.15, 0.95, 1};
    for (std::size_t i = 1; i < std::size(sizes); ++i)
        reel::Scale::make(*list, sizes[i - 1], sizes[i], {.dur = 150, .easing = reel::EASE_BOTH, .block = true}, {.center = true});
}

}  // namespace store

/*
 * Ties the name of each sheet to the C++ type of its rows, in one fixed table that the lookups
 * search from the front. findRowType leads from a sheet's name to its entry, and the entry's row()
 * makes an object and fills it from a RowData. rowTypeIndex goes the other way, from a C++ type to
 * its place in the table. A new row type needs a line in that table, or neither lookup knows it.
 */
#include "content/row_types.h"

#include <algorithm>
#include <stdexcept>

#include "content/rows/art_rows.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/platform_rows.h"
#include "content/rows/popup_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/social_rows.h"
#include "content/rows/store_rows.h"
#include "content/rows/text_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/rows/upgrade_rows.h"

namespace content {
namespace {

template <class Row>
RowType type(std::string_view sheet) {
    // Row must derive from BaseVO and be constructible without arguments. The typeid is what
    // rowTypeIndex compares, so a type should be listed once: a second entry would never be found
    // by its type.
    return {sheet, typeid(Row), []() -> std::shared_ptr<BaseVO> { return std::make_shared<Row>(); }};
}

// Every sheet of the game.
const RowType types[] = {
    type<StringsVO>("Strings"),
    type<ConstantsVO>("Constants"),
    type<PatchesVO>("Patches"),

    type<LandVO>("Land"),
    type<LevelsVO>("Levels"),
    type<StarGatesVO>("StarGates"),
    type<StaffGatesVO>("StaffGates"),

    type<MachineVO>("Machine"),
    type<MachineButtonVO>("MachineButton"),
    type<ComponentVO>("Component"),
    type<IngredientVO>("Ingredient"),
    type<ProductVO>("Product"),
    type<ProductAliasVO>("ProductAlias"),

    type<CustomerVO>("Customer"),
    type<DooberVO>("Doober"),

    type<TwistTriggerVO>("TwistTrigger"),
    type<TwistEffectVO>("TwistEffect"),
    type<ModifierRuleVO>("ModifierRule"),
    type<PowerUpsVO>("PowerUps"),
    type<UpgradeSetVO>("UpgradeSet"),
    type<UpgradeVO>("Upgrade"),
    type<BonusStatVO>("BonusStat"),

    type<PlayerScalarVO>("PlayerScalar"),
    type<RewardGroupVO>("RewardGroup"),
    type<PrizesVO>("Prizes"),
    type<IncentiveAdPrizeTableVO>("IncentiveAdPrizeTable"),
    type<IncentiveAdPrizeTableTierVO>("IncentiveAdPrizeTableTier"),
    type<VobiRewardsVO>("VobiRewards"),

    type<InAppPurchaseVO>("InAppPurchase"),
    type<MobileBundlesVO>("MobileBundles"),
    type<GachaTurnVO>("GachaTurn"),

    type<TutorialSequenceVO>("TutorialSequence"),
    type<TutorialStepVO>("TutorialStep"),
    type<TutorialTriggerFlagVO>("TutorialTriggerFlag"),
    type<GrindableGoalVO>("GrindableGoal"),
    type<StoryVO>("Story"),
    type<CollectionsVO>("Collections"),

    type<AssetsVO>("Assets"),
    type<SoundsVO>("Sounds"),
    type<SheetsVO>("Sheets"),
    type<AnimsVO>("Anims"),
    type<DigitsVO>("Digits"),
    type<ScaleVO>("Scale"),

    type<PopupOrderVO>("PopupOrder"),
    type<PopupVO>("Popup"),
    type<TabVO>("Tab"),
    type<TabGroupVO>("TabGroup"),
    type<MultipurposePopupVO>("MultipurposePopup"),

    type<DevicesVO>("Devices"),
    type<VersionVO>("Version"),
    type<AchievementVO>("Achievement"),
    type<GiftsVO>("Gifts"),
    type<StrangerGiftingVO>("StrangerGifting"),
    type<RedeemVO>("Redeem"),
    type<LeaderboardVO>("Leaderboard"),
    type<ViralsVO>("Virals"),
};

}  // namespace

std::shared_ptr<const BaseVO> RowType::row(const RowData& data) const {
    std::shared_ptr<BaseVO> row = make();
    // The uid and the tags are filled in before init runs, so a row type can rely on them there
    // and needn't read them itself.
    row->uid = data.uid;
    data.read("tags", row->tags);
    row->init(data);
    // Handed out as const: init is the last step that changes the row.
    return row;
}

std::span<const RowType> rowTypes() { return types; }

const RowType* findRowType(std::string_view sheet) {
    // The name must match exactly, capitals included.
    const auto* found = std::find_if(std::begin(types), std::end(types), [sheet](const RowType& type) { return type.sheet == sheet; });
    return found == std::end(types) ? nullptr : found;
}

std::size_t rowTypeIndex(std::type_index type) {
    const auto* found = std::find_if(std::begin(types), std::end(types), [type](const RowType& each) { return each.type == type; });
    // An unknown sheet is an ordinary answer, null, but a type without an entry is a mistake in
    // the program and throws.
    if (found == std::end(types)) throw std::logic_error(std::string(type.name()) + " is missing in row_types.cpp");
    // The index counts from 0 in the order of rowTypes(): StringsVO gives 0, LandVO 3. Inserting
    // an entry shifts those behind it, so an index means something only within one build.
    return static_cast<std::size_t>(found - std::begin(types));
}

}  // namespace content

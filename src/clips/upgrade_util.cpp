/*
 * Fills the numbered rows of an upgrade panel from a list of stats. One pass goes over the rows,
 * while a second index moves through the stats and skips those that stay the same. Each row that
 * gets a stat shows its title, its signed amount, its icon and a number of lit pips; the others
 * are hidden.
 */
#include "clips/upgrade_util.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "frame/localization_utils.h"
#include "frame/system_context.h"
#include "stage/clip.h"

namespace clips::UpgradeUtil {
namespace {

// A quicker machine needs less time: its sign is the other way round. Chances are shown in percent.
std::string amountText(const UpgradeStat& stat, const base::NumberFormatter& formatter) {
    const bool rises = stat.newStatVal > 0, isTime = stat.uid == "bonus_speed", isChance = stat.uid == "bonus_probability";
    // Rounding to hundredths hides the noise of the subtraction: 0.1 to 0.15 gives 5, shown as it
    // is for a chance. From 2 to 2.5 gives 50, which is divided back to 0.5.
    const double hundredths = base::roundHalfUp(std::abs(stat.newStatVal - stat.oldStatVal) * 100);
    const double amount = isChance ? hundredths : hundredths / 100;
    return (rises == isTime ? "-" : "+") +
           (stat.suffix == "%" ? formatter.percent(amount, 2) : formatter.number(amount, 2) + " " + stat.suffix);
}

void showPips(const UpgradeStat& stat, stage::Container* row) {
    const double gain = std::abs(stat.newStatVal - stat.oldStatVal);
    // A gain of 25 with a pip of 10 makes 2.5 and lights 3. Even the smallest gain lights one.
    const int lit = std::max(1, base::toInt32(base::roundHalfUp(gain / stat.pip)));
    // Ends at the first missing number, so the pips need names without gaps. Those past the lit
    // ones are set too, as the row may show an earlier upgrade.
    for (int i = 1; auto* const pip = FindChild::byName<stage::Clip>("pip" + std::to_string(i), row); ++i)
        pip->gotoAndStop(i <= lit ? "gain" : "empty");
}

}  // namespace

void setupUpgradeStats(const frame::SystemContext& context, const std::vector<UpgradeStat>& stats, stage::Container* panel,
                       frame::IBitmaps& pictures, bool isMax) {
    const base::NumberFormatter& formatter = context.localization->numberFormatter;
    std::size_t next = 0;
    // The art decides how many rows there are: the first missing number ends the work, and changes
    // beyond the last row aren't shown. With three stats of which the second is unchanged, rows 1
    // and 2 show the first and third, and row 3 is hidden.
    for (std::int64_t number = 1;; ++number) {
        const std::string name = "component_upgrade_element" + base::numberToText(number);
        auto* const row = FindChild::byNameAsDisplayObjectContainer(name, panel);
        if (!row) return;
        while (next < stats.size() && stats[next].newStatVal == stats[next].oldStatVal) ++next;
        row->visible = !isMax && next < stats.size();
        if (!row->visible) continue;
        const UpgradeStat& stat = stats[next++];
        ViewUtils::setText(context, row, "txt_upgrade_element", stat.title);
        ViewUtils::setText(context, row, "txt_upgrade_amount", amountText(stat, formatter));
        ViewUtils::replaceImgContainerIcon(FindChild::byNameAsDisplayObjectContainer("img_container", row), stat.icon, pictures,
                                           {.square = true});
        showPips(stat, row);
    }
}

}  // namespace clips::UpgradeUtil

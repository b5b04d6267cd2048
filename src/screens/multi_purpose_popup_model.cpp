/*
 * Chooses one announcement row from the content and decides whether it may show now. The choice
 * looks at visibility alone; dates, level, tutorial and the player's own setting are checked
 * separately for the row passed in.
 */
#include "screens/multi_purpose_popup_model.h"

#include <algorithm>
#include <utility>

#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace screens {

// The last visible one; if it isn't due, none is.
const content::MultipurposePopupVO* MultiPurposePopupModel::getMultiPurposeShownItem() {
    multiPurposePopupItem = nullptr;
    // The loop runs to the end on purpose: with A and B visible and C hidden, B is chosen.
    for (const auto* row : context_.metaData->all<content::MultipurposePopupVO>())
        if (row->visibility) multiPurposePopupItem = row;
    return multiPurposePopupItem;
}

bool MultiPurposePopupModel::canPopupBeShown(const content::MultipurposePopupVO* row) const {
    if (!row) return false;
    // All four are worked out before any is judged, so the log tells each result and not just the
    // first failure. A level equal to the trigger is enough: 10 passes for 10, 9 doesn't.
    const std::pair<const char*, bool> conditions[] = {
        {"popupShownStatus: ", context_.playerDataPersistence->getPlayerScalar("multipurpose_popup_shown_status") != 1},
        {" dataRangeCondition:", frame::NumberUtils::checkDateInWindowGMT(context_.serverClock->curServerTimeMS(), row->startEndDate)},
        {" levelCondition:", context_.viewMaster->game.highestLevel() >= row->levelTrigger},
        {" tutShown:", !context_.nativeShell->game.isTutorialShowing()},
    };
    std::string line;
    for (const auto& [name, holds] : conditions) line += std::string(name) + (holds ? "true" : "false");
    context_.log->info(line, this);
    return std::all_of(std::begin(conditions), std::end(conditions), [](const auto& condition) { return condition.second; });
}

}  // namespace screens

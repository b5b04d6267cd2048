#include "screens/multi_purpose_popup_model.h"

#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace screens::MultiPurposePopupModel {

// The last visible one; if it isn't due, none is.
const content::MultipurposePopupVO* getMultiPurposeShownItem(const game::CorvaneContext& context) {
    const content::MultipurposePopupVO* chosen = nullptr;
    for (const auto* row : context.metaData->all<content::MultipurposePopupVO>())
        if (row->visibility) chosen = row;
    return chosen;
}

bool canPopupBeShown(const game::CorvaneContext& context, const content::MultipurposePopupVO* row) {
    return row && frame::NumberUtils::checkDateInWindowGMT(context.serverClock->curServerTimeMS(), row->startEndDate) &&
           context.viewMaster->game.highestLevel() >= row->levelTrigger &&
           context.playerDataPersistence->getPlayerScalar("multipurpose_popup_shown_status") != 1 &&
           !context.nativeShell->game.isTutorialShowing();
}

}  // namespace screens::MultiPurposePopupModel

#include "screens/popup_controller.h"

#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "game/corvane_context.h"
#include "game/popup_table.h"
#include "screens/view_master.h"

namespace screens {

void PopupController::connect() {
    popups = game::popupTable(context_);
    context_.dispatcher->addKeyListener("scalar_updated", base::on<&PopupController::valueChanged>(this));
    for (const char* const together : {"meta.data.ready", "scalars.ready"})
        context_.dispatcher->addKeyListener(together, base::on<&PopupController::valuesCame>(this));
}

void PopupController::valueChanged(const std::string&, const base::Value& change) {
    const std::string uid = change["uid"].text();
    const auto* const row = context_.metaData->find<content::PopupVO>(uid);
    if (row) showIfSet(*row, row->mapOnly);
}

// What the server has set while the player was away comes with his login, all at once. Then the map is still to come.
void PopupController::valuesCame() {
    for (const auto* const row : context_.metaData->all<content::PopupVO>()) showIfSet(*row, true);
}

void PopupController::showIfSet(const content::PopupVO& row, bool mapOnly) {
    if (context_.playerDataPersistence->getPlayerScalar(row.uid) <= 0) return;
    // Before it opens: whatever happens then, it doesn't open again and again.
    context_.playerDataPersistence->setPlayerScalar(row.uid, 0, true);
    showPopup(row.popupClass, {}, mapOnly);
}

void PopupController::showPopup(const std::string& popupClass, const base::Value& arguments, bool mapOnly) {
    const auto found = popups.find(popupClass);
    if (found == popups.end()) return context_.log->warning(" could not create popup: " + popupClass, this);
    const IPopup& popup = found->second;
    if (!mapOnly || context_.viewMaster->isViewShowing(popup.popupID, true)) return popup.showPopup(arguments);
    if (!waiting_.insert(popupClass).second) return;
    context_.viewMaster->game.addMapShownCallback([this, &popup, popupClass, arguments] {
        waiting_.erase(popupClass);
        popup.showPopup(arguments);
    });
}

}  // namespace screens

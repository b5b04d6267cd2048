#include "screens/popup_priority.h"

#include <algorithm>

#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/popup_rows.h"
#include "frame/number_utils.h"
#include "game/corvane_context.h"

namespace screens {

std::vector<const content::PopupOrderVO*> PopupPriority::getPopupsList() const {
    auto rows = context_.metaData->all<content::PopupOrderVO>();
    std::stable_sort(rows.begin(), rows.end(), [](const auto* a, const auto* b) { return a->priority < b->priority; });
    return rows;
}

bool PopupPriority::canPopupBeShown(const content::PopupOrderVO& row) const {
    return frame::NumberUtils::checkDateInRangeGMT(context_.serverClock->curServerTimeMS(), row.startDate, row.endDate);
}

std::string PopupPriority::getPopupId(int priority) const {
    std::string id;
    for (const content::PopupOrderVO* row : getPopupsList())
        if (row->priority == priority) id = row->uid;
    return id;
}

}  // namespace screens

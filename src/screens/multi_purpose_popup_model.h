#pragma once

namespace content {
struct MultipurposePopupVO;
}
namespace game {
class CorvaneContext;
}

// The announcement that the content has for the players.
namespace screens::MultiPurposePopupModel {

const content::MultipurposePopupVO* getMultiPurposeShownItem(const game::CorvaneContext& context);  // null when there is none
// Now, to this player, who may have asked to see none of them again.
bool canPopupBeShown(const game::CorvaneContext& context, const content::MultipurposePopupVO* row);

}  // namespace screens::MultiPurposePopupModel

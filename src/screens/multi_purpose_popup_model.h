#pragma once
#include "base/object.h"

namespace content {
struct MultipurposePopupVO;
}
namespace game {
class CorvaneContext;
}

namespace screens {

// The announcement that the content has for the players.
class MultiPurposePopupModel : public base::Object {
public:
    explicit MultiPurposePopupModel(game::CorvaneContext& context) : context_(context) {}

    const content::MultipurposePopupVO* getMultiPurposeShownItem();       // chooses it; null when there is none
    const content::MultipurposePopupVO* multiPurposePopupItem = nullptr;  // the one that was chosen last
    bool canPopupBeShown(const content::MultipurposePopupVO* row) const;  // now, to this player, who may want to see none of them

private:
    game::CorvaneContext& context_;
};

}  // namespace screens

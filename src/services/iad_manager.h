#pragma once
#include <string_view>

#include "base/object.h"

namespace services {

// Advertisements: `context.nativeShell->adManager()`, null where there are none.
class IAdManager : public base::Object {
public:
    // A film for a reward of this prize table. `PopupWatchAndEarn` hears how it went.
    virtual void showIncentiveAd(std::string_view prizeTable) = 0;

    virtual void postInit() {}                        // everything else has started: the first one may come
    virtual void levelEnd() {}                        // a level of the journey is over, and the map is on its way
    virtual bool hasShownPreRoll() { return false; }  // the one of the start has closed. True only once
};

}  // namespace services

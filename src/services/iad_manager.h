#pragma once
#include <string_view>

#include "base/object.h"

namespace services {

// Advertisements: `context.nativeShell->adManager()`, null where there are none.
class IAdManager : public base::Object {
public:
    // A film for a reward of this prize table. `PopupWatchAndEarn` hears how it went.
    virtual void showIncentiveAd(std::string_view prizeTable) = 0;

    virtual void postInit() {}                         // everything else has started: the first one may come
    virtual void levelEnd() {}                         // a level of the journey is over, and the map is on its way
    virtual bool hasGreeted() const { return false; }  // one has come with the start

    // Strips along an edge of the screen. No phone shows one.
    virtual bool canShowAdType(std::string_view /*type*/ = "gameLoadInterstitial") const { return false; }
    virtual void showBannerAd(std::string_view /*type*/ = "banner") {}
    virtual void hideBannerAd(std::string_view /*type*/) {}
    virtual void hideAllBanners() {}
};

}  // namespace services

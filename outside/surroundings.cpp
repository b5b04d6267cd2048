#include "outside/surroundings.h"

#include "outside/ads.h"
#include "outside/attribution.h"
#include "outside/billing.h"
#include "outside/device.h"
#include "outside/networks.h"
#include "outside/site.h"

namespace outside {

// The names by which the game opens each native half.
Surroundings::Surroundings(platform::Platform& platform) : world(platform) {
    if (platform.device.webVersion) platform.page = openSite(world);
    if (!platform.device.isPhone()) return;
    phone.emplace(world);
    notices.emplace(world, *phone);
    achievements.emplace(world, *notices);
    platform.extensions.add("com.valtara.extensions.device", [this](auto) {
        auto device = std::make_shared<Device>(world, *phone);
        phone->listener = device;
        return device;
    });
    platform.extensions.add("com.zestoria.system", [this](auto) { return std::make_shared<System>(*phone); });
    platform.extensions.add("com.zestoria.ads", [this](auto) {
        const auto ads = std::make_shared<Ads>(world);
        ads_ = ads;
        return ads;
    });
    platform.happenings["advertisement"] = [this](const auto&) {
        if (const auto ads = ads_.lock()) ads->call("showInterstitial", {});
    };
    if (phone->isAndroid()) platform.extensions.add("com.zestoria.billing", [this](auto) { return std::make_shared<Billing>(world); });
    platform.extensions.add("com.orbelle.soma", [this](auto) { return std::make_shared<Networks>(world, *achievements); });
    platform.happenings["other accounts"] = [this](const std::vector<std::string>& id) {
        notices->show(Networks::changeAccounts(world, id.empty() ? "" : id[0]));
    };
    platform.extensions.add("com.zestoria.push", [this](auto) {
        const auto push = std::make_shared<Push>(world, *phone, *notices);
        notices->opened(push);
        return push;
    });
    platform.extensions.add("com.zestoria.attribution", [](auto) { return std::make_shared<Attribution>(); });
    platform.extensions.add("com.zestoria.share", [this](auto) { return std::make_shared<Share>(world); });
}

}  // namespace outside

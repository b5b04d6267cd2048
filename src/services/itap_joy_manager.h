#pragma once
#include <string>
#include <string_view>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"

namespace game {
class CorvaneContext;
}
namespace stage {
class Container;
}

namespace services {

// The offer wall, where players earn something with other programs.
class ITapJoyManager : public base::Object {
public:
    explicit ITapJoyManager(game::CorvaneContext& context) : context_(context) {}

    virtual void showOfferWall() = 0;
    virtual void showPlacement(std::string_view type, base::Callback<void()> done = {}) = 0;
    virtual void setDisplayAdContainer(stage::Container* container) = 0;
    virtual bool hasDirectVideoToShow() const { return false; }

    // What a campaign wants from the player: that he reaches a level.
    virtual bool hasActivePPEActions() const { return false; }
    virtual int getPPEMinLevel() const { return -1; }
    virtual void actionComplete() = 0;

    virtual void trackEvent(std::string_view name, const base::Value::List& more = {}) = 0;
    virtual void addCohort(std::string_view cohort) = 0;

protected:
    game::CorvaneContext& context_;
};

// Where the offer wall is switched off: it only says in the log what it was asked for.
class TapJoyManagerDesktop : public ITapJoyManager {
public:
    using ITapJoyManager::ITapJoyManager;
    void showOfferWall() override { say(":showOfferWall"); }
    void showPlacement(std::string_view type, base::Callback<void()>) override { say(":showFullScreenAd, type=" + std::string(type)); }
    void setDisplayAdContainer(stage::Container*) override { say(":setDisplayAdContainer"); }
    void actionComplete() override { say(":actionComplete"); }
    void trackEvent(std::string_view, const base::Value::List&) override { say(":trackEvent"); }
    void addCohort(std::string_view) override { say(":addCohort"); }
    void showDailyRewardAd() const { say(":showDailyRewardAd"); }
    void showDisplayAd() const { say(":showDisplayAd"); }

private:
    void say(const std::string& line) const;
};

// On phones. No service is connected yet: whoever does it calls `onConnectSuccess`, and `loadCampaign` when the content is there.
class TapJoyManagerMobile : public ITapJoyManager {
public:
    using ITapJoyManager::ITapJoyManager;
    void showOfferWall() override { show("offer wall"); }
    void showPlacement(std::string_view, base::Callback<void()>) override { show("placement"); }
    void setDisplayAdContainer(stage::Container*) override {}
    bool hasActivePPEActions() const override { return !action_.empty(); }
    int getPPEMinLevel() const override { return minLevel_; }
    void actionComplete() override;
    void trackEvent(std::string_view, const base::Value::List&) override {}
    void addCohort(std::string_view) override {}

    void onConnectSuccess();
    void onConnectFail();
    void loadCampaign();

private:
    void show(const char* what) const;

    bool connected_ = false;
    std::string action_;  // its id; empty: none
    int minLevel_ = -1;
};

}  // namespace services

#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/hold.h"
#include "platform/extensions.h"
#include "platform/timers.h"
#include "services/ads_api_manager.h"
#include "services/iad_manager.h"

namespace game {
class CorvaneContext;
}

namespace services {

// Advertisements on phones. Pages that fill the screen come by themselves, each fourth or fifth time at one of three moments, and never
// over a kitchen. Films come when the player asks for one, and bring him something. The game keeps quiet meanwhile.
class MobileAdManager : public IAdManager {
public:
    static constexpr const char* EXTENSION_ID = "com.zestoria.ads";

    explicit MobileAdManager(game::CorvaneContext& context);  // throws std::runtime_error when this device has none

    void showIncentiveAd(std::string_view prizeTable) override;
    void postInit() override;
    void levelEnd() override;
    bool hasGreeted() const override { return hasGreeted_; }

private:
    // When a page may show: at each `frequency`-th of these moments.
    struct Placement {
        const char *name, *constant;
        double frequency;
        const char* label;
    };
    static const Placement gameLoad, postLevel, resume;
    enum class Asked { nothing, postInIt, levelEnd };  // why, last

    void showInterstitialAd(const Placement& placement);
    void evaluate();
    bool canShow(const Placement& placement);
    bool takeTurn(AdsApiManager& partners) const;  // false: it was another partner's
    int countOf(const Placement& placement) const;
    void loadInterstitial();

    void onStatus(const std::string& event);
    void onReady();
    void onLoadFailed();
    void onInterstitialClosed();
    base::Hold holdGame() const;
    void onOpened(bool film);
    void onTap();
    void endPause();
    void onActivate();
    void onDeactivate() { ads_->tell("pause"); }

    bool mayWatch() const;  // a film more, today
    void onFilmClosed();
    void payFilm();
    void onFilmFailed();
    void giveReward();
    void onReward(const base::Value& reward);
    bool onRewardFailed(const base::Value& entry);
    void fail(const char* constant, const char* usual) const;
    void tell(bool success, const std::string& failureString) const;  // whoever has asked for the film

    game::CorvaneContext& context_;
    const std::shared_ptr<platform::Extension> ads_;  // the one partner that has something to show
    AdsApiManager pages_, films_;
    const Placement* placement_ = nullptr;
    Asked interstitalAdTime_ = Asked::nothing;
    int postLevelCount_ = 0, resumeCount_ = 0;
    bool loaded_ = false, reasked_ = false, hasGreeted_ = false;
    platform::Timers::Timer kitchenRetry_, loadRetry_, reward_;
    std::int64_t loadPause_ = 0;
    base::Hold showing_;  // the silence around whatever shows, and the pause below it
    std::int64_t shownAt_ = 0;

    std::string prizeTable_;
    std::weak_ptr<const base::Object> askedIn_;  // a kitchen; none: on the map
    bool film_ = false;                          // one was asked for or shows, and its end isn't known yet
    bool earned_ = false, triedAgain_ = false;
    bool unpaid_ = false;  // the last one, as far as is known
};

}  // namespace services

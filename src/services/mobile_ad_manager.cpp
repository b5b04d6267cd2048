#include "services/mobile_ad_manager.h"

#include <algorithm>
#include <stdexcept>

#include "analytics/zest_bi_events.h"
#include "base/masked.h"
#include "base/numbers.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "commands/server_communication_manager.h"
#include "commands/server_errors.h"
#include "content/meta_data.h"
#include "content/scalar_util.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "levels/popup_level_fail.h"
#include "map/map_event_handler.h"
#include "reel/anim_control.h"
#include "screens/view_master.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"
#include "store/popup_watch_and_earn.h"

namespace services {
namespace {

constexpr std::int64_t second = 1000, day = 86400 * second;
constexpr const char *network = "HeyZap", *offerWall = "TapJoy";  // partners; the second one never shows anything

platform::Store& countStore(const game::CorvaneContext& context) { return context.platform->stores->open("preload_count_so"); }

std::shared_ptr<platform::Extension> open(const game::CorvaneContext& context) {
    auto extension = context.platform->extensions.open(MobileAdManager::EXTENSION_ID);
    if (!extension) throw std::runtime_error("There are no advertisements on this device.");
    return extension;
}

}  // namespace

const MobileAdManager::Placement MobileAdManager::gameLoad{"gameLoadInterstitial", "c_mobile_pregame_freq", 5, "GameLoad Show Count: "};
const MobileAdManager::Placement MobileAdManager::postLevel{"postLevelInterstitial", "c_mobile_post_game_freq", 4,
                                                            "Level End Show Count: "};
const MobileAdManager::Placement MobileAdManager::resume{"resumeInterstitial", "c_mobile_resume_game_freq", 4, "Resume Count: "};

MobileAdManager::MobileAdManager(game::CorvaneContext& context)
    : context_(context), ads_(open(context)), pages_(context, network), films_(context, network) {
    pages_.loaded.add([this] { context_.log->info("._onInterstitialAdChooserLoaded", this); });
    films_.loaded.add([this] { context_.log->info("._onIncentivizedAdChooserLoaded", this); });
    ads_->tell("start", {context.systemContext.mobileContext->config["ironSourceApiKey_android"],
                         base::Value::list({"rewardedvideo", "interstitial"})});
}

void MobileAdManager::postInit() {
    platform::Application& application = *context_.platform->application;
    application.activated.add(base::on<&MobileAdManager::onActivate>(this));
    application.deactivated.add(base::on<&MobileAdManager::onDeactivate>(this));
    ads_->status.add(base::on<&MobileAdManager::onStatus>(this));
    context_.playerLoader->commands.addResultHandler("incentiveAdReward", base::on<&MobileAdManager::onReward>(this), true);
    loadInterstitial();
    interstitalAdTime_ = Asked::postInIt;
    showInterstitialAd(gameLoad);
}

void MobileAdManager::onStatus(const std::string& event) {
    context_.log->info(".onStatus: " + event, this);
    if (event == "interstitialReady") onReady();
    if (event == "interstitialLoadFailed") onLoadFailed();
    if (event == "interstitialOpened" || event == "rewardedVideoOpened") onOpened(event == "rewardedVideoOpened");
    if (event == "interstitialClosed") onInterstitialClosed();
    if (event == "rewardedVideoRewarded") std::exchange(unpaid_, false) ? payFilm() : void(earned_ = true);
    if (event == "rewardedVideoClosed") onFilmClosed();
    if (event == "rewardedVideoShowFailed") onFilmFailed();
}

void MobileAdManager::onOpened(bool film) {
    film_ = film;
    earned_ = unpaid_ = false;
    showing_ = holdGame();
    shownAt_ = context_.platform->time->sinceStart();
    context_.systemContext.stage->addEventListener(stage::events::mouseDown, base::on<&MobileAdManager::onTap>(this), true);
}

// Nothing reaches the game while an advertisement lies above it: this one has gone without a word. Taps of the first moment were on their
// way before it came.
void MobileAdManager::onTap() {
    if (context_.platform->time->sinceStart() - shownAt_ < second) return;
    film_ ? onFilmClosed() : onInterstitialClosed();
}

void MobileAdManager::endPause() {
    showing_ = nullptr;
    context_.systemContext.stage->removeEventListener(stage::events::mouseDown, base::on<&MobileAdManager::onTap>(this), true);
}

// A level that has just been begun waits; the start of the game goes on.
base::Hold MobileAdManager::holdGame() const {
    const bool plays = context_.viewMaster->isViewShowing("mapView") || context_.kitchenController->inKitchen();
    return std::make_shared<std::pair<base::Hold, base::Hold>>(context_.nativeShell->audioManager->silence(),
                                                               plays ? context_.animControl->pause() : nullptr);
}

void MobileAdManager::onActivate() {
    ads_->tell("resume");
    showInterstitialAd(resume);
}

// Pages

void MobileAdManager::loadInterstitial() {
    if (!ads_->tell("loadInterstitial")) onLoadFailed();
}

void MobileAdManager::onReady() {
    loaded_ = true;
    loadPause_ = 0;
    if (interstitalAdTime_ == Asked::levelEnd) {
        interstitalAdTime_ = Asked::nothing;
        showInterstitialAd(postLevel);
    } else if (interstitalAdTime_ == Asked::postInIt && !std::exchange(reasked_, true)) {
        showInterstitialAd(gameLoad);
    }
}

// Without a network there is no hurry.
void MobileAdManager::onLoadFailed() {
    loaded_ = false;
    loadPause_ = std::clamp(2 * loadPause_, second, 60 * second);
    loadRetry_ = context_.platform->timers->after(loadPause_, base::on<&MobileAdManager::loadInterstitial>(this));
}

void MobileAdManager::levelEnd() {
    if (levels::PopupLevelFail::getInstance(context_).isRetry) return;
    interstitalAdTime_ = Asked::levelEnd;
    showInterstitialAd(postLevel);
}

void MobileAdManager::showInterstitialAd(const Placement& placement) {
    placement_ = &placement;
    evaluate();
}

// Each moment counts, whatever comes of it; one in a kitchen only once that has closed.
void MobileAdManager::evaluate() {
    const Placement& placement = *placement_;
    if (canShow(placement)) {
        if (context_.kitchenController->inKitchen()) {
            kitchenRetry_ = context_.platform->timers->after(second, base::on<&MobileAdManager::evaluate>(this));
            return;
        }
        if (takeTurn(pages_) && loaded_ && !showing_) ads_->tell("showInterstitial");
    }
    if (&placement == &gameLoad) countStore(context_).set("count", countOf(placement) + 1);
    if (&placement == &postLevel) ++postLevelCount_;
    if (&placement == &resume) ++resumeCount_;
}

bool MobileAdManager::takeTurn(AdsApiManager& partners) const {
    for (std::string partner = partners.getNextChoice(); !partner.empty(); partner = partners.getNextChoice()) {
        if (partner == network || partner == offerWall) return partner == network;
        context_.log->warning("._getAdPartner() could not get adPartner " + partner + " trying another.", this);
        partners.removeChoiceFromList(partner);
    }
    return partners.defaultAPI == network;
}

int MobileAdManager::countOf(const Placement& placement) const {
    return &placement == &postLevel ? postLevelCount_ : &placement == &resume ? resumeCount_ : countStore(context_).get("count").toInt();
}

bool MobileAdManager::canShow(const Placement& placement) {
    if (!context_.areAdsEnabled()) return false;
    const int count = countOf(placement),
              frequency = base::toInt32(context_.metaData->getConstantsNumber(placement.constant, placement.frequency));
    context_.log->info(placement.label + std::to_string(count) + " Freq: " + std::to_string(frequency), this);
    if (frequency == 0 || (count == 0 && frequency > 0)) return false;
    return count % frequency == 0;
}

void MobileAdManager::onInterstitialClosed() {
    endPause();
    if (interstitalAdTime_ != Asked::postInIt) return;
    interstitalAdTime_ = Asked::nothing;
    hasGreeted_ = true;
    context_.dispatcher->dispatchKeyEvent("ad_greeted");
}

// Films

void MobileAdManager::showIncentiveAd(std::string_view prizeTable) {
    prizeTable_ = prizeTable;
    const kitchen::Kitchen* const kitchen = context_.kitchenController->kitchen();
    askedIn_ = kitchen ? kitchen->weak_from_this() : std::weak_ptr<const base::Object>();
    analytics::ZestBIEvents events(context_.systemContext);
    if (takeTurn(films_) && mayWatch() && !showing_ && ads_->ask("isRewardedVideoAvailable").truthy()) {
        events.logIncentiveAd("AdPromised", "Iron source says ad available to play.  We want to play it");
        store::PopupWatchAndEarn::close(context_);
        film_ = true;
        if (!ads_->tell("showRewardedVideo")) onFilmFailed();
    } else {
        events.logIncentiveAd("AdNotAvailable");
        fail("c_s_no_ad_available", "s_no_ad_available");
    }
}

void MobileAdManager::fail(const char* constant, const char* usual) const {
    tell(false, context_.metaData->getConstantsString(constant, usual));
}

// The answer may take its time. Whoever cooks in another kitchen by then hears it on the map.
void MobileAdManager::tell(bool success, const std::string& failureString) const {
    const auto show = [&context = context_, success, failureString] {
        store::PopupWatchAndEarn::adFinished(context, success, failureString);
    };
    askedIn_.lock().get() == context_.kitchenController->kitchen() ? show() : context_.mapEvents->addMapShownCallback(show);
}

bool MobileAdManager::mayWatch() const {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const auto now = static_cast<double>(context_.serverClock->curServerTime() * second);
    if (now - values.getPlayerScalar("ps_incentiveAdWatchTimestamp") >= static_cast<double>(day)) {
        values.setPlayerScalar("ps_incentiveAdWatchTimestamp", now);
        values.setPlayerScalar("ps_incentiveAdWatchCount", 0);
    }
    return values.getPlayerScalar("ps_incentiveAdWatchCount") <=
           base::toInt32(context_.metaData->getConstantsNumber("c_incentiveAdsWatchMax", 100));
}

// Its end counts once, however it becomes known.
void MobileAdManager::onFilmClosed() {
    if (!std::exchange(film_, false)) return;
    endPause();
    if (std::exchange(earned_, false)) return payFilm();
    unpaid_ = true;  // the reward may come after the end
    tell(false, "s_ad_left_early");
}

void MobileAdManager::payFilm() {
    constexpr std::int64_t moment = 100;
    analytics::ZestBIEvents(context_.systemContext).logIncentiveAd("enufWatched", "100 percent of ad watched");
    triedAgain_ = false;
    reward_ = context_.platform->timers->after(moment, base::on<&MobileAdManager::giveReward>(this));
}

void MobileAdManager::onFilmFailed() {
    if (!std::exchange(film_, false)) return;
    endPause();
    fail("c_s_no_ad_available", "s_no_ad_available");
}

void MobileAdManager::giveReward() {
    commands::PlayerCommandManager& commands = context_.playerLoader->commands;
    const auto call = commands.make<commands::PLAYER_INCENTIVE_AD_REWARD>(prizeTable_, true);
    call->onFailure(base::on<&MobileAdManager::onRewardFailed>(this));
    commands.sendPlayerCommand(call);
    context_.serverCommunicationManager->commandQueue.sendQueuedCommands();
}

// The server has credited it already.
void MobileAdManager::onReward(const base::Value& reward) {
    if (reward.isNone()) return;
    context_.scalarUtil->rewardScalar(reward.text());
    tell(true, {});
    context_.scalarUtil->addScalar("ps_incentiveAdWatchCount", 1);
}

// What the queue sends again by itself isn't asked for a second time: it would pay twice.
bool MobileAdManager::onRewardFailed(const base::Value& entry) {
    constexpr std::int64_t pause = 5 * second;
    if (!commands::ServerErrors::isVerdict(entry["status"].toInt())) return false;
    context_.log->error(".onRewardFailed: " + base::masked(entry), this);
    if (!std::exchange(triedAgain_, true)) {
        reward_ = context_.platform->timers->after(pause, base::on<&MobileAdManager::giveReward>(this));
    } else {
        analytics::ZestBIEvents(context_.systemContext).logHeyZapRewardIAFail();
        fail("c_s_ad_reward_error", "s_ad_reward_error");
    }
    return true;
}

}  // namespace services

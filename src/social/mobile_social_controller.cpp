/*
 * Links the game to the player's Facebook, Game Center and Google Play sessions. Key events from
 * the dispatcher start the sign-ins and sign-outs, while game code calls the other methods
 * directly. Calls to a network go through the sessions and the SDK in networks_, gifts and other
 * requests through requests_, and their answers arrive later in callbacks. People looked up by ID
 * are kept in known_, so that findUser, and through it the photo lookup, can reach those who are
 * no friends. The listeners are registered in initSocialNetworkManager before the networks start.
 */
#include "social/mobile_social_controller.h"

#include <algorithm>
#include <utility>

#include "assets/asset_loader.h"
#include "commands/player_values.h"
#include "commands/server_clock.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "screens/popup_system_feedback.h"
#include "shell/inative_shell.h"
#include "social/achievements_controller.h"
#include "social/stranger_gift_manager.h"

namespace social {
namespace {

constexpr SOMASocialNetwork facebook = SOMASocialNetwork::FACEBOOK;

}  // namespace

MobileSocialController::MobileSocialController(frame::SystemContext& context)
    : context_(context),
      networks_(std::make_shared<SOMAManager>(context)),
      requests_(std::make_shared<SOMARequestManager>(context, *networks_)) {}

MobileSocialController::~MobileSocialController() = default;

// The keys belong to buttons that show only where somebody listens.
void MobileSocialController::initSocialNetworkManager(bool noWait, Done ready) {
    context_.dispatcher->addKeyListener("login.facebook", base::on<&MobileSocialController::friendsKey>(this));
    context_.dispatcher->addKeyListener("login.gamecenter", base::on<&MobileSocialController::gameCenterKey>(this));
    context_.dispatcher->addKeyListener("login.googleplus", base::on<&MobileSocialController::googlePlayKey>(this));
    context_.dispatcher->addKeyListener("social_friends_changed", base::on<&MobileSocialController::friendsChanged>(this));
    // This event goes straight to the manager, so the listener is bound to networks_ and not to
    // this controller.
    context_.dispatcher->addKeyListener("game_refresh_complete", base::on<&SOMAManager::gameRestarted>(networks_));
    networks_->start(noWait, std::move(ready));
}

std::string MobileSocialController::getViralsKey() const { return context_.mobileContext->config["viralKey"].text(); }

void MobileSocialController::sendRequest(SOMARequestType type, std::string_view giftID, const SOMAUsers& to, Ended ended,
                                         std::string_view name) {
    // The controller may be missing or switched off, so both are checked. Only gifts count, by the
    // number of receivers: one gift to three friends passes 3. It is counted before sending,
    // whatever the answer will be.
    AchievementsController* const achievements = context_.nativeShell->achievementsController;
    if (type == SOMARequestType::GIFT && achievements && achievements->enabled())
        achievements->generosityFactor(static_cast<int>(to.size()));
    requests_->sendRequest(type, giftID, to, std::move(ended), name);
}

std::uint32_t MobileSocialController::getMessageCenterCount() const {
    // Without a game context there is no room to ask for strangers' gifts, and only the network's
    // requests count. With 3 requests and 2 gifts from strangers the result is 5.
    const std::size_t strangers = context_.gameContext ? context_.gameContext->room<StrangerGiftManager>().currentRequests().size() : 0;
    return static_cast<std::uint32_t>(requests_->requests.size() + strangers);
}

// What they have sent waits for the player.
void MobileSocialController::friendsChanged() {
    // The count is taken when this runs, not when it is defined, so after a fetch it includes what
    // the fetch brought.
    const auto tell = [this] { context_.dispatcher->dispatchKeyEvent("soma_request_count_update", getMessageCenterCount()); };
    // Cleared first, so that requests of the previous account are neither counted nor shown under
    // the new one. Signed out, the listeners hear the new count at once; signed in, they hear it
    // when the fetch has ended.
    requests_->requests.clear();
    isFacebookLoggedIn() ? requests_->fetch(base::guarded(this, tell)) : tell();
}

// ---- Signing in and out

// In, or out again.
void MobileSocialController::friendsKey() {
    if (!isFacebookLoggedIn()) return showPopupFacebookConnect({});
    // The server's time is stored when the logout is asked for, before the player has confirmed
    // anything.
    const auto now = static_cast<double>(context_.serverClock->curServerTime());
    context_.gameContext->playerDataPersistence->setPlayerScalar("fb_logging_out_ts", now, true);
    // With a feedback popup at hand the question comes first, and the logout is left to the popup.
    // Without one the logout starts right here.
    if (popups.feedback) return popups.feedback("logoutConfirm", {});
    logoutOfFBNetwork({});
}

// The button's popup comes along, and closes when it is done.
void MobileSocialController::gameCenterKey(const std::string&, const base::Value& value) {
    if (isGCLoggedIn() && popups.feedback) return popups.feedback("gcLoggedIn", {});
    // The event may carry no popup, or something else, and then there is nothing to close. The
    // callback holds a shared pointer, so the popup object lives until the session has answered.
    const auto popup = value["finisher"].object<screens::ClipEventHandler>();
    networks_->openPlatformSession(*networks_->gameCenter, [popup] {
        if (popup) popup->close();
    });
}

void MobileSocialController::googlePlayKey() {
    if (!isGPGSLoggedIn()) networks_->openPlatformSession(*networks_->googlePlay, {});
}

// Who has had the reward for it isn't promised one again.
void MobileSocialController::showPopupFacebookConnect(Done finished) {
    // The number of rewards claimed is compared with the most allowed. With a limit of 1, a player
    // with 0 claims gets the popup that shows the reward, and one with 1 claim gets the plain
    // confirmation. If the popup for the case isn't set, the code falls through to the next
    // choice, and at last to a login without any question.
    const double claimed = context_.gameContext->playerDataPersistence->getPlayerScalar("ps_facebook_connect_bonus_claim");
    const bool hadReward = claimed >= context_.metaData->getConstantsNumber("c_facebook_connect_bonus_max_claim");
    if (hadReward && popups.feedback) return popups.feedback("loginConfirm", std::move(finished));
    if (popups.connect) return popups.connect(std::move(finished));
    // A failed login shows an error, but still ends with finished, so whoever waits for it can go
    // on.
    const auto failed = [this, finished] {
        screens::PopupSystemFeedback::show(*context_.gameContext, screens::PopupSystemFeedback::MSG_GIFT_ERROR);
        finished();
    };
    // A false return is taken to mean that no login has begun and neither callback will come, so
    // finished is called here.
    if (!facebookConnect(finished, base::guarded(this, failed))) finished();
}

// The service has its own names for them, and others for tests.
void MobileSocialController::submitAchievement(const std::string& uid) {
    const bool isLive = context_.parameters["cmsEnvironment"].text() == "prod";
    // The row's name depends on the environment: "chef" becomes "chef_prod" where cmsEnvironment
    // is "prod", and "chef_qa" everywhere else.
    const auto* const row = context_.metaData->find<content::AchievementVO>(uid + (isLive ? "_prod" : "_qa"));
    const NetworkSession& service = gameService();
    if (!row) return context_.log->warning("Achievement lookup failed for:" + uid, this);
    // A row without a key for the service, or a player who isn't signed in, is an ordinary case
    // and passes without a log entry, unlike a missing row.
    if (row->googlePlayKey.empty() || !service.isLoggedIn()) return;
    networks_->sdk->call(unlockAchievement, service.network, {service.network.value, row->googlePlayKey}, {});
}

// Somebody who has just signed in may be too early.
void MobileSocialController::showAchievements(Ended shown, int triesLeft) {
    const SOMASocialNetwork network = gameService().network;
    const auto answered = [this, shown = std::move(shown), triesLeft](const SOMAResult& result) {
        // The login is asked for again here, because the session may have ended while the call was
        // under way.
        const bool works = result.status.succeeded() && gameService().isLoggedIn();
        if (!works) context_.log->info("The achievements don't show: " + result.status.toNativeString(), this);
        // Only INVALID_STATE is worth another try. With triesLeft at 2 there are at most three
        // calls: 2, 1, 0. The next try gets an empty callback because shown is called just below,
        // so the caller hears once, about the first try.
        if (result.status == SOMAStatus::INVALID_STATE && triesLeft > 0) showAchievements({}, triesLeft - 1);
        shown(works ? SOMAStatus::SUCCESS : SOMAStatus::GENERIC_ERROR);
    };
    networks_->sdk->call(viewAchievements, network, {network.value}, base::guarded(this, answered));
}

// ---- People

std::shared_ptr<SOMAUser> MobileSocialController::findUser(std::string_view id) const {
    // Friends come first, then the player, then the people in known_, and the first match wins. An
    // empty id finds nobody, even if somebody in the list has no Facebook ID.
    SOMAUsers all = getFacebookFriendsAsSOMAUsers();
    if (const auto user = getCurrentUser()) all.push_back(user);
    all.insert(all.end(), known_.begin(), known_.end());
    const auto found = std::ranges::find(all, id, [](const auto& user) { return user->getID(facebook); });
    return found == all.end() || id.empty() ? nullptr : *found;
}

void MobileSocialController::getFacebookFriendsFilteredBy(SOMAFriendFilter filter, base::Callback<void(const SOMAUsers&)> found) {
    // The status is dropped here, so the caller gets the people alone and can't tell a failed call
    // from one that found few.
    networks_->facebook->findFriends(filter, [found = std::move(found)](SOMAStatus, const SOMAUsers& users) { found(users); });
}

// Answers at once with an empty picture for an unknown person, or with the photo already kept on
// the user. Otherwise it asks the network, decodes the bytes and then answers. A failed call gives
// an empty picture too, so shown has to cope with one.
void MobileSocialController::getFacebookPhoto(std::string_view id, Photo shown) {
    const std::shared_ptr<SOMAUser> user = findUser(id);
    if (!user) return shown({});
    if (const stage::Picture& photo = user->getPhotoThumbnailBitmapData(facebook)) return shown(photo);
    const auto answered = [this, user, shown = std::move(shown)](const SOMAResult& result) {
        if (!result.status.succeeded()) return shown({});
        // A shared holder, because one function fills the picture and another reads it after this
        // callback has returned.
        const auto photo = std::make_shared<stage::Picture>();
        context_.assetLoader->beside([photo, bytes = result.payload.text()] { *photo = readPhoto(bytes); },
                                     [photo, user, shown](const std::string&) {
                                         // Kept on the user, so the next request for the same
                                         // person is answered without a call.
                                         user->setPhotoThumbnailBitmapData(facebook, *photo);
                                         shown(*photo);
                                     });
    };
    networks_->sdk->call(getUserPhotoThumbnail, facebook,
                         {facebook.value, SOMAUserPhotoThumbnailSize(SOMAUserPhotoThumbnailSize::SQUARE).value, user}, answered);
}

void MobileSocialController::getUsersByIDs(const std::vector<std::string>& ids, base::Callback<void(const SOMAUsers&)> found) {
    const auto answered = [this, found = std::move(found)](const SOMAResult& result) {
        SOMAUsers users;
        // The payload lists people under the network's name, and entries that hold no user are
        // skipped.
        for (const base::Value& item : result.payload[facebook.toNativeString()].items())
            if (const auto user = item.object<SOMAUser>()) users.push_back(user);
        // Only people whom findUser doesn't know yet are added, so asking again for the same IDs
        // doesn't make known_ grow. The caller still gets everybody who was found.
        for (const auto& user : users)
            if (!findUser(user->getID(facebook))) known_.push_back(user);
        found(users);
    };
    networks_->sdk->call(social::getUsersByIDs, facebook, {facebook.value, base::Value::List(ids.begin(), ids.end())},
                         base::guarded(this, answered));
}

void MobileSocialController::publishActivity(const base::Value& activity, Ended ended) {
    using Key = SOMAActivityKey;
    // Pairs the game's own field names with the SDK's. Empty texts are left out below: an activity
    // with only a title becomes a story with its type and LINK_TITLE.
    constexpr std::pair<const char*, Key> words[] = {
        {"name", Key::NAME}, {"title", Key::LINK_TITLE}, {"body", Key::BODY}, {"linkUrl", Key::LINK_URL}, {"imageUrl", Key::IMAGE_URL}};
    base::Value story = base::Value::record({{"type", "SOMAActivity"}});
    for (const auto& [ours, theirs] : words)
        if (const std::string text = activity[ours].text(); !text.empty()) story.set(theirs.toNativeString(), text);
    networks_->sdk->call(social::publishActivity, facebook, {facebook.value, story},
                         [ended = std::move(ended)](const SOMAResult& result) { ended(result.status); });
}

}  // namespace social

/*
 * Runs sign-in and sign-out as chains of callbacks: whose Facebook account it is, then the
 * community session for that account, then the full Facebook session with its friends, then Google
 * Play. newAccount_ carries the account's id along the chain, while signedIn_, asksCommunity_ and
 * loggingOut_ decide whether a chain may start or go on. Callers who come in the middle wait in
 * logins_ or forCommunity_ and are answered together. When the saved player differs from the one
 * the app runs with, the app is refreshed, but not while a tutorial or story shows.
 */
#include "social/soma_manager.h"

#include <utility>

#include "analytics/bi_track.h"
#include "analytics/in_game_bi_tracking.h"
#include "analytics/zest_bi_events.h"
#include "commands/authentication_manager.h"
#include "commands/player_loader.h"
#include "commands/server_clock.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "guide/stories.h"
#include "guide/tutorial_controller.h"
#include "map/map_event_handler.h"
#include "screens/mobile_landing_page.h"

namespace social {
namespace {

// The first limits how long start holds back its callback, the second how long a logout waits for
// the game server.
constexpr std::int64_t mostWaitAtStart = 8000, mostWaitForServer = 20000;
constexpr const char* friendsChanged = "social_friends_changed";

}  // namespace

// Members are built in the order of their declaration: sdk must stay declared ahead of the
// sessions, which take a reference to it. context_ comes later still, so the initialisers use the
// parameter.
SOMAManager::SOMAManager(frame::SystemContext& context)
    : sdk(std::make_shared<SOMAController>(context)),
      facebook(std::make_shared<NetworkSession>(*sdk, SOMASocialNetwork::FACEBOOK, openFacebookSession, closeFacebookSession)),
      community(std::make_shared<NetworkSession>(*sdk, SOMASocialNetwork::COMMUNITY)),
      googlePlay(std::make_shared<NetworkSession>(*sdk, SOMASocialNetwork::GOOGLEPLUS)),
      gameCenter(std::make_shared<NetworkSession>(*sdk, SOMASocialNetwork::GAMECENTER, openGameCenterSession, closeGameCenterSession)),
      context_(context) {}

// The time is set anew at each call, so a caller who keeps the reference for long works with an
// old clock. A community login replaces the contents behind it.
SOMAUserAccountInfo& SOMAManager::account() {
    userAccountInfo_.now = context_.serverClock->curServerTime();
    return userAccountInfo_;
}

// ---- At the start

void SOMAManager::start(bool noWait, Done ready) {
    // With noWait the callback runs here, and the waiting object below gets an empty one, so ready
    // isn't called a second time.
    if (noWait) ready();
    const frame::Awaited<> known(*context_.platform->timers, mostWaitAtStart, noWait ? Done() : std::move(ready));
    // A failed community login or a logout clears signedIn_, and the next start then goes through
    // the whole chain again.
    if (signedIn_) return known();
    const base::Value& config = context_.mobileContext->config["soma"];
    const SOMAStatus status = sdk->initializeLibrary(base::Value::record(
        {{"somaServerURL", config["ServerURL"].text()}, {"useSOMAServer", 1}, {"klvGameID", config["KLVGameID"].text()}}));
    // The game starts without the networks then. signedIn_ is still false, so the next start tries
    // the library again.
    if (!status.succeeded()) {
        context_.log->error("SOMA failed to initialize! status code = " + status.toNativeString(), this);
        return known();
    }
    // Set before anything is asked: a second start finds the chain under way, and communityLogin
    // queues its caller instead of opening another.
    signedIn_ = asksCommunity_ = true;
    // The game server only needs to know who plays, so the start is released before the sessions
    // of signIn open. With noWait the game has already gone on, and the account is saved only once
    // openFacebook succeeds.
    findAccount(noWait, [this, known] {
        known();
        signIn({});
    });
}

// Who has signed in to Facebook before is still known there, also after the game was installed anew. Nobody else is asked anything. Where
// the game has an account already, all networks must agree before it goes on with another one.
void SOMAManager::findAccount(bool isKnown, Done found) {
    if (loggingOut_ || !facebook->isAuthorized()) return found();
    facebook->open(facebookSettings(Form::who), base::guarded(this, [this, isKnown, found = std::move(found)](const SOMAResult& result) {
                       // If the id is empty, communitySettings falls back on the saved player, and
                       // the chain goes on with that one.
                       newAccount_ = result.payload["user_id"].text();
                       if (!isKnown) keepAccount(result.payload);
                       found();
                   }));
}

// One network after the other: the community's is asked for the account that Facebook has named.
void SOMAManager::signIn(Ended facebookEnded) {
    // facebookLogin comes here without having set it. Until the community answers, callers of
    // communityLogin have to queue.
    asksCommunity_ = true;
    openCommunity(base::guarded(this, [this, facebookEnded = std::move(facebookEnded)](SOMAStatus status) {
        // Those waiting for the community hear at once, whatever becomes of the Facebook step.
        communityAnswered(status);
        if (!status.succeeded()) {
            context_.log->warning(status.toNativeString() + " while logging into SN_COMMUNITY.", this);
            newAccount_.clear();
            signedIn_ = false;  // the next login to the game server tries again
            // Here only a conflict closes the Facebook session. After other failures it stays open
            // unless the caller's callback closes it, as the one in facebookLogin does.
            if (status.isMappingConflict()) leave(*facebook);
            return facebookEnded(status);
        }
        // Google Play follows whether Facebook succeeded or not. newAccount_ is cleared before
        // that, so its settings name the saved player, which openFacebook has updated if all went
        // well.
        openFacebook(base::guarded(this, [this, facebookEnded](SOMAStatus result) {
            newAccount_.clear();
            facebookEnded(result);
            openPlatformSession(*googlePlay, {});
        }));
    }));
}

// Opens the session, takes over the account info and loads the friends; ended hears only after the
// last of these, or at the first failure to open.
void SOMAManager::openCommunity(Ended ended) {
    const auto open = [this, ended = std::move(ended)] {
        community->open(communitySettings(), base::guarded(this, [this, ended](const SOMAResult& result) {
                            if (!result.status.succeeded()) return ended(result.status);
                            userAccountInfo_ = SOMAUserAccountInfo(result.payload["uaiJsonString"].text());
                            context_.log->info("The community calls the player " + sdk->getPlayerHandle(), this);
                            community->loadFriends([ended](const SOMAResult& friends) {
                                // A player without friends is signed in all the same. Any other
                                // failure becomes GENERIC_ERROR, though the session has opened.
                                const bool known = friends.status.succeeded() || friends.status.isNoDataAvailable();
                                ended(known ? SOMAStatus::SUCCESS : SOMAStatus::GENERIC_ERROR);
                            });
                        }));
    };
    // The player's id is handed over on opening, so an open session has to be closed before
    // another id can be given.
    community->isLoggedIn() ? community->close(base::guarded(this, open)) : open();  // as somebody else, perhaps
}

void SOMAManager::openFacebook(Ended ended) {
    // This is also the ordinary end of signIn for a player who has not authorised Facebook.
    if (loggingOut_ || !facebook->isAuthorized()) return ended(SOMAStatus::NOT_AUTHORIZED);
    facebook->open(facebookSettings(Form::full), base::guarded(this, [this, ended = std::move(ended)](const SOMAResult& result) {
                       if (!result.status.succeeded()) return ended(result.status);
                       if (loggingOut_ || !facebook->isLoggedIn()) return ended(SOMAStatus::NOT_AUTHORIZED);  // the player has left again
                       // On a login the player asked for, the account is saved here for the first
                       // time, after both community and Facebook have accepted it.
                       keepAccount(result.payload);
                       // The answer about the friends is not looked at: without them the login
                       // still stands. ended runs before the restart, so the caller hears before
                       // the app is refreshed.
                       facebook->loadFriends(base::guarded(this, [this, ended] {
                           context_.dispatcher->dispatchKeyEvent(friendsChanged);
                           analytics::ZestBIEvents(context_).logConnectToFB();
                           ended(SOMAStatus::SUCCESS);
                           restartForOtherPlayer();
                       }));
                   }));
}

// Nobody waits for the close: the caller goes on at once.
void SOMAManager::leave(NetworkSession& session) {
    if (session.isLoggedIn()) session.close({});
}

// It may have been away at the start, and with it all friends and achievements: the whole road once more.
void SOMAManager::communityLogin(Ended ended) {
    if (community->isLoggedIn()) return ended(SOMAStatus::SUCCESS);
    // Queued before the check, so the caller is answered by whichever chain is running. That
    // answer comes after the community step and doesn't wait for Facebook.
    forCommunity_.push_back(std::move(ended));
    if (asksCommunity_) return;
    signedIn_ = asksCommunity_ = true;
    // The id found goes into newAccount_ only; the saved account stays until openFacebook has
    // succeeded.
    findAccount(true, [this] { signIn({}); });
}

void SOMAManager::communityAnswered(SOMAStatus status) {
    asksCommunity_ = false;
    // The list is emptied before anybody is called. A waiter that calls communityLogin again lands
    // in the new list and is answered by the next chain.
    for (const Ended& waiting : std::exchange(forCommunity_, {})) base::guard("end of a login", [&] { waiting(status); });
}

// Any session other than googlePlay gets the Game Center settings. The session is captured by
// reference and must live until the answer, as the manager's own do.
void SOMAManager::openPlatformSession(NetworkSession& session, Ended ended) {
    base::Value settings = communitySettings();
    if (&session == googlePlay.get())
        settings.set("SN_GOOGLEPLUS", base::Value::record({{"clientId", context_.mobileContext->config["soma"]["GoogleClientID"].text()}}));
    else
        settings.set("SN_GAMECENTER", base::Value::record());
    session.open(settings, base::guarded(this, [this, &session, ended = std::move(ended)](const SOMAResult& result) {
                     if (&session == googlePlay.get() && result.status.succeeded() && !context_.isPreviousGPGSLoggedIn)
                         context_.savePreviousGPGSLoggedIn(true);
                     ended(result.status);
                 }));
}

base::Value SOMAManager::communitySettings() const {
    // During a login the new id goes ahead of the saved one: with "A" saved and "B" in newAccount_
    // the networks are told "B", and "A" again if the login fails.
    const std::string player = newAccount_.empty() ? context_.mobileContext->authenticationManager->getGameAccountId() : newAccount_;
    return base::Value::record({{"SN_COMMUNITY", base::Value::record({{"gameAccountID", player}, {"userLang", context_.language}})}});
}

base::Value SOMAManager::facebookSettings(Form form) const {
    // Form::who leaves the community's part out, so no player is named before it is known whose
    // account this is.
    base::Value settings = form == Form::full ? communitySettings() : base::Value::record({{"bypassSOMAServer", 1}});
    return settings.set("SN_FACEBOOK", base::Value::record({{"appID", context_.mobileContext->config["soma"]["FacebookAppID"].text()},
                                                            {"permissions", "public_profile,email,user_friends"},
                                                            {"allow_sso", 0}}));
}

// ---- The player's own wish

// The first answer only tells whose account it is. Then all networks hear of it, and Facebook names the friends. The game goes on with
// the account only when all of them agree: else both players keep what they have. Who asks meanwhile waits for the same answer.
bool SOMAManager::facebookLogin(Done connected, Done cancelled) {
    // False means that neither callback will be called.
    if (!context_.isPlayerAgeQualified()) return false;
    if (facebook->isLoggedIn() && playsAsAccount()) {
        // Everything is open already. Otherwise an earlier community step failed, and only that
        // chain is run again.
        if (signedIn_) return false;
        communityLogin([connected = std::move(connected), cancelled = std::move(cancelled)](SOMAStatus status) {
            status.succeeded() ? connected() : cancelled();
        });
        return true;
    }
    logins_.push_back([connected = std::move(connected), cancelled = std::move(cancelled)](SOMAStatus status) {
        status.succeeded() ? connected() : cancelled();
    });
    // Only the first caller starts the chain; the second finds a size of 2 and just waits.
    if (logins_.size() > 1) return true;
    // A logout leaves this set, and openFacebook would refuse at the end of the chain.
    loggingOut_ = false;
    leave(*googlePlay);
    const auto ended = [this](SOMAStatus status) {
        if (!status.succeeded()) {
            context_.log->warning(status.toNativeString() + " while logging into SN_FACEBOOK.", this);
            leave(*facebook);
            openPlatformSession(*googlePlay, {});  // as before
        }
        // Emptied first, so that a callback may call facebookLogin again and start a new chain.
        for (const Ended& waiting : std::exchange(logins_, {})) base::guard("end of a login", [&] { waiting(status); });
    };
    facebook->open(facebookSettings(Form::who), base::guarded(this, [this, ended](const SOMAResult& result) {
                       if (!result.status.succeeded()) return ended(result.status);
                       newAccount_ = result.payload["user_id"].text();
                       // Has to come before signIn, which clears it when the community refuses.
                       signedIn_ = true;
                       signIn(base::guarded(this, ended));
                   }));
    return true;
}

// The game server lets go first: else it would go on with the account.
bool SOMAManager::facebookLogout(Ended ended) {
    if (!context_.gameContext || !(facebook->isLoggedIn() || playsAsAccount())) return false;
    spinner_.show(context_);
    // The spinner goes before the caller hears, and the restart comes last.
    const auto tell = [this, ended = std::move(ended)](SOMAStatus status) {
        spinner_.hide();
        ended(status);
        if (status.succeeded()) restartForOtherPlayer();
    };
    // Facebook is closed only after the server's yes. If it refuses, or says nothing within the
    // limit, the player stays signed in.
    const auto letGo = [this, tell](SOMAStatus status) { status.succeeded() ? closeFacebook(tell) : tell(status); };
    const frame::Awaited<SOMAStatus> answer(*context_.platform->timers, mostWaitForServer, base::guarded(this, letGo),
                                            SOMAStatus::NETWORK_ERROR);
    const auto call = commands::PlayerCommandManager::make<commands::PLAYER_FACEBOOK_DESYNC>();
    call->onSuccess(base::guarded(this, [answer] { answer(SOMAStatus::SUCCESS); }));
    call->onFailure(base::guarded(this, [answer] {
        answer(SOMAStatus::GENERIC_ERROR);
        return false;
    }));
    context_.gameContext->playerLoader->commands.sendPlayerCommand(call);
    return true;
}

void SOMAManager::closeFacebook(Ended ended) {
    leave(*googlePlay);
    // Stops a sign-in still under way from opening Facebook again. After a successful close it
    // stays set until gameRestarted or the next facebookLogin.
    loggingOut_ = true;
    commands::AuthenticationManager& players = *context_.mobileContext->authenticationManager;
    const base::Value account = players.leaveAccount();  // now: the program may end before Facebook has answered
    facebook->close(base::guarded(this, [this, ended = std::move(ended), account, &players](const SOMAResult& result) {
        // The session decides, not the status: a close that reports an error but has ended the
        // session is a logout, and a success with the session still open becomes GENERIC_ERROR.
        if (facebook->isLoggedIn()) {
            loggingOut_ = false;
            players.returnTo(account);
            openPlatformSession(*googlePlay, {});  // as before
            return ended(result.status.succeeded() ? SOMAStatus::GENERIC_ERROR : result.status);
        }
        signedIn_ = false;  // all networks hear who plays now
        context_.dispatcher->dispatchKeyEvent(friendsChanged);
        ended(SOMAStatus::SUCCESS);
    }));
}

// ---- Who plays

void SOMAManager::keepAccount(const base::Value& payload) {
    const std::string id = payload["user_id"].text();
    // An answer without an id leaves the saved account as it is.
    if (!id.empty()) context_.mobileContext->authenticationManager->saveUserFacebookId(id, payload["proof"].text());
}

// The device's own player has the device's id as game account; any other id is an account.
bool SOMAManager::playsAsAccount() const { return context_.mobileContext->authenticationManager->getGameAccountId() != context_.deviceId; }

// Never out of a level, a lesson, a story or a popup. The landing page waits for it.
void SOMAManager::restartForOtherPlayer() {
    game::CorvaneContext* const game = context_.gameContext;
    // Without a game there is no map to wait for, so the same checks run again after the startup.
    if (!game) return context_.dispatcher->once("startup_finished", base::on<&SOMAManager::restartForOtherPlayer>(this));
    if (screens::MobileLandingPage::getInstance(*game).isOpen()) return restart();
    game->mapEvents->addMapShownCallback(base::on<&SOMAManager::restart>(this));
}

void SOMAManager::restart() {
    const std::string player = context_.mobileContext->authenticationManager->getGameAccountId();
    // Makes needless calls harmless: after a sign-in with the same account as before, nothing is
    // refreshed.
    if (player == context_.playerId) return;
    if (const game::CorvaneContext& game = *context_.gameContext; game.tutorials->isShowing() || game.stories->isShowing()) {
        constexpr std::int64_t untilNextLook = 1000;
        // Goes back through restartForOtherPlayer, since the player may have left the map by the
        // next look.
        afterLesson_ = context_.platform->timers->after(untilNextLook, base::on<&SOMAManager::restartForOtherPlayer>(this));
        return;
    }
    // Only a change to an account is reported, not the way back to the device's player. The flush
    // comes ahead of the refresh.
    if (player != context_.deviceId) {
        analytics::InGameBITracking(context_).trackNetworkMappingInfo(player);
        context_.tracker->flush();
    }
    context_.refreshApp();
}

void SOMAManager::gameRestarted() {
    // The logout is complete with the restart; from here on Facebook may be asked again.
    loggingOut_ = false;
    if (context_.isSomaGameRelogin) context_.dispatcher->dispatchKeyEvent("login.facebook");
}

}  // namespace social

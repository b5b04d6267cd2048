#include "commands/authentication_manager.h"

#include <utility>

#include "base/encoding.h"
#include "commands/cryptography_util.h"
#include "commands/journal.h"
#include "commands/server_api_call.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "frame/system_context.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"

namespace commands {
namespace {

// In the two stores.
constexpr const char *playerIdKey = "zestoria.playerId", *secretKey = "zestoria.secret", *accountKey = "zestoria.facebookId",
                     *accountSecretKey = "zestoria.fbSecret", *accountProofKey = "zestoria.fbProof", *gpgsKey = "zestoria.gpgsLoggedIn",
                     *secretStore = "zestoria.userIdSecretPair.secrets";
constexpr const char* askedSiteKey = "zestoria.askedSite";  // for a new proof, for this account: no page loads again and again

std::string newPlayerId(const platform::Platform& platform) {
    std::string id = base::hexEncode(platform.secureRandomBytes(16));
    for (const std::size_t dash : {8, 13, 18, 23}) id.insert(dash, "-");
    return id;
}

std::string newSecret(const platform::Platform& platform) { return base::hexEncode(base::sha1(platform.secureRandomBytes(16))); }

}  // namespace

AuthenticationManager::AuthenticationManager(frame::SystemContext& context)
    : context_(context),
      store_(context.platform->stores->open("zestoria.userIdSecretPair")),
      secrets_(context.platform->stores->open(secretStore, true)),
      server_(context) {}

std::string AuthenticationManager::rememberedPlayer(platform::Stores& stores) {
    const platform::Store& secrets = stores.open(secretStore, true);
    return secrets.get(secretKey).text().empty() ? "" : secrets.get(playerIdKey).text();
}

void AuthenticationManager::getUserIdSecretPair(std::int64_t serverTime) {
    reset();
    serverTime_ = serverTime;
    // Who has played until now may never come back to this device: what he has earned leaves it first.
    if (const std::string before = context_.playerId; !before.empty() && before != device_.id && before != getGameAccountId())
        return sendJournal(before, context_.authKey, [this] { findPlayer(); });
    findPlayer();
}

void AuthenticationManager::findPlayer() {
    findDevicePlayer();
    const bool isNewUser = device_.id.empty() || device_.secret.empty();
    context_.mobileContext->isNewUser = isNewUser;
    context_.playerAge = isNewUser || !store_.has(PLAYER_AGE_KEY) ? -1 : store_.get(PLAYER_AGE_KEY).toInt();
    context_.isPreviousGPGSLoggedIn = store_.get(gpgsKey).toInt() == 1;
    context_.log->info(std::string("isPreviousGPGSLoggedIn - ") + (context_.isPreviousGPGSLoggedIn ? "true" : "false"));
    if (isNewUser) return generateUser();
    context_.playerId = context_.deviceId = device_.id;
    initSocial();
}

// Who loses a file keeps the player: its name lies in both, and the server inside the program knows the rest.
void AuthenticationManager::findDevicePlayer() {
    for (const char* key : {secretKey, accountSecretKey})  // once they lay beside the names
        if (store_.has(key) && secrets_.set(key, store_.get(key))) store_.erase(key);

    device_ = {(secrets_.has(playerIdKey) ? secrets_ : store_).get(playerIdKey).text(), secrets_.get(secretKey).text()};
    context_.mobileContext->recallPlayer(device_.id, device_.secret);
    if (!device_.id.empty() && !device_.secret.empty()) keepDevicePlayer();
}

void AuthenticationManager::keepDevicePlayer() {
    if (secrets_.get(playerIdKey) != device_.id || secrets_.get(secretKey) != device_.secret)
        secrets_.setAll(base::Value::record({{playerIdKey, device_.id}, {secretKey, device_.secret}}));
    if (store_.get(playerIdKey) != device_.id) store_.set(playerIdKey, device_.id);
}

void AuthenticationManager::reset() {
    ++run_;
    server_.cancel();
}

void AuthenticationManager::generateUser() {
    change.call();
    device_ = {newPlayerId(*context_.platform), newSecret(*context_.platform)};
    context_.playerId = context_.deviceId = device_.id;
    const auto next = [this] {
        keepDevicePlayer();
        initSocial();
    };
    registerPlayer(device_, next, next);  // a server that has no room for guests may have some for his account
}

void AuthenticationManager::initSocial() {
    change.call();
    const auto ready = [this, run = run_] {
        if (run == run_) findAccountSecret();
    };
    if (!context_.nativeShell) return ready();
    context_.nativeShell->social->initSocialNetworkManager(!store_.get(accountKey).text().empty(), ready);
}

void AuthenticationManager::findAccountSecret() {
    change.call();
    playing_ = device_;
    if (getGameAccountId() == device_.id) return getAuthToken();
    // Who has played as this account before, on this device, has its secret. Else the network's word must do.
    playing_.id = getGameAccountId();
    if (const std::string known = secrets_.get(accountSecretKey).text(); !known.empty()) {
        playing_.secret = known;
        context_.mobileContext->recallPlayer(playing_.id, playing_.secret);
    }
    const auto found = [this](const std::string& secret) {
        const bool isNew = secret.empty();  // nobody has played as this account yet
        playing_.secret = isNew ? newSecret(*context_.platform) : secret;
        if (getGameAccountId() == playing_.id) secrets_.set(accountSecretKey, playing_.secret);
        isNew ? registerPlayer(playing_, [this] { getAuthToken(); }) : getAuthToken();
    };
    const auto refused = [this, proof = secrets_.get(accountProofKey).text()](const base::Value& reply) {
        const bool isNews = getGameAccountId() != playing_.id || secrets_.get(accountProofKey).text() != proof;
        if (isNews) return findAccountSecret();  // a network has answered meanwhile
        const bool hasProof = context_.mobileContext->config["site"]["authKey"].truthy();
        if (isNamedBySite() && (hasProof || reply["hasSite"].truthy())) return askSite();
        refusedProof_ = proof;
        refusedAccount_ = playing_.id;
        playing_ = device_;  // who goes on alone
        saveUserFacebookId("");
        getAuthToken();
    };
    ask(GET_PLAYER_SECRET, playing_, proofOf(playing_), found, refused);
}

bool AuthenticationManager::isNamedBySite() const { return playing_.id == context_.mobileContext->config["site"]["authId"].text(); }

// Its proof has run out, never was one, or is missing for the moment. Its page has a new one when it loads again; after that only the
// player's wish makes it do so. Nobody else may play meanwhile: it would look as if all progress were gone. Where no page can load again,
// only the server is asked anew.
void AuthenticationManager::askSite() {
    platform::HostPage& page = *context_.platform->page;
    const bool isFirst = secrets_.get(askedSiteKey) != playing_.id;
    if (isFirst) secrets_.set(askedSiteKey, playing_.id);
    if (isFirst && page.tell("startover", {"unasked"})) return;
    context_.mobileContext->nativeDialogManager->showNativeDialog("not_signed_in", [this, &page] {
        if (!page.tell("startover")) findAccountSecret();
    });
}

void AuthenticationManager::getAuthToken() {
    change.call();
    const auto got = [this](const std::string& token) {
        authToken_ = token;
        playing_.id == context_.playerId ? finish() : joinAccounts();
    };
    playing_.id == device_.id ? getDeviceToken(got) : ask(GET_AUTH_TOKEN, playing_, {}, got);
}

// A server that doesn't know the device's player is a new one, has lost its memory, or has never heard more of him than his name.
void AuthenticationManager::getDeviceToken(const Answer& got) {
    ask(GET_AUTH_TOKEN, device_, {}, got, [this, got] { registerPlayer(device_, got); });
}

void AuthenticationManager::joinAccounts() {
    change.call();
    // What the device's player has earned must be there before a fresh account takes it over.
    if (Journal(context_, device_.id).empty()) return join();
    getDeviceToken([this](const std::string& key) { sendJournal(device_.id, key, [this] { join(); }); });
}

// Where somebody has gone further on this device than the account, the server wants to know whether that was the same player.
void AuthenticationManager::join(const base::Value& isOwn) {
    base::Value args = base::Value::record({{"playerId", device_.id}, {"somaAuthToken", authToken_}, {"bySite", isNamedBySite()}});
    if (!isOwn.isNone()) args.set("isOwn", isOwn);
    const std::string proof = CryptographyUtil::generateRequestToken(device_.id, device_.secret, serverTime_);
    server_.call(args, MOBILE_FACEBOOK_INIT, authToken_, proof, [this](const base::Value& reply) {
        if (reply["data"][0]["result"]["isAhead"].truthy())
            return context_.mobileContext->nativeDialogManager->showNativeDialog("other_game", [this] { join(false); },
                                                                                 {[this] { join(true); }});
        context_.playerId = playing_.id;
        finish();
    });
}

void AuthenticationManager::finish() {
    change.call();
    if (secrets_.has(askedSiteKey)) secrets_.erase(askedSiteKey);
    sendJournal(context_.playerId, authToken_, [this] {
        context_.authKey = authToken_;
        context_.parameters.set("authId", context_.playerId)
            .set("playerId", context_.playerId)
            .set("authKey", authToken_)
            .set("deviceId", device_.id);
        complete.call();
    });
}

void AuthenticationManager::ask(std::string_view action, const Player& player, base::Value args, Answer answered, Reply refused) {
    args.set("playerId", player.id);
    server_.call(
        args, action, "", CryptographyUtil::generateRequestToken(player.id, player.secret, serverTime_),
        [answered](const base::Value& reply) { answered(reply["data"][0]["result"].text()); }, refused);
}

base::Value AuthenticationManager::proofOf(const Player& player) const {
    const std::string proof = player.id == device_.id ? "" : secrets_.get(accountProofKey).text();
    return proof.empty() ? base::Value::record() : base::Value::record({{"proof", proof}});
}

void AuthenticationManager::registerPlayer(const Player& player, Answer registered, Reply refused) {
    const shell::AppStore& store = shell::AppStoreConsts::googlePlay;  // on every platform
    ask(REGISTER_PLAYER, player,
        proofOf(player)
            .set("secret", player.secret)
            .set("locale", context_.language)
            .set("network", store.network)
            .set("view_network", store.viewNetwork)
            .set("viewNetwork", store.viewNetwork),
        std::move(registered), std::move(refused));
}

void AuthenticationManager::sendJournal(const std::string& player, const std::string& authKey, base::Callback<void()> next) {
    const auto journal = std::make_shared<Journal>(context_, player);
    journal->empty() ? next() : server_.sendJournal(journal, authKey, std::move(next));
}

std::string AuthenticationManager::getGameAccountId() const {
    const std::string account = store_.get(accountKey).text();
    return account.empty() ? device_.id : account;
}

void AuthenticationManager::saveUserFacebookId(std::string_view id, std::string_view proof) {
    if (!id.empty() && id == refusedAccount_ && (proof.empty() || proof == refusedProof_)) return;
    if (store_.get(accountKey).text() != id) secrets_.set(accountSecretKey, "");
    store_.set(accountKey, id);
    secrets_.set(accountProofKey, proof);
}

base::Value AuthenticationManager::leaveAccount() {
    const base::Value account = base::Value::record({{accountKey, store_.get(accountKey)},
                                                     {accountSecretKey, secrets_.get(accountSecretKey)},
                                                     {accountProofKey, secrets_.get(accountProofKey)}});
    saveUserFacebookId("");
    return account;
}

void AuthenticationManager::returnTo(const base::Value& account) {
    saveUserFacebookId(account[accountKey].text(), account[accountProofKey].text());
    secrets_.set(accountSecretKey, account[accountSecretKey]);
}

void AuthenticationManager::setPlayerAge(int age) { store_.set(PLAYER_AGE_KEY, age); }

void AuthenticationManager::setIsPreviousLoggedInGPGS(bool loggedIn) {
    context_.isPreviousGPGSLoggedIn = loggedIn;
    store_.set(gpgsKey, loggedIn ? 1 : 0);
}

}  // namespace commands

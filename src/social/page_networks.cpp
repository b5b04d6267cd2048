/*
 * Serves the web version, where the surrounding site decides who plays. At the start the site's
 * account and a proof for it are handed to the authentication manager, before ready lets the game
 * go on. Later getUsersByIDs asks the page for people and remembers their picture addresses in
 * portraits_, which getFacebookPhoto tries first.
 */
#include "social/page_networks.h"

#include "assets/asset_loader.h"
#include "base/encoding.h"
#include "base/text.h"
#include "commands/authentication_manager.h"
#include "frame/awaited.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "social/friends.h"
#include "social/klv_services.h"
#include "social/soma/soma_user.h"

namespace social {

// A site that names nobody has signed the last player out. The server inside the page lets everybody in, as does one that plays the world:
// these sign for the player themselves. Where nobody does, he plays as a guest.
void PageNetworks::initSocialNetworkManager(bool knowsAccount, Done ready) {
    const base::Value& site = context_.mobileContext->config["site"];
    const std::string account = site["authId"].text(), key = site["authKey"].text();
    // Without site data there is nothing to save. A site that names nobody matters only if an
    // account is known from before: the empty account is then saved in its place.
    if (site.isNone() || (account.empty() && !knowsAccount)) return ready();
    const auto play = [this, account, ready = std::move(ready)](const std::string& proof) {
        context_.mobileContext->authenticationManager->saveUserFacebookId(account, proof);
        ready();
    };
    // A key from the site serves as the proof. Only an account without a key goes to the server,
    // and if that call fails the proof is empty. Each path ends in ready, so a failed login
    // doesn't hold up the game.
    if (account.empty() || !key.empty()) return play(key);
    server_.call(
        base::Value::record({{"account", account}}), "page.login", "", "",
        [play](const base::Value& reply) { play(reply["data"][0]["result"]["proof"].text()); }, [play] { play(""); });
}

bool PageNetworks::facebookConnected() const { return context_.webVersion; }
std::string PageNetworks::getViralsKey() const { return context_.loaderInfo["viralKey"].text(); }

void PageNetworks::getFacebookPhoto(std::string_view id, Photo shown) {
    // A remembered portrait comes before the friend's own address. If the one chosen is empty, the
    // address is built from the ID: "42" gives a path ending in "/42/picture" with a size of 160
    // by 160.
    const auto known = portraits_.find(id);
    std::string address = known != portraits_.end() ? known->second : context_.gameContext->room<Friends>().getFriendData(id)["url"].text();
    if (address.empty())  // where the network shows everybody
        address = context_.loaderInfo["facebookGraphUrl"].text() + "/" + base::uriEncode(id) + "/picture?height=160&width=160";
    if (!base::startsWith(address, "http")) return shown({});  // the page names no file of the game
    context_.assetLoader->load({.type = assets::TYPE_EXT_DOB, .key = "photo." + std::string(id), .url = address, .downgradeError = true},
                               [shown = std::move(shown)](const assets::LoadItem& item) { shown(squareOf(item.picture)); });
}

void PageNetworks::getUsersByIDs(const std::vector<std::string>& ids, base::Callback<void(const SOMAUsers&)> found) {
    if (!context_.platform->page->available()) return found({});
    constexpr std::int64_t mostWait = 10000;
    const auto answered = [this, found = std::move(found)](const base::Value& people) {
        constexpr SOMASocialNetwork facebook = SOMASocialNetwork::FACEBOOK;
        SOMAUsers users;
        for (const auto& [id, person] : people.entries()) {
            // Remembered even when empty. getFacebookPhoto then skips the friends and builds the
            // address from the ID.
            portraits_[id] = person["pic_square"].text();
            users.push_back(std::make_shared<SOMAUser>());
            users.back()->setUserField(facebook, SOMAUserField::USER_ID, id);
            for (const SOMAUserField field : {SOMAUserField::FIRST_NAME, SOMAUserField::LAST_NAME, SOMAUserField::USER_NAME})
                users.back()->setUserField(facebook, field, person[field.toNativeString()].text());
        }
        found(users);
    };
    // The empty value stands in when no answer comes within mostWait. It has no entries, so found
    // gets an empty list and the caller isn't left waiting.
    const frame::Awaited<base::Value> answer(*context_.platform->timers, mostWait, answered, base::Value());
    context_.gameContext->room<KLVServices>().getUsers(ids, [answer](const base::Value& people) { answer(people); });
}

}  // namespace social

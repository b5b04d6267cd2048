/*
 * Gathers two lists, friends who play and friends who don't, from the page around the game or,
 * without a page, from the logged-in network. Both sources end in take(), which fills one table
 * and marks it loaded; when both are loaded it has the high scores fetched and sends
 * "friends_loaded". The way through the page has steps: askPage() asks for the player's own data,
 * takeOwnData() then asks for the lists, and takeFromPage() brings each into the common shape.
 * Showing the map starts the loading again as long as a table is missing.
 */
#include "social/friends.h"

#include <algorithm>
#include <utility>

#include "assets/simple_assets.h"
#include "content/meta_data.h"
#include "content/zest_const.h"
#include "game/corvane_context.h"
#include "map/high_scores.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"

namespace social {
namespace {

using base::Value;

constexpr std::size_t mostOfAKind = 149;
constexpr int mostRetries = 3;
constexpr std::int64_t patience = 10000;  // in milliseconds; a page that is silent for longer has no data

Value findBy(const char* field, std::string_view text, const Value::List& people) {
    const auto person = std::ranges::find_if(people, [&](const Value& one) { return one[field].text() == text; });
    return person == people.end() ? Value() : *person;
}

}  // namespace

void Friends::connect() {
    frame::KeyDispatcher& bus = *context_.dispatcher;
    for (const char* const key : {"social_friends_changed", "meta.data.ready"})
        bus.addKeyListener(key, base::on<&Friends::friendsReset>(this));
    for (const char* const key : {"friends.data", "non.app.friends.data"}) bus.addKeyListener(key, base::on<&Friends::takeFromPage>(this));
    bus.addKeyListener("map_shown", base::on<&Friends::initUserDataLoad>(this));
    // Called without the second argument, so pictures that the game asks for this way are
    // announced as those of friends who play.
    context_.viewMaster->game.loadFriendProfilePic = [this](const Value& person) { loadFriendProfilePic(person); };
}

void Friends::friendsReset() {
    // People and the loaded mark are dropped but the count of retries stays, so resets don't bring
    // new attempts with a page that has no data.
    playing_ = {.retries = playing_.retries};
    others_ = {.retries = others_.retries};
    context_.highScores->resetFriendHighScores();
    initUserDataLoad();
}

void Friends::initUserDataLoad() {
    // This runs each time the map is shown, so it must cost nothing once both tables are there.
    if (playing_.loaded && others_.loaded) return;
    if (context_.platform->page->available()) return askPage();
    const ISocialNetworks& networks = *context_.nativeShell->social;
    if (networks.isFacebookLoggedIn()) setFriends(networks.getFacebookFriendsData(), networks.getFacebookNonAppFriendsData());
}

void Friends::setFriends(Value::List playing, Value::List others) {
    // On a fresh start this first call just fills its table; the second one finds both loaded, so
    // "friends_loaded" goes out once.
    take(others_, std::move(others));
    take(playing_, std::move(playing));
}

void Friends::take(Table& table, Value::List people) {
    // Cut before the picture keys are made, so no work goes into people who are dropped.
    if (people.size() > mostOfAKind) people.resize(mostOfAKind);
    for (Value& person : people)
        if (!person.has("imgKey")) person.set("imgKey", content::ZestConst::FB_PROFILE_IMG_KEY_PREFIX + person["id"].text());
    table.people = std::move(people);
    table.loaded = true;
    // The scores belong to friends who play, so a new list of the others leaves them alone. This
    // has to come before loadHighScores() below, or it would throw away what that brings.
    if (&table == &playing_) context_.highScores->resetFriendHighScores();
    // The lists come in either order; whichever is last gets past this line.
    if (!playing_.loaded || !others_.loaded) return;
    context_.log->info("friendDataLoadingComplete", this);
    context_.highScores->loadHighScores();
    context_.dispatcher->dispatchKeyEvent("friends_loaded");
}

// ---- From the page around the game: the player first, then both lists. It may have nothing to say yet.

void Friends::askPage() {
    // Listens before it asks, so that an answer which comes at once isn't missed.
    context_.dispatcher->once("user.data", base::on<&Friends::takeOwnData>(this));
    context_.room<KLVServices>().getUsers({context_.systemContext.playerId});
    silence_ = context_.platform->timers->after(patience, [this] { takeOwnData({}, false); });  // a late answer still counts
}

void Friends::takeOwnData(const std::string&, const Value& people) {
    // Empty answers with the count at 0, 1 and 2 ask again. The fourth goes on without the
    // player's data, so the friends still load and getFriendData() falls back to "Player".
    if (people.isNone() && ownRetries_ < mostRetries) {
        context_.log->warning(".watchUserDataLoaded: data is null -> retries = " + std::to_string(ownRetries_++), this);
        return askPage();
    }
    own_ = people[context_.systemContext.playerId];
    if (!playing_.loaded) context_.room<KLVServices>().getAppFriends();
    if (!others_.loaded) context_.room<KLVServices>().getNonAppFriends();
    // An empty list still marks the table as loaded, which lets take() finish if the friends who
    // play have arrived. If they haven't, their table stays open and the next map asks again.
    silence_ = context_.platform->timers->after(patience, [this] {
        if (!others_.loaded) take(others_, {});  // those who play show without them, and are asked for with each map
    });
}

void Friends::takeFromPage(const std::string& key, const Value& people) {
    // One handler serves both events, and the key tells which table is meant.
    const bool play = key == "friends.data";
    Table& table = play ? playing_ : others_;
    if (people.isNone()) {
        context_.log->warning((play ? ".watchFriendsLoaded" : ".watchNonAppFriendsLoaded") + std::string(": data is null -> retries = ") +
                                  std::to_string(table.retries),
                              this);
        // Three further requests for each list; after that its table is left unloaded.
        if (table.retries++ < mostRetries)
            play ? context_.room<KLVServices>().getAppFriends() : context_.room<KLVServices>().getNonAppFriends();
        return;
    }
    Value::List friends;
    // The page keys its people by id and has its own field names. The picture key is left out here
    // because take() adds it.
    for (const auto& [id, person] : people.entries())
        friends.push_back(Value::record({{"id", id}, {"name", person["first_name"].text()}, {"url", person["pic_square"].text()}}));
    take(table, std::move(friends));
}

// ---- One of them

Value Friends::getFriendData(std::string_view id) const {
    if (id == context_.systemContext.playerId)
        return Value::record({{"id", id},
                              {"name", own_["first_name"].truthy() ? own_["first_name"] : "Player"},
                              {"url", own_["pic_square"].text()},
                              {"imgKey", content::ZestConst::FB_PROFILE_IMG_KEY_PREFIX + std::string(id)}});
    // Friends who play are searched first, so their record wins if an id is in both lists.
    for (const Value::List* const people : {&playing_.people, &others_.people})
        if (const Value person = findBy("id", id, *people); !person.isNone()) return person;
    return Value::record({{"id", id}});
}

Value Friends::getFriendByImgKey(std::string_view key, bool isAppFriend) const {
    return findBy("imgKey", key, isAppFriend ? playing_.people : others_.people);
}

std::string Friends::ownId() const {
    const auto user = context_.nativeShell->social->getCurrentUser();
    // The id in the network goes before the one that the page knows.
    if (user) return user->getID(SOMASocialNetwork::FACEBOOK);
    return context_.webVersion ? context_.systemContext.playerId : "";
}

void Friends::loadFriendProfilePic(const Value& person, bool isAppFriend) {
    const std::string key = person["imgKey"].text();
    // A picture that is there already causes no event, so whoever waits for one must look into
    // assetHash first.
    if (!context_.metaData->getConstantsBoolean("c_load_facebook_images") || context_.assetHash->has(key)) return;
    const auto loaded = [this, key, isAppFriend](const stage::Picture& photo) {
        // Nothing is stored for a photo that failed, so a later call tries again.
        if (!photo) return;
        // Stored before the event goes out, so listeners find the picture under the key they are
        // told.
        context_.assetHash->putBitmapData(key, photo);
        context_.dispatcher->dispatchKeyEvent(isAppFriend ? "high_score_img_loaded" : "non_app_friend_img_loaded", key);
    };
    context_.nativeShell->social->getFacebookPhoto(person["id"].text(), base::guarded(this, loaded));
}

}  // namespace social

// A site that names its player: whose game is played, and what becomes of a proof that doesn't count.
#include "localserver/network.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "platform/dialogs.h"
#include "tests/game/game_test.h"

namespace game {
namespace {

using base::Value;

struct SiteTest : GameTest {
    SiteTest() { withoutAccounts.playsWorld = false; }
    ~SiteTest() override { program.reset(); }

    struct Page : platform::HostPage {
        bool available() const override { return true; }
        Value call(std::string_view function, const Value::List& arguments) override {
            if (function == "startover" && !arguments.empty() && !keeps) throw std::runtime_error("It would do so for ever.");
            startedOver += function == "startover";
            return {};
        }
        explicit Page(bool keeps) : keeps(keeps) {}
        const bool keeps;
        int startedOver = 0;
    };

    // Somebody opens the page, in the browser that was used last or in another one.
    void open(const char* account, const std::string& key = {}) {
        program.reset();
        platform = platform::Platform::headlessAgain(std::move(platform), ++visits);
        platform->device = *platform::DeviceProfile::named("web");
        platform->page = std::make_unique<Page>(keeps);
        platform->http->bind(address, [this](const platform::HttpRequest& request) { return host->answer(request, now()); });
        options.parameters = Value::record({{"authId", account}, {"authKey", key}, {"cmsEnvironment", "stage"}, {"cmsUseAPI", "true"}});
        launch();
    }
    void play(const char* account, const std::string& key = {}) {
        open(account, key);
        ASSERT_TRUE(wait("startup_finished")) << account;
        platform->step(3000);
    }
    void useAnotherBrowser() {
        program.reset();
        platform = platform::Platform::headless();
    }
    std::int64_t now() const { return platform->time->sinceEpoch(); }
    std::string sign(const char* account, std::int64_t when) { return localserver::signAccount(server.records, account, when); }
    int startedOver() const { return dynamic_cast<Page&>(*platform->page).startedOver; }
    double coins() const { return values().getPlayerScalar("ps_softCash"); }
    void earn(double coins) const { values().setPlayerScalar("ps_softCash", coins, true); }

    const std::string address = "http://site.test/game/";
    const platform::Files files{platform::packageFolder(), "."};
    localserver::Server server{{}, localserver::packagedContent(files), "the site's key"};
    localserver::Server withWorld{{}, localserver::packagedContent(files)}, withoutAccounts{{}, localserver::packagedContent(files)};
    localserver::Server* host = &server;
    std::uint64_t visits = 1;  // each makes ids of its own
    bool keeps = true;         // the browser keeps what the game does
};

TEST_F(SiteTest, EachAccountHasAGameOfItsOwnInTheSameBrowser) {
    play("");
    const std::string guest = program->context.playerId;
    earn(1000);
    play("mila-42");
    EXPECT_EQ(program->context.playerId, "mila-42");
    EXPECT_EQ(coins(), 1000) << "what she has played before she signed in is hers";
    earn(2000);
    play("43");
    EXPECT_EQ(program->context.playerId, "43");
    EXPECT_LT(coins(), 1000) << "and nobody else's";
    play("mila-42");
    EXPECT_EQ(coins(), 2000);
    EXPECT_EQ(program->context.parameters["cmsEnvironment"].text(), "stage") << "the server knows nothing better";
    for (const char* const name : {"anna@example.com", "0d1e2f3a-4b9c-4d2e-9f31-a2b3c4d6e8f0"}) {
        play(name);
        EXPECT_LT(coins(), 1000) << name;
        earn(3000);
        play("");
        EXPECT_EQ(program->context.playerId, guest);
        EXPECT_EQ(coins(), 1000);
        play(name);
        EXPECT_EQ(coins(), 3000) << name;
        EXPECT_EQ(startedOver(), 0);
    }
}

// Nobody gets a guest's game under her own name because the site has no proof for a moment.
TEST_F(SiteTest, WhoPlaysUnderAName) {
    constexpr std::int64_t twoDays = 2 * localserver::day;
    enum Proof { none, fresh, old };
    const struct {
        const char* what;
        localserver::Server* host;
        const char* before;  // who has played in this browser
        Proof proof;
        const char* player;
    } cases[] = {
        {"a proof", &server, "", fresh, "42"},
        {"a proof, where somebody else has played", &server, "43", fresh, "42"},
        {"an old proof", &server, "", old, "nobody"},
        {"an old proof, where she has played", &server, "42", old, "42"},
        {"no proof", &server, "", none, "nobody"},
        {"no proof, where she has played", &server, "42", none, "42"},
        {"no proof, where somebody else has played", &server, "43", none, "nobody"},
        {"a server that lets everybody in", &withWorld, "", none, "42"},
        {"a server without accounts", &withoutAccounts, "", none, "a guest"},
        {"no server", nullptr, "", none, "42"},
        {"no server, where somebody else has played", nullptr, "43", none, "42"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        useAnotherBrowser();
        host = each.host;
        options.server = host ? address : "";
        if (*each.before) play(each.before, host ? sign(each.before, now()) : "");
        open("42", each.proof == none ? "" : sign("42", each.proof == old ? now() - twoDays : now()));
        const bool plays = wait("startup_finished");
        const frame::SystemContext& context = program->context;
        EXPECT_EQ(!plays ? "nobody" : context.playerId == context.deviceId ? "a guest" : context.playerId, each.player);
        EXPECT_EQ(startedOver(), plays ? 0 : 1) << "the site is asked for a proof";
    }
}

// A server without a site's key has no accounts.
TEST_F(SiteTest, ANameWithoutAKeyLocksNobodyOut) {
    host = &withoutAccounts;
    options.server = address;
    for (const char* const name : {"42", "42", "anna@example.com", ""}) {
        play(name);
        EXPECT_EQ(program->context.playerId, program->context.deviceId);
        earn(coins() + 1000);
        EXPECT_EQ(startedOver(), 0);
    }
    EXPECT_GE(coins(), 4000) << "it is the same guest";
}

TEST_F(SiteTest, AKeyThatDoesNotCountAsksTheSiteOnceAndThenThePlayer) {
    options.server = address;
    constexpr std::int64_t twoDays = 2 * localserver::day;
    const std::string old = sign("42", now() - twoDays);
    play("42", sign("42", now()));
    earn(2000);
    platform->step(10000);
    play("42", old);
    EXPECT_EQ(coins(), 2000) << "this browser knows her";

    useAnotherBrowser();
    open("42", old);
    platform->step(10000);
    EXPECT_EQ(startedOver(), 1);
    EXPECT_EQ(platform->dialogs->current(), nullptr);
    open("42", old);
    platform->step(10000);
    EXPECT_EQ(startedOver(), 0) << "no page loads again and again";
    ASSERT_TRUE(platform->dialogs->current());
    EXPECT_EQ(platform->dialogs->current()->title, "You Aren't Signed In");
    EXPECT_EQ(count("map.init"), 0) << "nobody else plays";
    platform->dialogs->press("Retry");
    platform->step(100);
    EXPECT_EQ(startedOver(), 1);

    play("42", sign("42", now()));
    EXPECT_EQ(program->context.playerId, "42");
    EXPECT_EQ(coins(), 2000);
    play("43", sign("43", now()));
    EXPECT_LT(coins(), 1000);
    open("42", sign("43", now()));
    platform->step(10000);
    EXPECT_EQ(startedOver(), 1) << "the next time it is asked anew";
}

TEST_F(SiteTest, ABrowserForgetsWhoHasSignedOutWhenTheGameOpensWithoutHim) {
    options.server = address;
    play("42", sign("42", now()));
    play("42", "wrong");
    EXPECT_EQ(program->context.playerId, "42") << "it knows her";
    play("");
    open("42", "wrong");
    platform->step(10000);
    EXPECT_EQ(startedOver(), 1);
    EXPECT_EQ(count("map.init"), 0) << "the next one at this computer can't play on as her";
}

TEST_F(SiteTest, WhoHasGoneFurtherInAnotherBrowserIsAskedWhetherThatWasHim) {
    options.server = address;
    play("42", sign("42", now()));
    useAnotherBrowser();
    play("");
    values().setPlayerScalar("highest_level", 4, true);
    platform->step(3000);
    open("42", sign("42", now()));
    platform->step(10000);
    ASSERT_TRUE(platform->dialogs->current());
    EXPECT_EQ(platform->dialogs->current()->title, "Was That You?");
    platform->dialogs->press("Yes");
    ASSERT_TRUE(wait("startup_finished"));
    EXPECT_EQ(program->context.playerId, "42");
    EXPECT_EQ(values().getPlayerScalar("highest_level"), 4);
}

TEST_F(SiteTest, WhereNothingIsKeptAWrongKeyTellsThePlayerAtOnce) {
    options.server = address;
    keeps = false;
    open("42", "wrong");
    platform->step(10000);
    EXPECT_EQ(startedOver(), 0) << "the page would load again and again";
    ASSERT_TRUE(platform->dialogs->current());
    platform->dialogs->press("Retry");
    platform->step(100);
    EXPECT_EQ(startedOver(), 1);
}

}  // namespace
}  // namespace game

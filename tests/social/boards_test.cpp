#include "base/encoding.h"
#include "clips/find_child.h"
#include "commands/player_loader.h"
#include "commands/server_errors.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/social_rows.h"
#include "debug/level_jump.h"
#include "kitchen/kitchen_controller.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "map/locations.h"
#include "social/friends.h"
#include "social/leaderboard_model.h"
#include "social/popup_incentivized_invites_redeem.h"
#include "social/popup_incentivized_invites_share.h"
#include "social/popup_incentivized_invites_success.h"
#include "social/popup_leaderboard_looser.h"
#include "social/popup_leaderboard_winner.h"
#include "social/popup_social_gifting.h"
#include "social/portrait.h"
#include "social/redeem_manager.h"
#include "tests/social/networks_test.h"
#include "tests/store/store_test.h"

namespace social {
namespace {

struct BoardsTest : NetworksTest {
    static constexpr std::int64_t day = 86400000;

    void reachLevel(int level) const {
        sleep(day / 8);  // it took him a morning
        debug::openLevelsBefore(world(), "land001_lvl0008");
        world().mapLocations->setHighestLevel(level);
        platform->step(1000);
    }
    void sleep(std::int64_t time) const { dynamic_cast<base::SteppedTime&>(*platform->time).sleep(time); }
    double wands() const { return values().getPlayerScalar("pu_magic_wand"); }
    // More than any friend
    void winBoard() const {
        LeaderboardModel& boards = world().room<LeaderboardModel>();
        const content::LeaderboardVO& board = *boards.activeLeaderboard();
        boards.count(board.type, board.param, {board.subParam}, 9000);
        boards.levelEnded(true);
        platform->step(3000);
    }
    void waitForBoard(const char* uid) const {
        const auto isOn = [&] {
            const content::LeaderboardVO* const board = world().room<LeaderboardModel>().activeLeaderboard();
            return board && board->uid == uid;
        };
        for (int days = 0; days < 60 && !isOn(); ++days) {
            sleep(day);
            platform->step(1000);
        }
        ASSERT_TRUE(isOn()) << uid;
    }
    std::string ownScore() const {
        const LeaderboardModel& boards = world().room<LeaderboardModel>();
        std::string score;
        world().playerLoader->leaderboardCommands.getLeaderboardScore(
            boards.activeLeaderboard()->uid, [&](const base::Value& entry) { score = entry["result"].text(); },
            [](const base::Value&) { return false; });
        platform->step(3000);
        return score;
    }
    void claimPrize() const {
        PopupLeaderboardWinner& winner = PopupLeaderboardWinner::getInstance(world());
        for (int seconds = 0; seconds < 60 && !winner.isOpen(); ++seconds) {
            if (world().viewMaster->numHarness() > 1) world().viewMaster->closePopup();
            platform->step(1000);
        }
        ASSERT_TRUE(winner.isOpen());
        platform->step(1000);
        winner.selectItem("btn_claim");
        platform->step(3000);
        EXPECT_TRUE(PopupLeaderboardLooser::getInstance(world()).isOpen()) << "how all have done";
        EXPECT_TRUE(store::StoreTest::holds(*platform->stage, "9,000"));
    }
    stage::Clip& part(const char* popup, const char* name) const {
        return *clips::FindChild::byName<stage::Clip>(name, clips::FindChild::byName<stage::Container>(popup, world().topLayer.get()));
    }
};

TEST_F(BoardsTest, WhatALostLevelHasBroughtIsGoneWhereOnlyWonOnesCount) {
    startOn("android");
    logIn();
    reachLevel(8);
    LeaderboardModel& boards = world().room<LeaderboardModel>();
    for (const auto& [uid, hearts, kept] : {std::tuple{"lb_guests", "normal_land", 5}, {"lb_patience", "2_heart", 0}}) {
        waitForBoard(uid);
        boards.count("serve", "customer", {hearts}, 2);
        boards.feastLost();
        EXPECT_EQ(boards.score(), kept > 0 ? 2 : 0) << uid;
        boards.count("serve", "customer", {hearts}, 3);
        boards.levelEnded(false);
        boards.levelEnded(true);
        EXPECT_EQ(ownScore(), std::to_string(kept)) << uid;
    }
    boards.count("serve", "customer", {"2_heart"}, 4);
    waitForBoard("lb_boosts");
    boards.levelEnded(true);
    EXPECT_EQ(ownScore(), "0") << "those points were for the one before";
}

TEST_F(BoardsTest, PointsStayWhileThePlayerTakesNoPartAndAreHisAlone) {
    startOn("android");
    logIn();
    reachLevel(8);
    LeaderboardModel& boards = world().room<LeaderboardModel>();
    waitForBoard("lb_guests");
    boards.count("serve", "customer", {"normal_land"}, 5);
    const std::string other = "10003777455673077";
    for (const std::string& id : {other, account}) {
        logOut();
        boards.levelEnded(true);
        platform->happenings.at("other accounts")({id});
        logIn();
        ASSERT_EQ(player(), id);
        reachLevel(8);
        boards.levelEnded(true);
        EXPECT_EQ(ownScore(), id == account ? "5" : "0");
    }
}

TEST_F(BoardsTest, ABoostThatIsUsedCountsForTheCupThatAsksForIt) {
    startOn("android");
    logIn();
    reachLevel(8);
    waitForBoard("lb_boosts");
    values().setPlayerScalar("pu_patience", 1);
    world().kitchenController->activeBoosts = {world().metaData->find<content::PowerUpsVO>("pu_patience")};
    debug::jumpToLevel(world(), "land001_lvl0008");
    ASSERT_TRUE(waitForKitchen());
    platform->step(1000);
    EXPECT_EQ(world().room<LeaderboardModel>().score(), 1);
}

TEST_F(BoardsTest, ThePrizeOfABoardArrivesOnceHoweverOftenTheGameIsKilledBeforeItsPopup) {
    startOn("android");
    logIn();
    reachLevel(8);
    winBoard();
    const double before = wands();
    sleep(7 * day);
    // The server has heard the question, but the game hears no answer any more.
    localserver::Server server(*platform->files->path(platform::Folder::storage, "server.db"),
                               localserver::packagedContent(*platform->files));
    bool asked = false;
    platform->http->bind(program->context.parameters["serverUrl"].text(), [&](const platform::HttpRequest& request) {
        auto answer = server.answer(request, platform->time->sinceEpoch());
        asked = asked || base::contains(request.field("batch"), "leaderboard.winners");
        answer.silent = asked;
        return answer;
    });
    world().room<LeaderboardModel>().showLeaderboardWinnerLooserPopup();
    platform->step(5000);
    ASSERT_TRUE(asked);
    EXPECT_EQ(wands(), before);
    program.reset();
    surroundings.reset();
    platform = platform::Platform::headlessAgain(std::move(platform));
    surroundings.emplace(*platform);
    launch();
    for (int frame = 0; frame < 3000 && (!program->context.gameContext || !world().playerDataPersistence || wands() == before); ++frame)
        platform->step(17);
    EXPECT_EQ(wands(), before + 2);
    EXPECT_FALSE(PopupLeaderboardWinner::getInstance(world()).isOpen());
    startAgain();
    claimPrize();
    EXPECT_EQ(wands(), before + 2);
    startAgain();
    platform->step(10000);
    EXPECT_TRUE(values().getPlayerString("leaderboard_result").empty()) << "it comes no more";

    // The next one ends while he plays, and he scores on its successor before he hears of it.
    winBoard();
    sleep(7 * day);
    platform->step(3000);
    winBoard();
    startAgain();
    claimPrize();
    EXPECT_EQ(wands(), before + 4);
    platform->step(20000);
    const std::string log = platform->files->read(platform::Folder::storage, "QZ.log").value_or("");
    EXPECT_THAT(log, testing::HasSubstr(R"("type":"leaderboard_reward","currency":"ps_hardCash","amount":"20")")) << "for the analytics";
}

TEST_F(BoardsTest, ACodeThatBringsNothingStaysAndSaysWhy) {
    startOn("android");
    const auto makeCode = [&] {
        std::string code;
        world().room<RedeemManager>().generateCode("rdm_incentive_invite",
                                                   [&](const base::Value& answer) { code = answer["result"]["_id"].text(); }, {});
        platform->step(3000);
        return base::lowerCase(code);
    };
    logIn();
    const std::string own = makeCode();
    logOut();
    const std::string friends = makeCode();
    logIn();
    ASSERT_NE(own, friends);
    PopupIncentivizedInvitesRedeem::show(world());
    platform->step(2000);
    constexpr const char* popup = "popup_incentivized_invites_redeem_mobile";
    const auto typed = [&](std::size_t field) -> stage::TextField& {
        const std::string number = field == 0 ? "" : std::to_string(field + 1);
        return *clips::FindChild::byName<stage::TextField>("txt_incentivized_invites_code" + number,
                                                           clips::FindChild::byName<stage::Container>(popup, world().topLayer.get()));
    };
    const double gems = values().getPlayerScalar("ps_hardCash");
    const struct {
        std::string code;
        const char* says;
    } cases[] = {{own, "s_redeem_code_claim_own"},
                 {"nobodyhasit", "s_redeem_code_does_not_exist"},
                 {friends, ""},
                 {friends, "s_redeem_code_claim_already"}};
    for (const auto& [code, says] : cases) {
        SCOPED_TRACE(says);
        for (std::size_t field = 0; field < 3; ++field) typed(field).setText(code.substr(4 * field, 4));
        PopupIncentivizedInvitesRedeem::getInstance(world()).selectItem("s_incentivized_invites_redeem_btn");
        platform->step(3000);
        const auto& problem = *clips::FindChild::byName<stage::TextField>(
            "txt_incentivized_invites_redeem_error", clips::FindChild::byName<stage::Container>(popup, world().topLayer.get()));
        EXPECT_EQ(problem.text(), *says ? world().systemContext.text(says) : "");
        EXPECT_EQ(typed(0).text() + typed(1).text() + typed(2).text(), *says ? code : "");
    }
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems + 5);
    EXPECT_NE(commands::ServerErrors::getErrorStringFromCode(*world().metaData, 1), "") << "for all other reasons";
}

TEST_F(BoardsTest, TheMessageOfAFriendCanBePastedAsItIs) {
    startOn("desktop");
    PopupIncentivizedInvitesRedeem::show(world());
    platform->step(2000);
    const auto field = [this](const char* name) { return clips::FindChild::byName<stage::TextField>(name, world().topLayer.get()); };
    platform->stage->setFocus(field("txt_incentivized_invites_code")->shared());
    const auto& offer = world().metaData->get<content::RedeemVO>("rdm_incentive_invite");
    platform->stage->textTyped(world().room<RedeemManager>().shareCode(offer, "K7PX2M9QRT4W").text);
    EXPECT_EQ(field("txt_incentivized_invites_code")->text(), "K7PX");
    EXPECT_EQ(field("txt_incentivized_invites_code2")->text(), "2M9Q");
    EXPECT_EQ(field("txt_incentivized_invites_code3")->text(), "RT4W");
}

TEST_F(BoardsTest, RewardsOfCodesCountAtOnceAndShowOneAfterTheOther) {
    startOn("android");
    const double gems = values().getPlayerScalar("ps_hardCash");
    const std::int64_t now = world().lastLoginTimeSec + 60;
    const auto claimed = [&](const char* who, const char* reward) {
        return base::Value::record({{"senderId", player()}, {"receiverId", who}, {"scalar", reward}, {"timestamp", now}});
    };
    screens::ClipEventHandler& inTheWay = PopupIncentivizedInvitesShare::getInstance(world());
    inTheWay.open();
    platform->step(1000);
    world().playerLoader->game.showRedeemResults({claimed("ann", "10*ps_hardCash"), claimed("bob", "1*biscuit_fish")});
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems + 10) << "the game may be killed now";
    PopupIncentivizedInvitesSuccess& popup = PopupIncentivizedInvitesSuccess::getInstance(world());
    platform->step(1000);
    EXPECT_FALSE(popup.isOpen());
    inTheWay.close();
    for (int results = 0; results < 2; ++results) {
        platform->step(2000);
        ASSERT_TRUE(popup.isOpen()) << results;
        EXPECT_EQ(world().assetHash->has("img_biscuit_fish"), results == 1) << "what came can be seen";
        popup.selectItem("btn_close");
    }
    platform->step(2000);
    EXPECT_FALSE(popup.isOpen());
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems + 10);
}

TEST_F(BoardsTest, WhoConnectsForACodeTypesItAsTheAccount) {
    startOn("android");
    PopupIncentivizedInvitesRedeem& codes = PopupIncentivizedInvitesRedeem::getInstance(world());
    codes.open();
    platform->step(1000);
    codes.selectItem("s_incentivized_invites_btn_connect");
    pass(20000, [&] { return player() == account && codes.isOpen(); });
    EXPECT_EQ(player(), account);
    ASSERT_TRUE(codes.isOpen());
    EXPECT_TRUE(debug::findVisible(*platform->stage, "s_incentivized_invites_redeem_btn"));
}

TEST_F(BoardsTest, ACodeAsksForALoginOnlyWhereThereIsOne) {
    for (const auto& [device, button] :
         {std::pair{"android", "s_incentivized_invites_btn_connect"}, {"desktop", "s_incentivized_invites_btn_copy"}}) {
        program.reset();
        startOn(device);
        const std::string offer =
            R"({"content": {"objects": {"Redeem": [{"uid": "rdm_incentive_invite", "sender_constraints": ["1=fbConnected"]}]}}})";
        world().metaData->read({{"test", base::parseJson(offer)}});
        PopupIncentivizedInvitesShare::show(world());
        platform->step(2000);
        EXPECT_TRUE(debug::findVisible(*platform->stage, button)) << device;
    }
}

TEST_F(BoardsTest, FacesThatTheContentDoesNotWantAreLoadedOnlyForTheCup) {
    startOn("web");
    world().metaData->read(
        {{"test", base::parseJson(R"({"content": {"objects": {"Constants": [{"uid": "c_load_facebook_images", "value": "false"}]}}})")}});
    const base::Value somebody = world().room<Friends>().getFriendsDataArray().back();
    const auto frame = stage::Container::make("frame");
    for (const bool isOnCup : {false, true}) {
        showPortrait(world(), somebody["id"].text(), frame.get(), isOnCup);
        platform->step(1000);
        EXPECT_EQ(world().assetHash->has(somebody["imgKey"].text()), isOnCup);
    }
}

TEST_F(BoardsTest, NobodyIsLockedOutWhileTheServerIsAway) {
    startOn("android");
    logIn();
    reachLevel(8);
    platform->http->bind(program->context.parameters["serverUrl"].text(),
                         [](const platform::HttpRequest&) { return platform::Http::LocalAnswer{.silent = true}; });
    world().room<LeaderboardModel>().showLeaderboardPopup();
    PopupIncentivizedInvitesRedeem& codes = PopupIncentivizedInvitesRedeem::getInstance(world());
    for (int times = 0; times < 2; ++times) {
        codes.open();
        platform->step(25000);
        expectFree("after so long");
        ASSERT_TRUE(codes.isOpen());
        auto& popup = *clips::FindChild::byName<stage::Container>("popup_incentivized_invites_redeem_mobile", world().topLayer.get());
        clips::FindChild::byName<stage::TextField>("txt_incentivized_invites_code", &popup)->setText("abcd");
        codes.selectItem("s_incentivized_invites_redeem_btn");
        platform->step(3000);
        EXPECT_EQ(clips::FindChild::byName<stage::TextField>("txt_incentivized_invites_redeem_error", &popup)->text(),
                  world().systemContext.text("s_redeem_code_waits"));
        codes.selectItem("btn_close");
        platform->step(2000);
    }
}

TEST_F(BoardsTest, AnotherCodeCanBeTriedWhenANewSessionHasBegunBeforeTheAnswer) {
    startOn("android");
    logIn();
    PopupIncentivizedInvitesRedeem& codes = PopupIncentivizedInvitesRedeem::getInstance(world());
    const auto claim = [&] {
        codes.open();
        platform->step(1000);
        auto& popup = *clips::FindChild::byName<stage::Container>("popup_incentivized_invites_redeem_mobile", world().topLayer.get());
        clips::FindChild::byName<stage::TextField>("txt_incentivized_invites_code", &popup)->setText("abcd");
        codes.selectItem("s_incentivized_invites_redeem_btn");
        return clips::FindChild::byName<stage::TextField>("txt_incentivized_invites_redeem_error", &popup);
    };
    claim();
    program->context.refreshApp();
    ASSERT_TRUE(wait("game_refresh_complete"));
    platform->step(3000);
    const stage::TextField* const problem = claim();
    platform->step(3000);
    EXPECT_EQ(problem->text(), world().systemContext.text("s_redeem_code_does_not_exist"));
}

TEST_F(BoardsTest, TheCalendarOfPresentsIsPaidOnceAndBeginsAnew) {
    startOn("web");
    world().metaData->read({{"calendar", base::parseJson(R"({"content": {"objects": {
        "Constants": [{"uid": "c_current_social_gifting_collection", "value": "eggs"}, {"uid": "c_bulletin_board_min_level", "value": "12"}],
        "SocialGifting": [
            {"uid": "red", "collectionId": "eggs", "order": "1", "scalar": "egg_red", "start_date": "2029/12/31", "end_date": "2030/01/01"},
            {"uid": "blue", "collectionId": "eggs", "order": "2", "scalar": "egg_blue", "start_date": "2030/01/01", "end_date": "2030/01/02"},
            {"uid": "nest", "collectionId": "eggs", "order": "3", "scalar": "hens", "quantity": "3", "start_date": "2030/01/05",
             "end_date": "2030/01/14 every 14 days"}]}}})")}});
    reachLevel(12);
    const auto open = [&] {
        world().mapEvents->showSocialGifting();
        platform->step(2000);
    };
    const auto progress = [&] { return part("popup_social_gifting", "gifting_progress_indicator").currentLabel(); };
    open();
    EXPECT_EQ(progress(), "not_ready");
    sleep(6 * day);
    for (const char* const present : {"egg_red", "egg_blue"}) values().setPlayerScalar(present, 1);
    screens::ClipEventHandler& calendar = PopupSocialGifting::getInstance(world());
    calendar.close();
    open();
    ASSERT_EQ(progress(), "ready");
    stage::Clip& collect = part("popup_social_gifting", "s_gifting_button_collect_now");
    const auto& last = world().metaData->get<content::SocialGiftingVO>("nest");
    for (int taps = 0; taps < 2; ++taps) calendar.selectRowData(last, collect);
    EXPECT_EQ(progress(), "complete");
    EXPECT_EQ(values().getPlayerScalar("hens"), 3);
    sleep(7 * day);
    platform->step(2000);
    EXPECT_EQ(progress(), "not_ready");
    EXPECT_EQ(values().getPlayerScalar("hens"), 3);

    values().setPlayerScalar("egg_red", 1);
    for (const std::int64_t time : {-day / 2, day / 2}) {  // somebody flies west, and a new day begins there, too
        sleep(time);
        platform->step(2000);
        EXPECT_EQ(values().getPlayerScalar("egg_red"), 1);
    }
}

}  // namespace
}  // namespace social

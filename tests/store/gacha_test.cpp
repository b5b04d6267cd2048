// The prize machine, in the whole game.
#include "content/rows/store_rows.h"
#include "map/locations.h"
#include "screens/popup_refresh_game.h"
#include "screens/view_master.h"
#include "store/popup_gacha_machine_main.h"
#include "store/popup_gacha_machine_retry.h"
#include "tests/store/store_test.h"

namespace store {
namespace {

struct GachaTest : StoreTest {
    GachaTest() {
        start();
        values().setPlayerScalar("ps_hardCash", 50);
        values().setPlayerScalar("ps_softCash", 1000);
        platform->step(2000);
    }
    GachaMachineController& machine() const { return world().room<GachaMachineController>(); }
    PopupGachaMachineMain& popup() const { return PopupGachaMachineMain::getInstance(world()); }
    // What the player has of everything that the machine takes and gives
    std::map<std::string, double> purse() const {
        std::map<std::string, double> sums;
        for (const auto& [key, value] : values().getAllPlayerData().entries())
            if (key.starts_with("ps_") || key.starts_with("pu_")) sums[key] = value.number();
        return sums;
    }
    // He has paid the turn and won one of its prizes, and nothing else has changed.
    static bool played(const content::GachaTurnVO& turn, std::map<std::string, double> before, const std::map<std::string, double>& then) {
        if (turn.isPaid()) before[turn.currencyType] -= turn.value;
        return std::any_of(turn.rewards.begin(), turn.rewards.end(), [&](const std::string& reward) {
            const content::Scalar prize = content::ScalarUtil::splitScalarString(reward.substr(reward.find('|') + 1));
            auto purse = before;
            purse[prize.uid] += prize.amount;
            return purse == then;
        });
    }
    void open() const {
        PopupGachaMachineMain::show(world());
        platform->step(1500);
    }
    void press() const { tapOn("btn_purchase_gacha", 400); }
    void playFreeTurn() const {
        press();
        platform->step(10000);
        press();
        const int number = machine().getCurrentTurnNumber();
        const auto all = purse();
        for (int i = 0; i < 4; ++i) press();
        platform->step(1000);
        EXPECT_EQ(machine().getCurrentTurnNumber(), number) << "taps too many";
        EXPECT_EQ(purse(), all);
    }
};

TEST_F(GachaTest, ATurnIsPaidWhenTheServerHasAnsweredAndNothingClosesItBeforeThePrize) {
    takeOverServer();
    open();
    playFreeTurn();
    const content::GachaTurnVO& turn = *machine().getGachaNextTurn();
    ASSERT_TRUE(turn.isPaid());
    const auto all = purse();
    server->trouble = {.delay = 1000};
    press();
    EXPECT_EQ(purse(), all);
    for (int i = 0; i < 8; ++i) {
        popup().selectItem("btn_close_gacha");
        EXPECT_TRUE(world().viewMaster->onBackButtonHandler());
        press();
        platform->step(500);
        EXPECT_TRUE(popup().isVisible());
    }
    const auto then = purse();
    EXPECT_TRUE(played(turn, all, then)) << "it counts while it still rolls";
    platform->step(8000);
    EXPECT_EQ(purse(), then) << "and only once";
    press();
    EXPECT_EQ(machine().getCurrentTurnNumber(), 2);
    popup().selectItem("btn_close_gacha");
    platform->step(5000);
    EXPECT_FALSE(popup().isOpen());
    const std::string log = platform->files->read(platform::Folder::storage, "QZ.log").value_or("");
    EXPECT_THAT(log, testing::HasSubstr("gacha_closed_turn_02")) << "for the analytics: the turn that he leaves unplayed";
}

TEST_F(GachaTest, AFingerThatMeantWhatWasThereBeforePaysNoTurn) {
    open();
    playFreeTurn();
    popup().selectItem("btn_close_gacha");
    platform->step(2000);
    const auto all = purse();
    PopupGachaMachineMain::show(world());
    platform->step(100);
    for (int i = 0; i < 2; ++i) press();
    EXPECT_EQ(purse(), all);
    platform->step(500);
    press();
    platform->step(1000);
    EXPECT_NE(purse(), all);
}

TEST_F(GachaTest, AFingerThatWasDownBeforeThePriceCouldBeReadPaysNoTurnHoweverLateItGoesUp) {
    open();
    playFreeTurn();
    platform->step(2000);
    popup().selectItem("btn_close_gacha");
    platform->step(2000);
    const auto all = purse();
    PopupGachaMachineMain::show(world());
    platform->step(600);
    const stage::Rect area = clips::FindChild::byName("btn_purchase_gacha", platform->stage.get())->bounds(*platform->stage);
    const stage::Point button{area.x + area.width / 2, area.y + area.height / 2};
    for (const bool pays : {false, true}) {
        platform->stage->pointerPressed(button);
        platform->step(350);
        platform->stage->pointerReleased(button);
        platform->step(1000);
        EXPECT_EQ(purse() != all, pays);
    }
}

TEST_F(GachaTest, AFingerThatMeantSomethingElseUsesUpNoFreeTurnButWhoOpensTheMachineMayPlayAtOnce) {
    for (const bool byItself : {true, false}) {
        byItself ? popup().open() : popup().openForPlayer();
        platform->step(250);
        press();
        EXPECT_EQ(machine().getCurrentTurnNumber(), byItself ? 0 : 1);
        platform->step(byItself ? 1000 : 10000);
        popup().close();
    }
}

TEST_F(GachaTest, ARefusedTurnCostsNothingAndSaysSoOnce) {
    takeOverServer();
    open();
    playFreeTurn();
    const auto all = purse();
    server->trouble = {.status = 924, .action = "player.gachaMachine.rewards.get"};
    press();
    platform->step(3000);
    EXPECT_EQ(purse(), all);
    EXPECT_FALSE(popup().isOpen());
    EXPECT_TRUE(PopupGachaMachineRetry::getInstance(world()).isOpen());
    EXPECT_FALSE(screens::PopupRefreshGame::getInstance(world()).isOpen());
    PopupGachaMachineRetry::getInstance(world()).selectItem("s_refresh_game_button");
    ASSERT_TRUE(wait("map_shown"));
    platform->step(3000);
    open();
    press();
    platform->step(10000);
    EXPECT_EQ(machine().getCurrentTurnNumber(), 2) << "the machine works again";
}

TEST_F(GachaTest, WhenTheServerKeepsSilentThePlayerMayGoAndThePrizeComesToHim) {
    takeOverServer();
    open();
    const auto all = purse();
    server->trouble = {.kind = localserver::Trouble::Kind::refuse, .requests = 1000};
    press();
    platform->step(12000);
    for (int i = 0; i < 2; ++i) {
        popup().selectItem("btn_close_gacha");
        platform->step(2000);
        EXPECT_FALSE(popup().isOpen());
        open();
        press();
        EXPECT_EQ(machine().getCurrentTurnNumber(), 0);
        platform->step(12000);
    }
    popup().selectItem("btn_close_gacha");
    server->trouble.requests = 0;
    platform->step(60000);
    EXPECT_EQ(machine().getCurrentTurnNumber(), 1);
    EXPECT_NE(purse(), all);
}

TEST_F(GachaTest, AtMidnightTheButtonOffersTheNewDaysFirstTurn) {
    open();
    playFreeTurn();
    ASSERT_TRUE(machine().getGachaNextTurn()->isPaid());
    const auto all = purse();
    static_cast<base::SteppedTime&>(*platform->time).sleep(24 * 3600 * 1000);
    press();
    platform->step(2000);
    EXPECT_TRUE(popup().isVisible());
    EXPECT_EQ(machine().getCurrentTurnNumber(), 0);
    EXPECT_FALSE(machine().getGachaNextTurn()->isPaid());
    EXPECT_EQ(purse().at("ps_softCash"), all.at("ps_softCash"));
}

TEST_F(GachaTest, ATurnCanBePlayedThoughTheServerDoesntSayWhenTheDayEnds) {
    takeOverServer();
    platform->http->bind("http://game.invalid/", [this](const platform::HttpRequest& request) {
        auto answer = server->answer(request, platform->time->sinceEpoch());
        answer.answer.body = base::replaceAll(answer.answer.body, "remainingTimeToReset", "unknown");
        return answer;
    });
    machine().askForTurn();
    platform->step(1000);
    open();
    platform->step(70000);
    press();
    platform->step(1000);
    EXPECT_EQ(machine().getCurrentTurnNumber(), 1) << "with the first tap";
}

TEST_F(GachaTest, TheFreeTurnOfTheDayGreetsThePlayerAndNobodyIsAskedToPay) {
    world().mapLocations->setHighestLevel(7);
    platform->step(2000);
    for (int days = 0; days < 2; ++days) {
        startAgain();
        ASSERT_TRUE(popup().isVisible());
        playFreeTurn();
        startAgain();
        EXPECT_FALSE(popup().isOpen()) << "it has been played";
        values().setPlayerScalar("tut_level_won", 1);
        platform->step(5000);
        EXPECT_FALSE(popup().isOpen());
        static_cast<base::SteppedTime&>(*platform->time).sleep(std::int64_t{24} * 3600 * 1000);
    }
}

TEST_F(GachaTest, WhoGetsToItsLevelIsOfferedHisFreeTurnOnce) {
    world().mapLocations->setHighestLevel(5);
    startAgain();
    EXPECT_FALSE(popup().isOpen());
    world().mapLocations->setHighestLevel(6);
    for (const bool comes : {true, false}) {
        values().setPlayerScalar("tut_level_won", 1);
        platform->step(5000);
        EXPECT_EQ(popup().isOpen(), comes);
        popup().close();
        platform->step(1000);
    }
}

TEST_F(GachaTest, KilledWhileItRollsThePrizeIsThereAtTheNextStart) {
    open();
    playFreeTurn();
    for (const int wait : {0, 400, 1500}) {  // before the answer, or after it
        SCOPED_TRACE(wait);
        const int number = machine().getCurrentTurnNumber();
        const content::GachaTurnVO turn = *machine().getGachaNextTurn();
        const auto before = purse();
        popup().selectItem("btn_purchase_gacha");
        platform->step(wait);
        startAgain();
        platform->step(1000);
        const auto then = purse();
        EXPECT_EQ(machine().getCurrentTurnNumber(), number + 1);
        EXPECT_TRUE(played(turn, before, then));
        startAgain();
        EXPECT_EQ(purse(), then);
        open();
    }
}

}  // namespace
}  // namespace store

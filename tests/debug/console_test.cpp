#include "content/meta_data.h"
#include "content/rows/kitchen_rows.h"
#include "debug/debug_command_processor.h"
#include "debug/debug_console.h"
#include "debug/level_jump.h"
#include "debug/zestoria_debug_commands.h"
#include "frame/hashtable.h"
#include "guide/tutorial_controller.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/rules/level_model.h"
#include "map/locations.h"
#include "map/staffing.h"
#include "tests/game/game_test.h"

namespace debug {
namespace {

TEST(LogViewTest, KeepsTheNewestLettersAndLaysOutOnlyWhatShows) {
    LogView log({0, 0, 1000, 300}, {.size = 20});
    const std::string line(99, 'a');
    for (int i = 0; i < 20000; ++i) log.append(line);
    EXPECT_EQ(log.lineCount(), 20000u);
    log.append("newest");
    EXPECT_EQ(log.lineCount(), 8000u);
    log.refresh();
    EXPECT_TRUE(log.field->text().ends_with("newest"));
    EXPECT_LT(log.field->text().size(), 2000u);
    log.append("first\nsecond");
    log.scrollTo(0);
    log.refresh();
    EXPECT_TRUE(log.field->text().starts_with(line)) << "it stays where somebody reads";
}

struct ConsoleTest : game::GameTest {
    void type(std::string_view letters) {
        for (const char letter : letters) {
            platform->stage->keyPressed(letter, static_cast<char32_t>(letter));
            platform->stage->keyReleased(letter, static_cast<char32_t>(letter));
        }
    }
    void key(int code) {
        platform->stage->keyPressed(code, 0);
        platform->stage->keyReleased(code, 0);
    }
    DebugConsole& console() const { return *program->context.dcon; }
    std::string input() const { return clips::FindChild::byName<stage::TextField>("input", program->context.debugLayer.get())->text(); }
};

TEST_F(ConsoleTest, OpensByItsWordAndRemembersWhatWasTyped) {
    start();
    type("WRBTZQMV");
    EXPECT_FALSE(console().isShowing());
    type("x");
    type("wrbtzqmv");
    ASSERT_TRUE(console().isShowing());
    for (const char* const text : {"mem", "clear", ""}) {
        platform->stage->textTyped(text);
        key(stage::keys::enter);
        EXPECT_EQ(input(), "");
    }
    EXPECT_EQ(console().log.text().find("MB"), std::string::npos) << "the log was cleared after it";
    std::string seen;
    for (const int code : {stage::keys::up, stage::keys::up, stage::keys::up, stage::keys::down, stage::keys::down}) {
        key(code);
        seen += input() + " ";
    }
    EXPECT_EQ(seen, "clear mem mem clear  ");
    key(stage::keys::escape);
    EXPECT_FALSE(console().isShowing());
}

// Each word with what it leaves behind, in the order in which they are tried.
TEST_F(ConsoleTest, WordsAreTriedInTheirOrder) {
    start();
    const auto value = [this](const char* key) { return values().getPlayerScalar(key); };
    const auto run = [this](const char* text) { return program->context.debugCommandProcessor->processConsoleCommand(text); };
    EXPECT_EQ(run("rich 70"), Outcome::closes);
    EXPECT_EQ(value("ps_hardCash"), 70);
    EXPECT_EQ(run("scalar ps_hardCash=5"), Outcome::stays);
    EXPECT_EQ(value("ps_hardCash"), 5);
    EXPECT_EQ(run("set ps_hardCash 9"), Outcome::stays);
    EXPECT_EQ(value("ps_hardCash"), 9);
    EXPECT_EQ(run("unlock until 3"), Outcome::stays);
    EXPECT_EQ(world().mapLocations->starsOf("land001_lvl0003"), 3);
    EXPECT_EQ(world().mapLocations->starsOf("land001_lvl0004"), 0);

    frame::Hashtable& state = *world().gameState;
    run("add day 3");
    run("add days");
    EXPECT_EQ(state.getNumber("dateOffset"), 4 * 86400000.0);
    run("reset days");
    EXPECT_EQ(state.getNumber("dateOffset"), 0);
    run("gold 500");
    EXPECT_EQ(state.getInt("hardCurrency"), 500);

    const double before = value("ps_hardCash");
    // Half a word, a wrong one, or one with nothing to work on
    for (const char* const text :
         {"",          "tree",      "treev nobody", "filter",         "paint nobody",   "fps x",   "supplies",
          "endstar",   "endstar 9", "mad",          "device ",        "device x",       "story x", "reel ../config-app",
          "flagAnim",  "place",     "play 99",      "unlock until x", "show scores 99", "gift ",   "event ",
          "equip all", "autostart", "place item",   "pu x",           "popup",          "hum"})
        run(text);
    EXPECT_EQ(value("ps_hardCash"), before);
    EXPECT_EQ(run("ending"), Outcome::closes) << "everything that begins with \"end\" closes the console";
    for (const char* const slip : {"hum", "plya 5", "popup storre", "lesson tut_seq_sumy"})
        EXPECT_FALSE(console().run(slip)) << "a script fails here";
}

TEST_F(ConsoleTest, TeachesALessonAgain) {
    start();
    const auto isTaught = [this] {
        world().scalarUtil->setTutScalar("tut_level_started_land002_lvl0014", 0);
        world().scalarUtil->setTutScalar("tut_level_started_land002_lvl0014", 1);
        platform->step(1000);
        return world().tutorials->isShowing();
    };
    openLevelsBefore(world(), "land001_lvl0003");
    EXPECT_FALSE(isTaught());
    EXPECT_TRUE(console().run("lesson tut_seq_sunny"));
    EXPECT_TRUE(isTaught());
}

TEST_F(ConsoleTest, HelpBeginsWithTheListThatIsAlwaysTheSame) {
    start();
    const std::string help = program->context.debugCommandProcessor->helpText();
    EXPECT_TRUE(help.starts_with("Commands:\nclear - clear log\nclear.saved.games - Deletes all saved games\nfull - full screen\n"));
    std::size_t at = 0;
    for (const char* const line : {"\nvm - ", "\nabort tut - abort tutorial\nadd <key> <amount> - add resource\ndone - ", "\ntestheyzap - ",
                                   "\ncrash - ", "\ncollections - opens the collections\n"}) {
        const std::size_t found = help.find(line, at);
        ASSERT_NE(found, help.npos) << line;
        at = found;
    }
}

TEST_F(ConsoleTest, WordsLeaveTheGameAndItsPlayerWhole) {
    start();
    const auto run = [this](const char* text) { program->context.debugCommandProcessor->processConsoleCommand(text); };
    run("patch strings_de");
    platform->step(1000);
    EXPECT_EQ(platform->dialogs->current(), nullptr) << "nothing waits for a file that there isn't";
    for (const char* const gate : {"popup toll", "popup staff"}) run(gate);
    EXPECT_FALSE(world().mapLocations->hasActiveStarGate());
    EXPECT_FALSE(world().mapLocations->activeStaffGate());
    for (const char* const switched : {"autoplay all", "autoplay off", "autoplay"}) run(switched);
    EXPECT_TRUE(world().isAutoClickEnabled) << "as it was before the pause";

    int messages = 0;
    bus().addKeyListener("scalar_updated", [&](const std::string&, const base::Value& change) {
        if (change["uid"] == "tut_popup_shown_systemFeedbackPopup") ++messages;
    });
    run("popup systemFeedbackAll");
    platform->step(60000);
    EXPECT_EQ(messages, 12);

    values().setPlayerScalar("staffGate_1", map::Locations::STATUS_JUST_UNLOCKED);
    run("fake staff");
    EXPECT_THAT(world().staffing->getStaffGateStaffers("staffGate_1"), testing::ElementsAre("friend_of_the_console"));

    const double gems = values().getPlayerScalar("ps_hardCash");
    run("fake trans");
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems + 16);
    platform->step(2000);
    run("reset");
    platform->step(1000);
    startAgain();
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), gems) << "a new player";
}

TEST_F(ConsoleTest, LetsGoOfThePointerAnywhere) {
    start();
    type("`");
    const auto panel = [this](const char* name) { return clips::FindChild::byName(name, program->context.debugLayer.get()); };
    EXPECT_FALSE(panel("metadata")->visible) << "only who knows the word sees it";
    type("wrbtzqmv");
    const stage::Point bare = panel("popupSpr")->toGlobal({3, 3}), below = panel("popupSpr")->toGlobal({3, 600});
    platform->stage->pointerMoved(bare);
    platform->stage->pointerPressed(bare);
    EXPECT_LT(panel("popupSpr")->alpha, 1);
    program->context.dcon->log.field->parent()->y = -2000;  // it is elsewhere by now
    platform->stage->pointerReleased(below);
    EXPECT_EQ(panel("popupSpr")->alpha, 1);
}

TEST_F(ConsoleTest, WhoJumpsOnFromALevelThatHeHasntWonOwnsWhatItGives) {
    start();
    for (const char* const level : {"land002_lvl0009", "land002_lvl0010", "land002_lvl0009", "land002_lvl0011"})
        openLevelsBefore(world(), level);
    EXPECT_EQ(values().getPlayerScalar("app_glasses"), 1) << "no sundaes without them";
}

TEST_F(ConsoleTest, EndsALevelWithTheStarsThatAreWanted) {
    start();
    jumpToLevel(world(), "land001_lvl0005");
    ASSERT_TRUE(waitForKitchen());
    platform->step(3000);
    program->context.debugCommandProcessor->processConsoleCommand("endstar 2");
    ASSERT_TRUE(wait("avatar_anim_finish"));
    EXPECT_EQ(world().kitchenController->kitchen()->level->starsEarned(), 2);
}

TEST_F(ConsoleTest, ThePlaceOfAMachineIsWhatItsRowSays) {
    start();
    jumpToLevel(world(), "land001_lvl0005");
    ASSERT_TRUE(waitForKitchen());
    platform->step(3000);
    const content::MachineVO* grill = nullptr;
    for (const auto* machine : world().metaData->all<content::MachineVO>())
        if (clips::FindChild::byName(machine->uid, world().topLayer.get()) && base::contains(machine->uid, "grill")) grill = machine;
    ASSERT_TRUE(grill);
    program->context.debugCommandProcessor->processConsoleCommand("place on");
    const stage::DisplayObject& object = *clips::FindChild::byName(grill->uid, world().topLayer.get());
    const auto text = [&](const char* name) { return clips::FindChild::byName<stage::TextField>(name, world().topLayer.get())->text(); };
    stage::Rect box = object.bounds(*platform->stage);
    stage::Point grip{box.x, box.y + box.height - 5};
    const auto press = [&] {
        platform->stage->pointerMoved(grip);
        platform->stage->pointerPressed(grip);
        return text("uid") == "Machine UID = " + grill->uid;
    };
    while (!press() && grip.x < box.right()) platform->stage->pointerReleased(grip), grip.x += 10;  // past what stands before it
    platform->stage->pointerMoved({grip.x + 40, grip.y});
    platform->stage->pointerReleased({grip.x + 40, grip.y});
    key(stage::keys::down);
    EXPECT_EQ(text("coords"), "COORDS = (x=" + std::to_string(int(object.x)) + ", y=" + std::to_string(int(grill->location.y) + 1) + ")");
    EXPECT_GT(object.x, grill->location.x);
    program->context.debugCommandProcessor->processConsoleCommand("place off");
    EXPECT_TRUE(object.filters.empty());
    EXPECT_FALSE(world().kitchenController->gamePaused());
}

}  // namespace
}  // namespace debug

#include "assets/asset_groups.h"
#include "base/encoding.h"
#include "clips/find_child.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "guide/popup_collections.h"
#include "guide/stories.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/customers/customer_controller.h"
#include "kitchen/customers/customer_view.h"
#include "kitchen/customers/loot_drops.h"
#include "kitchen/kitchen.h"
#include "kitchen/kitchen_controller.h"
#include "kitchen/kitchen_state_machine.h"
#include "kitchen/machines/machine.h"
#include "kitchen/machines/machine_controller.h"
#include "kitchen/machines/product_factory.h"
#include "levels/popup_level_start.h"
#include "map/locations.h"
#include "screens/view_master.h"
#include "stage/bitmap.h"
#include "store/popup_store.h"
#include "tests/game/game_test.h"
#include "tests/kitchen/open_level.h"

namespace guide {
namespace {

using clips::FindChild::byName;

struct TutorialTest : game::GameTest {
    TutorialTest() { learns = true; }

    bool showing() const { return world().tutorials->isShowing(); }
    const stage::DisplayObject* shown(const char* name) const { return byName(name, world().tutLayer.get()); }
    static stage::Point middleOf(const stage::DisplayObject& object) {
        const stage::Rect box = object.bounds(*object.stage());
        return {box.x + box.width / 2, box.y + box.height / 2};
    }
    static stage::Point edgeOf(const stage::DisplayObject& hole) { return {hole.bounds(*hole.stage()).x + 8, middleOf(hole).y}; }
    void tap(stage::Point place) const {
        platform->stage->pointerMoved(place);
        platform->stage->pointerPressed(place);
        platform->step(17);
        platform->stage->pointerReleased(place);
    }
    // Where a player would tap now: "Next", or else the hole. False when nothing shows within so many seconds.
    bool findTap(stage::Point& place, int seconds = 30) const {
        const auto* const frame = [&]() -> const stage::DisplayObject* {
            for (int i = 0; i < seconds * 60; ++i) {
                const auto* const next = shown("next_btn");
                if (next && next->visible && next->counts) return next;
                if (shown("border")) return shown("border");
                platform->step(17);
            }
            return nullptr;
        }();
        if (frame) place = middleOf(*frame);
        return frame;
    }
};

TEST_F(TutorialTest, WhoTapsOnlyWhatItShowsServesABurgerAndWinsByDoingItAgain) {
    constexpr int longerThanDishesLast = 15000;
    start();
    const stage::DisplayObject* const settings = byName("hud_btn_settings", platform->stage.get());
    ASSERT_TRUE(settings && showing());
    tap(middleOf(*settings));
    platform->step(1000);
    EXPECT_FALSE(byName("popup_settings", platform->stage.get())) << "nothing else can be tapped";

    constexpr std::size_t lessons = 8;  // the level, its button, grill, patty, buns, burger, guest, coins
    std::vector<stage::Point> taps;
    for (stage::Point place; taps.size() < lessons;) {
        ASSERT_TRUE(findTap(place)) << "after " << taps.size() << " taps";
        platform->step(longerThanDishesLast);
        platform->stage->keyPressed(stage::keys::back, 0);  // doesn't take away what he is to tap
        platform->stage->keyReleased(stage::keys::back, 0);
        tap(edgeOf(*shown("border")));
        platform->step(2000);
        if (world().stories->isShowing()) world().stories->doAndroidFinishStory();
        taps.push_back(place);
    }
    stage::Point next;
    ASSERT_TRUE(findTap(next)) << "what hearts are for";
    tap(next);
    platform->step(500);
    ASSERT_EQ(values().getPlayerScalar("tut_seq_coins"), TutorialModel::TUT_SEQ_STATE_COMPLETED);
    EXPECT_EQ(values().getPlayerScalar("tut_customer_served_cust_anna"), 1);

    for (int turn = 0; turn < 20 && values().getPlayerScalar("tut_level_won_land001_lvl0001") == 0; ++turn) {
        platform->step(5000);
        for (std::size_t i = 2; i < taps.size(); ++i) {
            tap(taps[i]);
            platform->step(i == 2 ? 6000 : 1500);
            if (showing() && findTap(next)) tap(next);  // a guest may leave a gem
        }
    }
    EXPECT_EQ(values().getPlayerScalar("tut_level_won_land001_lvl0001"), 1);
}

TEST_F(TutorialTest, WhoTapsCookBeforeTheLessonPointsAtItCooks) {
    start();
    stage::Point level;
    ASSERT_TRUE(findTap(level));
    tap(level);
    const stage::DisplayObject* cook = nullptr;
    for (int frame = 0; frame < 300 && !cook; ++frame) {
        platform->step(17);
        cook = byName("s_levelstart_play", platform->stage.get());
    }
    ASSERT_TRUE(cook);
    platform->step(300);
    ASSERT_TRUE(showing());
    ASSERT_FALSE(shown("border"));
    tap(middleOf(*cook));
    platform->step(2000);
    EXPECT_EQ(values().getPlayerScalar("tut_seq_start"), TutorialModel::TUT_SEQ_STATE_COMPLETED);
    if (world().stories->isShowing()) world().stories->doAndroidFinishStory();
    EXPECT_TRUE(wait("kitchen_init_complete"));
}

TEST_F(TutorialTest, WhoPutsAPattyOnTheGrillBeforeAnybodyAsksForItLearnsWhatComesNext) {
    start();
    stage::Point place;
    for (const char* const lesson : {"tut_seq_map", "tut_seq_start"})
        while (values().getPlayerScalar(lesson) != TutorialModel::TUT_SEQ_STATE_COMPLETED) {
            ASSERT_TRUE(findTap(place)) << lesson;
            tap(place);
            platform->step(2000);
            if (world().stories->isShowing()) world().stories->doAndroidFinishStory();
        }
    ASSERT_TRUE(waitForKitchen());
    tap(middleOf(*byName("btn_grill_1", platform->stage.get())));
    for (const char* const part : {"p_patty_final_product_bubble", "btn_buns", "p_burger_final_product_bubble", "order_bubble_seat0"}) {
        ASSERT_TRUE(findTap(place)) << part;
        EXPECT_TRUE(byName(part, platform->stage.get())->bounds(*platform->stage).contains(place)) << part;
        tap(place);
        platform->step(2000);
    }
    EXPECT_EQ(values().getPlayerScalar("tut_customer_served_cust_anna"), 1);
}

struct Rhythm {
    int down, up;  // milliseconds
};
void PrintTo(const Rhythm& rhythm, std::ostream* out) { *out << rhythm.down << " down, " << rhythm.up << " up"; }

struct QuickFingersTest : TutorialTest, testing::WithParamInterface<Rhythm> {
    void tapAll(const std::vector<stage::Point>& places) const {
        const auto pause = [this](int milliseconds) {
            if (milliseconds > 0) platform->step(milliseconds);
        };
        for (const stage::Point place : places) {
            platform->stage->pointerMoved(place);
            platform->stage->pointerPressed(place);
            pause(GetParam().down);
            platform->stage->pointerReleased(place);
            pause(GetParam().up);
        }
    }
    stage::Point placeOf(const char* name) const { return middleOf(*byName(name, platform->stage.get())); }
};
// A slow phone hears of all taps at once, and of two thumbs the second is down as the first goes up.
INSTANTIATE_TEST_SUITE_P(Between, QuickFingersTest, testing::Values(Rhythm{0, 0}, Rhythm{0, 100}, Rhythm{100, 0}));

TEST_P(QuickFingersTest, WhoGoesOnBeforeTheLessonSaysSoHasServed) {
    start();
    stage::Point place;
    for (const char* const lesson : {"tut_seq_map", "tut_seq_start", "tut_seq_first_order"})
        while (values().getPlayerScalar(lesson) != TutorialModel::TUT_SEQ_STATE_COMPLETED) {
            ASSERT_TRUE(findTap(place)) << lesson;
            tap(place);
            platform->step(2000);
            if (world().stories->isShowing()) world().stories->doAndroidFinishStory();
        }
    const stage::Point guest = placeOf("order_bubble_seat0");
    ASSERT_TRUE(findTap(place));
    platform->step(3000);
    tapAll({place, placeOf("btn_buns"), guest});  // she wants a burger, and not yet a patty
    platform->step(3000);
    ASSERT_TRUE(findTap(place));
    tapAll({place, guest});
    platform->step(6000);
    const char* const served = "tut_customer_served_cust_anna";
    const bool isHeard = GetParam().up > 0;  // between two steps nothing counts
    for (int more = 0; !isHeard && more < 4 && values().getPlayerScalar(served) == 0 && findTap(place); ++more) {
        tap(place);
        platform->step(3000);
    }
    EXPECT_EQ(values().getPlayerScalar("tut_customer_served_cust_anna"), 1);
}

TEST_P(QuickFingersTest, WhoHasReadTheLessonOnTheCardOfALevelCooks) {
    learns = false;
    start();
    world().tutorials->teachAgain(world().metaData->get<content::TutorialSequenceVO>("tut_seq_boost"));
    values().setPlayerScalar("pu_patience", 1);
    values().setPlayerScalar("land001_lvl0004", map::Locations::STATUS_UNLOCKED);
    world().mapLocations->setLevel("land001_lvl0004");
    levels::PopupLevelStart::show(world());
    stage::Point next;
    ASSERT_TRUE(findTap(next));
    platform->step(2000);
    tapAll({next, placeOf("s_levelstart_play")});
    platform->step(5000);
    EXPECT_EQ(count("kitchen_init_complete"), 1);
}

struct TappingTwiceTest : TutorialTest, testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(After, TappingTwiceTest, testing::Values(100, 200, 350, 450, 600, 800));  // milliseconds

TEST_P(TappingTwiceTest, LearnsToServeAllTheSame) {
    start();
    const auto isLearnt = [this] { return values().getPlayerScalar("tut_seq_coins") == TutorialModel::TUT_SEQ_STATE_COMPLETED; };
    stage::Point place;
    for (int turn = 0; turn < 40 && !isLearnt(); ++turn) {
        if (world().stories->isShowing()) world().stories->doAndroidFinishStory();
        const bool shows = findTap(place);
        for (int twice = 0; twice < 2 && shows; ++twice) {
            tap(place);
            platform->step(GetParam());
        }
        platform->step(2000);
    }
    EXPECT_TRUE(isLearnt());
}

struct CardLessonTest : TutorialTest {
    void open(std::int64_t wait = 400) {
        getReady();
        show(wait);
    }
    void getReady() {
        learns = false;
        start();
        world().tutorials->teachAgain(world().metaData->get<content::TutorialSequenceVO>("tut_seq_boost"));
        values().setPlayerScalar("pu_patience", 1);
        values().setPlayerScalar("land001_lvl0004", map::Locations::STATUS_UNLOCKED);
        world().mapLocations->setLevel("land001_lvl0004");
    }
    void show(std::int64_t wait = 400) {
        levels::PopupLevelStart::show(world());
        levels::PopupLevelStart::getInstance(world()).offer();  // the truck came by itself
        platform->step(wait);
    }
};

TEST_F(CardLessonTest, TheCardIsDarkAsSoonAsItCantBeTapped) {
    open();
    const auto* const scrim = byName("tutorialScrim", world().tutLayer.get());
    const stage::Point cook = middleOf(*byName("s_levelstart_play", platform->stage.get()));
    ASSERT_EQ(platform->stage->objectAt(cook).get(), scrim);
    EXPECT_FALSE(shown("speech_text")) << "the card still moves";
    EXPECT_EQ(scrim->alpha, 1);
}

TEST_F(CardLessonTest, WhoTapsAButtonOfTheMapBelowItKeepsTheCard) {
    for (const int after : {0, 100, 400}) {
        open(after);
        world().dispatcher->dispatchKeyEvent("truck_stopped");
        tap(middleOf(*byName("btn_market", platform->stage.get())));
        platform->step(1000);
        EXPECT_TRUE(showing()) << after;
        EXPECT_TRUE(levels::PopupLevelStart::getInstance(world()).isVisible()) << after;
    }
}

TEST_F(CardLessonTest, WhoTapsTheStoreAsTheCardComesHasTheStoreAndLearnsAnotherTime) {
    getReady();
    platform->stage->pointerPressed(middleOf(*byName("btn_market", platform->stage.get())));
    show(100);
    platform->stage->pointerReleased(platform->stage->pointer());
    platform->step(1000);
    EXPECT_TRUE(store::PopupStore::getInstance(world()).isVisible());
    EXPECT_FALSE(showing()) << "it would take all taps";
    store::PopupStore::getInstance(world()).close();
    show();
    EXPECT_TRUE(showing());
}

TEST_F(TutorialTest, OnASlowPhoneTheNextLessonComesThoughTheFirstIsJustEndingAndSoDoesAStory) {
    constexpr std::int64_t slowFrame = 400;  // the truck arrives within it, and a popup goes
    const auto passSlowly = [&] {
        for (int frame = 0; frame < 10; ++frame) {
            dynamic_cast<base::SteppedTime&>(*platform->time).step(slowFrame);
            platform->turn(slowFrame);
        }
    };
    start();
    stage::Point level, cook;
    ASSERT_TRUE(findTap(level));
    tap(level);
    passSlowly();
    EXPECT_EQ(values().getPlayerScalar("tut_seq_map"), TutorialModel::TUT_SEQ_STATE_COMPLETED);
    ASSERT_TRUE(showing() && findTap(cook)) << "which button begins the level";
    platform->stage->pointerPressed(cook);
    platform->stage->pointerReleased(cook);
    EXPECT_TRUE(world().stories->checkForStory("level_start")) << "the lesson ends with this frame, and then it is told";
    passSlowly();
    EXPECT_EQ(values().getPlayerScalar("tut_seq_start"), TutorialModel::TUT_SEQ_STATE_COMPLETED);
    EXPECT_TRUE(world().stories->isShowing());
}

TEST_F(TutorialTest, ANewSessionInPlaceTeachesNothingByItself) {
    start();
    ASSERT_TRUE(showing());
    const std::string lesson = "tut_seq_map";
    ASSERT_EQ(values().getPlayerScalar(lesson), TutorialModel::TUT_SEQ_STATE_IN_PROGRESS);
    program->context.refreshApp();
    ASSERT_TRUE(wait("game_refresh_complete"));
    platform->step(1000);
    EXPECT_TRUE(showing());
    EXPECT_EQ(values().getPlayerScalar(lesson), TutorialModel::TUT_SEQ_STATE_IN_PROGRESS);
}

// With sequences of its own.
struct TutorialStepsTest : TutorialTest {
    void SetUp() override {
        start();
        learn();
    }
    void learn() {
        world().tutorials->skipAll();
        world().metaData->read({{"test.json", base::parseJson(R"({"content": {"objects": {
            "TutorialSequence": [{"uid": "tut_seq_a", "trigger": "1*tut_a", "step": ["tut_pays", "tut_nowhere", "tut_late", "tut_last"]},
                                 {"uid": "tut_seq_b", "trigger": "1*tut_b", "step": ["tut_hole"]},
                                 {"uid": "tut_seq_goals", "trigger": "1*tut_map", "step": ["tut_goals"]},
                                 {"uid": "tut_seq_sweep", "trigger": "1*tut_sweep", "step": ["tut_sweeps"]},
                                 {"uid": "tut_seq_counted", "trigger": "1*tut_counted", "step": ["tut_numbers"]},
                                 {"uid": "tut_seq_two", "trigger": "1*tut_two", "step": ["tut_last", "tut_pays"]},
                                 {"uid": "tut_seq_short", "trigger": "1*tut_short", "step": ["tut_last"]},
                                 {"uid": "tut_seq_other", "trigger": "1*tut_other", "step": ["tut_last"]}],
            "TutorialStep": [
                {"uid": "tut_pays", "speech_text": "Hello", "next_btn": "Next", "start_reward": ["5*ps_hardCash"], "end_reward": ["2*ps_hardCash"]},
                {"uid": "tut_late", "highlight_object": "nobody", "click_object": "nobody", "end_reward": ["10*ps_hardCash"]},
                {"uid": "tut_last", "speech_text": "Bye", "next_btn": "Next", "start_reward": ["100*ps_hardCash"]},
                {"uid": "tut_goals", "highlight_object": "btn_goals", "click_object": "btn_goals"},
                {"uid": "tut_sweeps", "highlight_object": "d_heart_doober", "click_object": "d_heart_doober"},
                {"uid": "tut_numbers", "click_object": "somebody", "highlight_offset": "40|60", "highlight_scale": "200|100"},
                {"uid": "tut_hole", "highlight_offset": "40|60", "highlight_scale": "200|100", "auto_complete_time": "3"}]}}})")}});
        bus().dispatchKeyEvent("meta.data.ready");
        gems = values().getPlayerScalar("ps_hardCash");
    }
    void tell(const char* trigger) const { values().setPlayerScalar(trigger, 1); }
    void pressNext() {
        stage::Point place;
        ASSERT_TRUE(findTap(place, 2));
        tap(place);
        platform->step(500);
    }
    // A lesson comes while he cooks. Where he answers it.
    stage::Point interrupt(const char* trigger) {
        world().kitchenController->init();
        EXPECT_TRUE(waitForKitchen());
        platform->step(3000);
        tell(trigger);
        for (int frame = 0; frame < 60 && !shown("next_btn"); ++frame) platform->step(17);
        return middleOf(*shown("next_btn"));
    }
    double earned() const { return values().getPlayerScalar("ps_hardCash") - gems; }

    double gems = 0;
};

TEST_F(TutorialStepsTest, NoLessonTakesAButtonOfTheMapAway) {
    world().mapLocations->setHighestLevel(10);
    platform->step(1100);
    values().setPlayerScalar("tut_map", 1);
    platform->step(1100);
    EXPECT_TRUE(showing());
    EXPECT_TRUE(byName("btn_news_paper", platform->stage.get()));
}

TEST_F(TutorialStepsTest, WhatNeverComesEndsTheSequenceAndLeavesTheGameFree) {
    tell("tut_a");
    EXPECT_TRUE(queue().delayBatching());
    pressNext();
    EXPECT_EQ(earned(), 7);
    platform->step(9000);
    EXPECT_TRUE(showing()) << "it may still come";
    tell("tut_b");
    platform->step(2000);
    EXPECT_FALSE(showing());
    EXPECT_EQ(earned(), 117) << "with all that the rest pays";
    EXPECT_FALSE(queue().delayBatching());
    EXPECT_EQ(world().tutLayer->childCount(), 0u);
    tell("tut_a");
    EXPECT_FALSE(showing()) << "it doesn't come again";
    tell("tut_b");
    EXPECT_TRUE(showing()) << "another one does";
}

TEST_F(TutorialStepsTest, WhatComesLateIsShownAndSearchedAgainWhenItGoes) {
    tell("tut_a");
    pressNext();
    base::Hold loading = world().assetGroups->showSpinner();
    platform->step(15000);
    loading = nullptr;  // the line was slow
    platform->step(8000);
    auto late = stage::Container::make("nobody");
    late->drawing.rectangle({0, 0, 200, 100}, 0xff0000);
    world().popupLayer->addChild(late);
    for (int i = 0; i < 20; ++i) {
        late->x += 30;
        platform->step(17);
        EXPECT_FALSE(shown("border")) << "it is still moving";
    }
    platform->step(400);
    ASSERT_TRUE(shown("border"));
    const auto isFramed = [&] {
        const stage::Rect box = late->bounds(*platform->stage);
        return shown("border") && shown("border")->bounds(*platform->stage).common(box) == box;
    };
    EXPECT_TRUE(isFramed());
    late->x -= 300;
    platform->step(400);
    EXPECT_TRUE(isFramed()) << "it has moved on";

    late->removeFromParent();
    platform->step(5000);
    EXPECT_FALSE(shown("border"));
    EXPECT_TRUE(showing());
    world().popupLayer->addChild(late);
    platform->step(400);
    tap(middleOf(*late));
    platform->step(200);
    EXPECT_EQ(earned(), 117) << "the next step has begun";
}

TEST_F(TutorialStepsTest, WhatNeverStandsStillIsNotWaitedForForEver) {
    tell("tut_a");
    pressNext();
    const auto restless = stage::Container::make("nobody");
    restless->drawing.rectangle({0, 0, 200, 100}, 0xff0000);
    world().popupLayer->addChild(restless);
    for (int frame = 0; frame < 620; ++frame) {
        restless->x = 300 + frame % 2;
        platform->step(17);
        ASSERT_FALSE(shown("border"));
    }
    EXPECT_FALSE(showing());
    EXPECT_EQ(earned(), 117);
}

TEST_F(TutorialStepsTest, AHoleThatIsWrittenInNumbersLetsTheTapThrough) {
    const auto somebody = stage::Container::make("somebody");
    somebody->drawing.rectangle({0, 0, 1000, 700}, 0xff0000);
    world().popupLayer->addChild(somebody);
    tell("tut_counted");
    stage::Point hole;
    ASSERT_TRUE(findTap(hole, 1));
    tap(hole);
    platform->step(200);
    EXPECT_FALSE(showing());
}

TEST_F(TutorialStepsTest, WhoTapsTwiceSkipsNoStepAndMeansNothingThatLiesBelow) {
    int taps = 0;
    const auto below = stage::Container::make("below");
    below->drawing.rectangle({0, 0, 2048, 1536}, 0xff0000);
    below->addEventListener(stage::events::click, [&taps] { ++taps; });
    world().popupLayer->addChild(below);
    const auto pressTwice = [this](bool enter) {
        stage::Point next;
        ASSERT_TRUE(findTap(next, 2));
        platform->step(500);
        for (int i = 0; i < 2; ++i) {
            enter ? void(platform->stage->keyPressed(stage::keys::enter, 0)) : tap(next);
            platform->step(150);
        }
        platform->step(1000);
    };
    tell("tut_two");
    pressTwice(true);
    EXPECT_EQ(earned(), 105) << "the second step has begun";
    pressTwice(false);
    EXPECT_EQ(earned(), 107);
    EXPECT_FALSE(showing());
    EXPECT_EQ(taps, 0);
}

TEST_F(TutorialStepsTest, NobodyGoesOnWhoCantHaveReadIt) {
    tell("tut_short");
    for (int frame = 0; frame < 60 && !shown("next_btn"); ++frame) platform->step(17);
    const stage::Point next = middleOf(*shown("next_btn"));
    for (int i = 0; i < 5; ++i) {
        tap(next);
        platform->step(400);
        EXPECT_TRUE(showing()) << i;
    }
    platform->step(500);
    tap(next);
    platform->step(100);
    EXPECT_FALSE(showing());
}

TEST_F(TutorialStepsTest, AStepThatTwoLessonsSharePaysInBoth) {
    for (const char* const lesson : {"tut_short", "tut_other"}) {
        tell(lesson);
        pressNext();
    }
    EXPECT_EQ(earned(), 200);
}

TEST_F(TutorialStepsTest, OneThatWasInterruptedBeginsAgainAndPaysNothingTwice) {
    tell("tut_a");
    pressNext();
    const double before = values().getPlayerScalar("ps_hardCash");
    startAgain();
    learn();
    bus().dispatchKeyEvent("startup_finished");
    EXPECT_FALSE(showing()) << "it waits for its trigger";
    tell("tut_a");
    pressNext();
    EXPECT_EQ(values().getPlayerScalar("ps_hardCash"), before);
}

// Guests come only once it has gone.
TEST_F(TutorialStepsTest, WhatWasDroppedWaitsForTheEndOfTheLessonAndNoLonger) {
    world().kitchenController->init();
    ASSERT_TRUE(waitForKitchen());
    tell("tut_a");
    kitchen::LootDropController& drops = *world().kitchenController->kitchen()->lootDrops;
    drops.dropRewards({"2*ps_customerHearts"}, 0);
    platform->step(20000);
    EXPECT_TRUE(drops.isDropInSlot(0));
    world().tutorials->endTutorial();
    platform->step(5000);
    EXPECT_FALSE(drops.isDropInSlot(0));
    EXPECT_EQ(drops.getAmount("ps_customerHearts"), 2);
}

TEST_F(TutorialStepsTest, WhatALessonWantsCanBeSweptUp) {
    world().kitchenController->init();
    ASSERT_TRUE(waitForKitchen());
    kitchen::LootDropController& drops = *world().kitchenController->kitchen()->lootDrops;
    drops.dropRewards({"2*ps_customerHearts"}, 0);
    tell("tut_sweep");
    stage::Point finger;
    ASSERT_TRUE(findTap(finger, 2));
    constexpr double way = 300, step = 30;
    finger.x -= way;
    platform->stage->pointerMoved(finger);
    platform->stage->pointerPressed(finger);
    for (double moved = 0; moved < 2 * way; moved += step) {
        finger.x += step;
        platform->stage->pointerMoved(finger);
        platform->step(17);
    }
    platform->stage->pointerReleased(finger);
    platform->step(200);
    EXPECT_EQ(drops.getAmount("ps_customerHearts"), 2);
    EXPECT_FALSE(showing());
}

TEST_F(TutorialStepsTest, WhatTheChefWasToldBeforeALessonHeDoesAfterItAndNothingTwice) {
    world().kitchenController->init();
    ASSERT_TRUE(waitForKitchen());
    world().kitchenController->kitchen()->stateMachine->destroy();  // no guest comes who wants nothing of him
    kitchen::AvatarController& chef = *world().kitchenController->kitchen()->avatar;
    std::vector<kitchen::TouchData> told;
    for (const int seat : {0, 1, 2}) told.push_back(std::make_shared<kitchen::CustomerTouchData>(seat));
    const auto order = [&](int seat) { chef.actionQueue().addGoToAction(told[seat], {300 + 500.0 * seat, 800}, {}); };
    for (const int seat : {0, 1, 2}) order(seat);
    tell("tut_a");
    EXPECT_FALSE(chef.isAvatarBusy());
    EXPECT_TRUE(chef.actionQueue().getQueue().empty());
    order(1);
    platform->step(5000);
    EXPECT_FALSE(chef.isAvatarBusy());
    world().tutorials->endTutorial();
    platform->step(34);
    ASSERT_TRUE(chef.isAvatarBusy());
    EXPECT_EQ(chef.action()->touchData, told[0]);
    ASSERT_EQ(chef.actionQueue().getQueue().size(), 1);
    EXPECT_EQ(chef.actionQueue().getQueue().front()->touchData, told[2]);
}

TEST_F(TutorialStepsTest, UntilALessonInTheKitchenCanHaveBeenNoticedTheKitchenHearsTheTaps) {
    const stage::Point next = interrupt("tut_short"), grill = middleOf(*byName("btn_grill_1", platform->stage.get()));
    int heard = 0;
    world().systemContext.viewHarness->topLayer->addEventListener(stage::events::mouseUp, [&heard] { ++heard; });
    for (const stage::Point place : {grill, next, grill, next}) {
        tap(place);
        platform->step(200);
    }
    EXPECT_EQ(heard, 2) << "but for those on the button";
    platform->step(200);
    tap(next);
    platform->step(1000);
    ASSERT_TRUE(showing()) << "nobody can have read it";
    tap(grill);
    EXPECT_EQ(heard, 2);
    tap({next.x, next.y + 50});  // fingers slip
    platform->step(100);
    EXPECT_FALSE(showing());
}

TEST_F(TutorialStepsTest, WhatIsTappedBesideTheWordsOfALessonIsCookedAfterIt) {
    const stage::Point next = interrupt("tut_short"), grill = middleOf(*byName("btn_grill_1", platform->stage.get()));
    platform->step(1000);
    const kitchen::Kitchen& kitchen = *world().kitchenController->kitchen();
    for (const stage::Point place : {grill, middleOf(*byName("btn_pause", platform->stage.get())), next}) {
        EXPECT_FALSE(kitchen.machines->getMachinesByType("typ_grill").front()->isMachineBusy());
        tap(place);
        platform->step(2000);
        EXPECT_FALSE(world().viewMaster->popupShowing());
    }
    EXPECT_TRUE(kitchen.machines->getMachinesByType("typ_grill").front()->isMachineBusy());
}

TEST_F(TutorialStepsTest, ALessonInTheKitchenTakesNoTapsFromItsFirstFrameOnUntilItShows) {
    world().kitchenController->init();
    ASSERT_TRUE(waitForKitchen());
    platform->step(3000);
    const stage::Point grill = middleOf(*byName("btn_grill_1", platform->stage.get()));
    tell("tut_short");
    for (int frame = 0; frame < 60 && !shown("next_btn"); ++frame, platform->step(17))
        ASSERT_FALSE(world().tutLayer->contains(*platform->stage->objectAt(grill)));
}

TEST_F(TutorialStepsTest, WhoHasAnsweredALessonPausesTheLevelAtOnceAlsoWithTheOtherThumb) {
    world().kitchenController->init();
    ASSERT_TRUE(waitForKitchen());
    platform->step(3000);
    const stage::Point pause = middleOf(*byName("btn_pause", platform->stage.get()));
    for (const int held : {0, 17}) {  // milliseconds
        values().setPlayerScalar("tut_seq_short", TutorialModel::TUT_SEQ_STATE_AVAILABLE);
        bus().dispatchKeyEvent("meta.data.ready");
        tell("tut_short");
        stage::Point next;
        ASSERT_TRUE(findTap(next, 2));
        platform->step(1000);
        tap(next);
        platform->step(34);  // it ends
        platform->stage->pointerPressed(pause);
        platform->step(held);
        platform->stage->pointerReleased(pause);
        platform->step(1000);
        ASSERT_TRUE(world().viewMaster->popupShowing()) << held;
        tap(middleOf(*byName("s_pause_resume", platform->stage.get())));
        platform->step(1000);
    }
}

TEST_F(TutorialStepsTest, WhoLeavesTheKitchenLeavesItsLesson) {
    world().kitchenController->init();
    ASSERT_TRUE(waitForKitchen());
    tell("tut_a");
    EXPECT_TRUE(showing());
    world().kitchenController->quitToMap();
    EXPECT_FALSE(showing());
}

TEST_F(TutorialStepsTest, APopupThatComesBetweenCanBeClosedAndTheLessonGoesOn) {
    tell("tut_map");
    platform->step(500);
    ASSERT_TRUE(shown("border"));
    PopupCollections::show(world());
    platform->step(20000);
    ASSERT_TRUE(showing());
    EXPECT_FALSE(shown("border"));
    tap(middleOf(*byName("btn_close", world().popupLayer.get())));
    platform->step(1000);
    EXPECT_FALSE(PopupCollections::getInstance(world()).isOpen());
    ASSERT_TRUE(shown("border"));
    tap(middleOf(*shown("border")));
    platform->step(1000);
    EXPECT_FALSE(showing());
}

TEST_F(TutorialStepsTest, WhatTheGameCantGoOnWithoutStandsAboveALesson) {
    tell("tut_a");
    platform->step(500);
    queue().desync(924, "something went wrong");
    platform->step(1000);
    const auto* const button = byName("s_refresh_game_button", platform->stage.get());
    ASSERT_TRUE(showing() && button);
    tap(middleOf(*button));
    EXPECT_TRUE(wait("game_refresh_complete"));
}

TEST_F(TutorialStepsTest, AStepCanPointAtAPlaceAndEndByItself) {
    tell("tut_b");
    platform->step(1000);
    const auto* const border = dynamic_cast<const stage::Bitmap*>(shown("border"));
    ASSERT_TRUE(border);
    EXPECT_EQ((stage::Rect{border->x, border->y, border->picture.width(), border->picture.height()}), (stage::Rect{35, 55, 210, 110}));
    platform->step(1900);
    EXPECT_TRUE(showing());
    platform->step(300);
    EXPECT_FALSE(showing());
}

struct KitchenLessonTest : kitchen::OpenLevelTest {
    void forget(const char* lesson) {
        values().setPlayerScalar(lesson, TutorialModel::TUT_SEQ_STATE_AVAILABLE);
        bus().dispatchKeyEvent("meta.data.ready");
    }
    // Whether a lesson comes while the chef stands there with two of these, and all guests want something else.
    bool isTaught(const char* carried, const char* ordered, int seconds = 8) {
        kitchen::AvatarController& chef = *kitchen().avatar;
        while (!chef.getAvatarProducts().empty()) chef.removeAvatarProduct(*chef.getAvatarProducts().front());
        while (!chef.areAvatarHandsFull()) chef.giveAvatarProduct(dish(carried));
        for (const int seat : {0, 1}) kitchen().customers->changeCustomerOrder(seat, dish(ordered));
        chef.performAvatarAction(std::make_shared<kitchen::ActionData>(kitchen::ActionData{.loc = {800, 766}}));
        platform->step(1000 * seconds);
        return world().tutorials->isShowing();
    }
};

// Nobody can have seen it yet. Here it comes with the first burnt dish, or points at what he taps anyway.
TEST_F(KitchenLessonTest, WhatIsTappedAsALessonComesIsDoneInItsOrder) {
    for (const bool burns : {true, false})
        for (int comes = 50; comes < 1000; comes += 100) {
            SCOPED_TRACE(std::to_string(burns) + " " + std::to_string(comes));
            enterAlone("land001_lvl0003");
            *platform->random = base::Random(1);  // these guests order once
            for (int seat = 0; seat < 2; ++seat) kitchen().customers->makeCustomer(true);
            platform->step(3000);
            platform->step(3000);
            for (int seat = 0; seat < 2; ++seat) kitchen().customers->changeCustomerOrder(seat, dish(seat == 0 ? "p_fries" : "p_soda"));
            values().setPlayerScalar("tut_product_taken_p_soda", 0);
            values().setPlayerScalar("tut_customer_order_p_soda", 0);
            values().setPlayerScalar("tut_product_made_p_soda", 1);
            values().setPlayerScalar("tut_seq_soda_poured", 0);
            values().setPlayerScalar("tut_product_made_p_BURNED", 0);
            forget(burns ? "tut_seq_burnt" : "tut_seq_soda");
            const auto& fryer = *kitchen().machines->getMachinesByType("typ_fryer").front();
            tap(middleOf("btn_fryer_1"));
            platform->step(2000);
            kitchen::AvatarController& chef = *kitchen().avatar;
            chef.giveAvatarProduct(dish("p_fries"));
            const auto& guests = *kitchen().customers;
            const std::vector<stage::Point> taps{middleOf("btn_grill_1"), guests.getCustomerView(0)->orderBubble->middle(),
                                                 middleOf("app_soda"), guests.getCustomerView(1)->orderBubble->middle()};
            for (int time = 0; time < 1000; time += 10) {
                if (time % 250 == 0) tap(taps[time / 250]);
                if (time == comes && burns) fryer.modifierList->addModifier("instant_burn", 1);
                if (time == comes && !burns) values().setPlayerScalar("tut_customer_order_p_soda", 1);
                platform->step(10);
            }
            platform->step(1000);
            EXPECT_TRUE(world().tutorials->isShowing() || !burns);
            world().tutorials->endTutorial();
            platform->step(5000);
            for (int f = 0; f < 500 && chef.isAvatarBusy(); ++f) platform->step(17);
            for (const char* const ordered : {"p_fries", "p_soda"}) EXPECT_FALSE(guests.somebodyWants(*dish(ordered))) << ordered;
            EXPECT_TRUE(chef.getAvatarProducts().empty());
        }
}

TEST_F(KitchenLessonTest, WhoStartsTheLevelAnewDuringALessonCooksAfterIt) {
    enter("land001_lvl0004");
    forget("tut_seq_wand_later");
    values().setPlayerScalar("tut_seq_wand", 0);
    values().setPlayerScalar("pu_magic_wand", 1);
    values().setPlayerScalar("tut_level_started_land001_lvl0003", 1);
    ASSERT_TRUE(world().tutorials->isShowing());
    world().kitchenController->restartLevel();
    world().kitchenController->reInit();
    ASSERT_TRUE(waitForKitchen());
    platform->step(200);
    tap(middleOf("btn_grill_1"));
    world().tutorials->endTutorial();
    platform->step(3000);
    EXPECT_TRUE(kitchen().machines->getMachinesByType("typ_grill").front()->isMachineBusy());
}

TEST_F(KitchenLessonTest, WhoHoldsOnlyWhatNobodyWantsLearnsWhereItGoesUnlessHeKnows) {
    const char *const lesson = "tut_seq_bin", *const used = "tut_use_machine_app_trash";
    enterAlone("land001_lvl0004");
    kitchen().customers->makeCustomer();
    platform->step(5000);
    forget(lesson);
    EXPECT_FALSE(isTaught("p_soda", "p_burger")) << "a burnt dish has told him";
    forget("tut_seq_burnt");
    EXPECT_FALSE(isTaught("p_soda", "p_soda"));
    EXPECT_FALSE(isTaught("p_patty", "p_cheeseburger")) << "it is for that";
    EXPECT_FALSE(isTaught("p_soda", "p_burger", 4)) << "he may still think";
    values().setPlayerScalar("tut_product_made_p_BURNED", 1);
    EXPECT_FALSE(world().tutorials->isShowing()) << "he couldn't even take it";
    const_cast<content::LevelsVO&>(kitchen().levelRow).arrivalTimeMinMax = {60, 60};
    kitchen().customers->makeCustomer();
    EXPECT_FALSE(isTaught("p_soda", "p_burger")) << "somebody else comes";

    kitchen().customers->spawnWaitingCustomers();
    ASSERT_TRUE(isTaught("p_soda", "p_burger"));
    tap(middleOf("app_trash"));
    platform->step(3000);
    EXPECT_FALSE(world().tutorials->isShowing());
    EXPECT_EQ(kitchen().avatar->getAvatarProducts().size(), 1);
    forget(lesson);
    EXPECT_FALSE(isTaught("p_soda", "p_burger")) << "he has used it";
    startAgain();
    EXPECT_EQ(values().getPlayerScalar(used), 1) << "for good";
}

TEST_F(KitchenLessonTest, WhoHasABetterMachineThanTheLessonNamesLearnsItToo) {
    enter("land002_lvl0009");
    for (const std::string machine : {"app_icecream", "app_cones"}) {
        values().setPlayerScalar(machine, 0);
        values().setPlayerScalar(machine + "_2", 1);
    }
    enterAlone("land002_lvl0009");
    forget("tut_seq_cone");
    values().setPlayerScalar("tut_customer_order_p_cone", 1);
    for (const char* const place : {"btn_scoop_1", "btn_cones"}) {
        platform->step(2000);
        ASSERT_TRUE(world().tutorials->isShowing()) << place;
        tap(middleOf(place));
    }
    platform->step(2000);
    EXPECT_FALSE(world().tutorials->isShowing());
    EXPECT_EQ(kitchen().machines->getMachinesByType("typ_cones").front()->finalProducts().size(), 1);
}

TEST_F(KitchenLessonTest, NoLessonAsksForWhatTheChefHasBeenToldAlready) {
    enterAlone("land002_lvl0011");
    forget("tut_seq_waffle");
    tap(middleOf("btn_waffles"));
    ASSERT_EQ(values().getPlayerScalar("tut_told_typ_waffles"), 1);
    for (const bool isTold : {true, false}) {
        values().setPlayerScalar("tut_told_typ_waffles", isTold);
        values().setPlayerScalar("tut_customer_order_p_waffle", 1);
        EXPECT_NE(world().tutorials->isShowing(), isTold);
    }
}

TEST_F(KitchenLessonTest, WhoHasNoHandForWhatALessonShowsSeesThat) {
    enterAlone("land001_lvl0003");
    tap(middleOf("btn_grill_1"));
    platform->step(2000);
    while (!kitchen().avatar->areAvatarHandsFull()) kitchen().avatar->giveAvatarProduct(dish("p_soda"));
    const auto& grill = world().metaData->get<content::MachineVO>("app_grill");
    kitchen().machines->getMachineModelByVO(grill)->modifierList->addModifier("instant_burn", 1);
    platform->step(1000);
    forget("tut_seq_burnt");
    values().setPlayerScalar("tut_product_made_p_BURNED", 1);
    platform->step(3000);
    ASSERT_TRUE(world().tutorials->isShowing());
    tap(middleOf("p_BURNED_final_product_bubble"));
    platform->step(34);  // the lesson ends
    for (int frame = 0; frame < 500 && kitchen().avatar->isAvatarBusy(); ++frame) platform->step(17);
    EXPECT_TRUE(clips::FindChild::byName("img_check_dropped", &stage()));
}

TEST_F(KitchenLessonTest, AGemIsTaughtWhereItLies) {
    enterAlone("land001_lvl0002");
    for (const int seat : {0, 1}) kitchen().customers->makeCustomer(true, {}, seat == 0 ? "cust_anna" : "cust_ben");
    platform->step(5000);
    forget("tut_seq_heart_gem");
    values().setPlayerScalar("tut_seq_coins", TutorialModel::TUT_SEQ_STATE_COMPLETED);
    kitchen().lootDrops->dropRewards({"1*pu_heart_gem"}, 1);
    platform->step(10000);  // it waits for him
    ASSERT_TRUE(world().tutorials->isShowing());
    tap(middleOf("img_heart_gem"));
    platform->step(500);
    EXPECT_FALSE(world().tutorials->isShowing());
    EXPECT_EQ(kitchen().lootDrops->getAmount("pu_heart_gem"), 1);
}

}  // namespace
}  // namespace guide

#include <fmt/format.h>

#include "base/has.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "debug/kitchen_bot.h"
#include "debug/popup_preview.h"
#include "debug/tree.h"
#include "guide/stories.h"
#include "guide/tutorial_controller.h"
#include "kitchen/avatar_controller.h"
#include "kitchen/kitchen_input.h"
#include "map/locations.h"
#include "outside/surroundings.h"
#include "screens/view_master.h"
#include "tests/kitchen/open_level.h"

namespace game {
namespace {

// Fingers on a phone of 6.1 inches, lying: the stage is as high as its screen, and 160 units are 9 mm.
struct FingersTest : kitchen::OpenLevelTest {
    FingersTest() {
        platform->stage = stage::Stage::make(stage::Stage::standardWidth, 1152);
        platform->device.screenHeight = platform->stage->stageHeight();
        use("finger");
    }
    void use(const char* touchType) const {
        platform->device.touchType = touchType;
        platform->listener({});  // tells the stage
    }

    void enterWithPowerUps() {
        constexpr const char* level = "land003_lvl0022";
        start();
        debug::openLevelsBefore(world(), level);
        for (const char* const held : {"pu_magic_wand", "pu_super_magic_wand", "pu_heart_freeze", "pu_heart_blast"})
            world().scalarUtil->setScalar(held, 1);
        enter(level);
        platform->step(8000);
    }

    static stage::Point middleOf(const stage::DisplayObject& object) {
        const stage::Rect box = object.bounds(*object.stage());
        return {box.x + box.width / 2, box.y + box.height / 2};
    }
    // What a tap there means: a button, or something in the kitchen. Null: nothing
    const stage::DisplayObject* answerAt(stage::Point tap) const {
        const std::shared_ptr<stage::DisplayObject> met = stage().meantAt(tap);
        for (const stage::DisplayObject* each = met.get(); each; each = each->parent()) {
            const auto* const container = dynamic_cast<const stage::Container*>(each);
            if (container && container->knowsPlaces && world().kitchenController->inKitchen()) return kitchen().userControl->objectAt(tap);
            if (each->buttonMode) return each;
        }
        return nullptr;
    }
};

// How large the place is on which a button answers.
struct SizesTest : FingersTest {
    static constexpr double enough = 155;  // they are measured in steps
    // Neighbours leave these 6 to 8 millimetres. Who means the bar, or a row that is cut off, can move the list anywhere.
    static constexpr std::string_view closeTogether[] = {"ui_btn_announce1", "ui_btn_announce2", "btn_checkmark",
                                                         "btn_powerup",      "btn_scroll",       "PREFIX_UPGRADE_3"};
    static constexpr std::string_view closeOnSites[] = {"hud_btn_fuel", "s_gifting_button_request", "s_gifting_button_buy"};
    static constexpr std::string_view together = "ui_btn_pagi_";  // of these any one does

    // From the middle, both ways. More than enough doesn't matter.
    double length(const stage::DisplayObject& button, double across, double down) const {
        constexpr double step = 5;
        const stage::Point middle = middleOf(button);
        double length = 0;
        for (const double way : {-step, step})
            for (int i = 0; length < enough && answerAt({middle.x + across * i * way, middle.y + down * i * way}) == &button; ++i)
                length += step;
        return length;
    }
    double size(const stage::DisplayObject& button) const { return std::min(length(button, 1, 0), length(button, 0, 1)); }

    std::string tooSmall() const { return tooSmallIn(stage()); }
    std::string tooSmallIn(const stage::Container& container) const {
        std::string result;
        for (const auto& child : container.children()) {
            const auto* const inner = dynamic_cast<const stage::Container*>(child.get());
            if (!inner || !inner->visible) continue;
            const bool isMeasured = inner->buttonMode && !base::has(closeTogether, inner->name) &&
                                    !(platform->device.name == "webtouch" && base::has(closeOnSites, inner->name)) &&
                                    !inner->name.starts_with(together) && answerAt(middleOf(*inner)) == inner;
            if (isMeasured && size(*inner) < enough) result += fmt::format("{}: {}\n", debug::pathOf(*inner), size(*inner));
            result += tooSmallIn(*inner);
        }
        return result;
    }
};

struct MapSizesTest : SizesTest, testing::WithParamInterface<const char*> {};

TEST_P(MapSizesTest, AllButtonsOfItAndItsPopupsAnswerOnNineMillimetres) {
    platform->device = *platform::DeviceProfile::named(GetParam());
    platform->device.screenHeight = platform->stage->stageHeight();
    use("finger");
    outside::Surroundings surroundings(*platform);
    start();
    debug::openLevelsBefore(world(), "land001_lvl0008");
    platform->step(3000);
    EXPECT_EQ(tooSmall(), "");
    int opened = 0;
    for (const std::string& name : debug::PopupPreview::names(world())) {
        if (name == "PopupMobileUpdate") continue;  // there is no way around it
        debug::PopupPreview::showNow(world(), name);
        platform->step(2500);
        opened += world().viewMaster->popupShowing();
        EXPECT_EQ(tooSmall(), "") << name;
        while (world().viewMaster->popupShowing()) world().viewMaster->closePopup();
    }
    EXPECT_GT(opened, 40);
    program.reset();
}
INSTANTIATE_TEST_SUITE_P(, MapSizesTest, testing::Values("desktop", "webtouch"));

TEST_F(SizesTest, SoDoThoseOfTheKitchen) {
    enterWithPowerUps();
    EXPECT_EQ(tooSmall(), "");
    constexpr double leastOfFour = 125;  // 7 mm: there is no more room between the pause button and the machines
    for (const char* const name : {"btn_pause", "powerup1", "powerup2", "powerup3", "powerup4"}) {
        const auto button = debug::findVisible(stage(), name);
        ASSERT_TRUE(button) << name;
        EXPECT_GE(size(*button), name == std::string_view("btn_pause") ? enough : leastOfFour) << name;
    }
    debug::PopupPreview::showNow(world(), "PopupPause");
    platform->step(1000);
    EXPECT_EQ(tooSmall(), "");
}

// At the griddle, the leftmost machine, he holds it close to them.
TEST_F(FingersTest, WhoTapsTheChefOrHisDishSpendsNoPowerUp) {
    enterWithPowerUps();
    tap({480, 740});  // eggs
    platform->step(7000);
    tap({290, 750});
    platform->step(1100);
    ASSERT_EQ(kitchen().avatar->getAvatarProducts().size(), 1u);
    const auto& chef = *debug::findVisible(stage(), "avatar");
    const stage::Rect last = debug::findVisible(stage(), "powerup4")->bounds(stage()), area = chef.bounds(stage());
    int close = 0;
    for (double x = area.x; x < last.right() + stage::fingerReach; x += 5)
        for (double y = last.y; y < last.bottom(); y += 5) {
            if (!chef.hitTestPixel({x, y})) continue;
            ++close;
            const auto* const answer = answerAt({x, y});
            EXPECT_FALSE(answer && answer->name.starts_with("powerup")) << x << " " << y;
        }
    EXPECT_GT(close, 0);
}

TEST_F(FingersTest, WhoTapsBesideALineTypesIntoIt) {
    start();
    debug::PopupPreview::showNow(world(), "PopupIncentivizedInvitesRedeemMobile");
    platform->step(2500);
    const auto line = std::dynamic_pointer_cast<stage::TextField>(debug::findVisible(stage(), "txt_incentivized_invites_code"));
    ASSERT_TRUE(line);
    const stage::Rect box = line->bounds(stage());
    for (const double place : {box.y + box.height / 2, box.bottom() + 30}) {
        line->setText("");
        stage().setFocus(nullptr);
        tap({box.x + box.width / 2, place});
        stage().textTyped("ab");
        EXPECT_EQ(line->text(), "ab");
    }
}

// A new player who misses most of what he taps by a little.
struct SlippingTest : FingersTest {
    SlippingTest() { learns = true; }

    // Beside what would take the tap, where nothing else is.
    stage::Point slip(stage::Point aim) {
        constexpr double beside = 20, room = 30;
        use("none");  // only what is met counts
        const stage::DisplayObject* const target = answerAt(aim);
        const auto isFree = [&](stage::Point place) {
            for (const double x : {-room, 0.0, room})
                for (const double y : {-room, 0.0, room})
                    if (const auto* const answer = answerAt({place.x + x, place.y + y}); answer && answer != target) return false;
            return !answerAt(place);
        };
        std::optional<stage::Point> slipped;
        for (const auto& [x, y] : {std::pair{-1, 0}, {1, 0}, {0, 1}, {0, -1}}) {
            stage::Point place = aim;
            while (target && answerAt(place) == target) place = {place.x + x, place.y + y};
            place = {place.x + x * beside, place.y + y * beside};
            if (target && isFree(place)) slipped = place;
        }
        use("finger");
        ++(slipped ? misses : hits);
        return slipped.value_or(aim);
    }
    void tapBeside(const std::string& name) {
        const auto object = debug::findVisible(stage(), name);
        if (object) tap(slip(middleOf(*object)));
    }
    int hits = 0, misses = 0;
};

TEST_F(SlippingTest, WinsThreeLevels) {
    constexpr int longest = 900;  // seconds
    constexpr const char* third = "tut_level_won_land001_lvl0003";
    start();
    debug::KitchenBot bot(world());
    bot.slip = [this](stage::Point aim) { return slip(aim); };
    for (int second = 0; second < longest && values().getPlayerScalar(third) == 0; ++second) {
        for (int frame = 0; frame < 60; ++frame) {
            platform->step(17);
            bot.frame();
        }
        if (world().tutorials->isShowing() || world().kitchenController->playing()) continue;
        if (world().stories->isShowing())
            world().stories->doAndroidFinishStory();
        else if (world().viewMaster->isViewShowing("popupLevelStart", true))
            tapBeside("s_levelstart_play");
        else if (world().viewMaster->popupShowing())
            tapBeside("btn_close");
        else
            tapBeside(world().mapLocations->findLevelBySeq(world().mapLocations->highestLevel())->uid);
    }
    EXPECT_EQ(values().getPlayerScalar(third), 1);
    EXPECT_GT(misses, hits);
}

}  // namespace
}  // namespace game

#include "screens/scalar_display.h"

#include "assets/display_object_factory.h"
#include "clips/control_harness.h"
#include "reel/anim_control.h"
#include "screens_fixture.h"

namespace screens {
namespace {

struct ScalarDisplayTest : ScreensTest {
    std::unique_ptr<ScalarDisplay> display;
    std::shared_ptr<stage::TextField> coins = stage::TextField::make();

    void SetUp() override {
        display = std::make_unique<ScalarDisplay>(game);
        const std::string file = "deploy_ipad1/art/popup/ui_popup_common.art";
        system.dobFactory->addLibrary(stage::Library::read(platform->files->read(platform::Folder::package, file).value(), file));
        system.language = "en_US";
        views.switchView("mapView");
    }
    std::size_t flying() const { return game.popupLayer->childCount(); }
};

TEST_F(ScalarDisplayTest, CountersFollowWhateverChangesTheValue) {
    values.setPlayerScalar("ps_supplies", 4);
    display->connectTextField("ps_supplies", coins, "/30");
    EXPECT_EQ(coins->text(), "4/30");
    display->disconnectTextFields();
    display->connectTextField("ps_supplies", coins);
    values.setPlayerScalar("ps_supplies", 1200);
    EXPECT_EQ(coins->text(), "1,200/30");
}

TEST_F(ScalarDisplayTest, SpendsAndGrantsWithinLimits) {
    values.setPlayerScalar("ps_hardCash", 25);
    EXPECT_EQ(display->changeScalar("ps_hardCash", -10, nullptr, 0), 15);
    EXPECT_EQ(flying(), 1u);
    EXPECT_EQ(display->changeScalar("ps_hardCash", 5, nullptr, 0), 20);
    EXPECT_EQ(flying(), 1u) << "only what is spent";
    EXPECT_EQ(display->changeScalarAdd("ps_hardCash", 5, nullptr, 0), 25);
    EXPECT_EQ(flying(), 2u);
    EXPECT_EQ(display->changeScalar("ps_hardCash", -100, nullptr, 0), 0);
    EXPECT_EQ(display->changeScalar("ps_hardCash", -1, nullptr, 0), 0);
    EXPECT_EQ(flying(), 3u);
    display->changeScalar("ps_special_tokens", -1);
    EXPECT_EQ(flying(), 3u) << "it has no picture";
    values.setPlayerScalar("ps_softCash", 2147483000);
    EXPECT_EQ(display->changeScalarAdd("ps_softCash", 2000000000), 4147483000);
    EXPECT_EQ(display->changeScalar("ps_softCash", -1000, nullptr, 0), 4147482000);

    display->connectTextField("ps_hardCash", coins);
    values.setPlayerScalar("ps_hardCash", 25);
    display->updateScalarText("ps_hardCash", -10);
    EXPECT_EQ(coins->text(), "15");
    EXPECT_EQ(values.getPlayerScalar("ps_hardCash"), 25) << "it only looks like that";

    const auto number = display->showFlyupStacked(-10, "img_cash", {100, 300})->dob;
    EXPECT_EQ(number->parent(), game.popupLayer.get());
    const auto pause = game.animControl->pause();
    platform->step(2100);
    EXPECT_EQ(flying(), 0u);
    EXPECT_EQ(number->parent(), nullptr);
    EXPECT_EQ(number->y, 200);
}

}  // namespace
}  // namespace screens

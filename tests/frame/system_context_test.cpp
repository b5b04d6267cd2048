#include "frame/system_context.h"

#include <gtest/gtest.h>

#include <fstream>

#include "base/encoding.h"
#include "frame/mobile_context.h"
#include "frame/native_dialog_manager.h"
#include "platform/files.h"
#include "tests/frame/fixtures.h"

namespace frame {
namespace {

struct SystemContextTest : testing::Test {
    std::unique_ptr<platform::Platform> platform = platform::Platform::headless();
    SystemContext context{*platform};
    std::string heard;
};

TEST_F(SystemContextTest, ARefreshTellsEverybodyWhoAskedForIt) {
    context.stage->addEventListener(SystemContext::GAME_REFRESH_EVENT, [&] { heard += "refresh "; });
    context.refreshApp(false, [&] {
        heard += "a ";
        context.refreshApp(false, [&] { heard += "later "; });
    });
    context.refreshApp(false, [&] { heard += "b "; });
    context.refreshFinish();
    EXPECT_EQ(heard, "refresh refresh a refresh b ");
    context.refreshFinish();
    context.refreshFinish();
    EXPECT_EQ(heard, "refresh refresh a refresh b later ");
}

TEST_F(SystemContextTest, DialogsHaveTextsOfTheContent) {
    const auto show = [&] {
        context.mobileContext->nativeDialogManager->showNativeDialogCustom("s_title", "s_message", "s_no", [&] { heard += "no "; },
                                                                           {"s_yes", "s_later"}, {[&] { heard += "yes "; }});
    };
    show();
    EXPECT_FALSE(platform->dialogs->current()) << "there is no content yet";
    content::MetaData content(*context.log);
    readStrings(content, {{"s_title", "Leave?"}, {"s_yes", "Yes"}, {"s_no", "No"}, {"s_later", "Later"}});
    context.metaData = &content;
    for (const char* button : {"Yes", "Later", "No"}) {
        show();
        EXPECT_EQ(platform->dialogs->current()->title, "Leave?");
        EXPECT_TRUE(platform->dialogs->press(button));
        platform->step(20);
    }
    EXPECT_EQ(heard, "yes no ");
}

// Those that must be able to say that this very file is missing.
TEST_F(SystemContextTest, DialogsSayTheSameWithoutTheirFile) {
    NativeDialogManager& dialogs = *context.mobileContext->nativeDialogManager;
    const char* const names[] = {"no_connection", "missing_files", "cant_open", "cant_save"};
    std::vector<platform::Dialog> without;
    for (const char* name : names) without.push_back(dialogs.dialog(name));
    std::ifstream file(platform::packageFolder() / "native_dialog.json");
    dialogs.setup(base::parseJson(std::string(std::istreambuf_iterator<char>(file), {})), "en_US");
    for (std::size_t i = 0; i < without.size(); ++i) {
        const platform::Dialog dialog = dialogs.dialog(names[i]);
        EXPECT_EQ(without[i].title + without[i].text, dialog.title + dialog.text);
        EXPECT_EQ(without[i].buttons, dialog.buttons);
    }
}

TEST_F(SystemContextTest, ScriptsStayInTheirFolder) {
    EXPECT_EQ(context.getReelPath("zestoriaCorvane"), "reel/zestoriaCorvane.xml");
    for (const char* name : {"", "../config-app", "a/../../b", "%2e%2e/b", "http://a", "b?c", "a\\b"})
        EXPECT_EQ(context.getReelPath(name), "");
}

TEST_F(SystemContextTest, EffectsLetTapsThrough) {
    std::string order;
    for (const auto& layer : context.topLayer->children()) order += layer->name + " ";
    EXPECT_EQ(order,
              "bgLayer objLayer fxLayer hudLayer popupLayer tutLayer tutCtrlLayer introLayer spinnerLayer introStoryLayer "
              "importantPopupLayer debugLayer ");
    const auto button = stage::Container::make("button");
    button->drawing.rectangle({0, 0, 50, 50}, 0);
    const auto sparkle = stage::Container::make("sparkle");
    sparkle->drawing.rectangle({0, 0, 50, 50}, 0);
    context.playfieldLayer->addChild(button);
    context.fxLayer->addChild(sparkle);
    EXPECT_EQ(platform->stage->objectAt({10, 10}), button);
}

}  // namespace
}  // namespace frame

#include "platform/application.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "platform/device.h"

namespace platform {
namespace {

struct ApplicationTest : testing::Test {
    base::SteppedTime time;
    HeadlessApplication application{time};
    std::string heard;
};

TEST_F(ApplicationTest, GoesToTheBackgroundAndComesBackInTurn) {
    application.activated.add([&] { heard += "up "; });
    application.deactivated.add([&] { heard += "down "; });
    for (const bool focus : {true, false, false, true, true, false}) application.focusChanged(focus);
    EXPECT_EQ(heard, "down up down ");
}

TEST_F(ApplicationTest, QuitsWhenTheLastMessageIsSentButWaitsNotForEver) {
    QuitHold first, second;
    application.quitting.add([&] {
        heard += "saved ";
        first = application.holdQuit();
        second = application.holdQuit();
    });
    application.quit(3);
    application.quit();
    EXPECT_EQ(heard, "saved ");
    first.reset();
    time.step(1999);
    EXPECT_FALSE(application.ended());
    time.step(1);
    EXPECT_TRUE(application.ended());
    HeadlessApplication other(time);
    other.quit();
    EXPECT_TRUE(other.ended());
    EXPECT_EQ(application.exitCode(), 3);
}

TEST_F(ApplicationTest, OpensOnlyWhatBelongsOutside) {
    base::Trace::to([](base::LogLevel, std::string_view) {});
    for (const char* address : {"file:///etc/passwd", "javascript:alert(1)", "/usr/bin/id", "--help", "", "ftp://a", " http://a"})
        EXPECT_FALSE(application.openAddress(address)) << address;
    base::Trace::to({});
    EXPECT_TRUE(application.openAddress("HTTPS://a.example/?q=%20'$(id)"));
    EXPECT_EQ(application.opened, "HTTPS://a.example/?q=%20'$(id)");
    EXPECT_TRUE(application.openAddress("mailto:a@b.example?subject=Zestoria&body=\n\nIch möchte"));
    EXPECT_EQ(application.opened, "mailto:a@b.example?subject=Zestoria&body=%0A%0AIch%20m%C3%B6chte");
}

TEST(Device, KnowsItsFormsAndLanguage) {
    EXPECT_FALSE(DeviceProfile::named("toaster"));
    EXPECT_TRUE(DeviceProfile::named("web")->webVersion);
    DeviceProfile device = *DeviceProfile::named("ios");
    for (const auto& [locale, id] : {std::pair{"de_AT.UTF-8", "de-AT"}, {"pt", "pt"}, {"C.UTF-8", "pt"}, {"", "pt"}}) {
        device.speak(locale);
        EXPECT_EQ(device.localeId, id);
    }
}

TEST(Device, CountsTheLoopbackOnlyForAServerOnThisMachine) {
    NetworkInfo network;
    const auto active = [&] {
        std::string names;
        for (const NetworkInterface& one : network.findInterfaces())
            if (one.active) names += one.name + " ";
        return names;
    };
    const bool withLoopback = active().starts_with("lo ");
    network.setServerIsLocal(false);
    EXPECT_TRUE(withLoopback) << "this machine has none";
    EXPECT_FALSE(active().starts_with("lo "));
    network.force(true);
    EXPECT_NE(active(), "");
    network.force(false);
    EXPECT_EQ(active(), "");
}

}  // namespace
}  // namespace platform

#pragma once
#include <functional>
#include <optional>
#include <string>

#include "assets/asset_groups.h"
#include "map/map_event_handler.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"
#include "social/popup_facebook_connect_feedback.h"
#include "tests/outside/phone_test.h"

namespace social {

using namespace outside;

// A phone whose networks are played by the far side.
struct NetworksTest : PhoneTest {
    ISocialNetworks& social() const { return *world().nativeShell->social; }
    World& people() { return surroundings->world; }
    std::string player() const { return program->context.playerId; }

    void pass(std::int64_t most, const std::function<bool()>& ended) const {
        for (std::int64_t time = 0; time < most && !ended(); time += 100) {
            platform->step(100);
            if (const platform::Dialog* const box = platform->dialogs->current()) platform->dialogs->press(box->buttons.back());
        }
        platform->step(1000);
    }
    // Gives how many answers came.
    int logIn() {
        connected = cancelled = 0;
        social().facebookConnect([this] { ++connected; }, [this] { ++cancelled; });
        pass(130000, [this] { return connected + cancelled > 0; });
        pass(10000, [this] { return !social().isFacebookLoggedIn() || player() == account; });
        return connected + cancelled;
    }
    int logOut() {
        int answers = 0;
        status.reset();
        social().logoutOfFBNetwork([&](SOMAStatus how) { ++answers, status = how; });
        pass(60000, [&] { return answers > 0; });
        pass(10000, [this] { return social().isFacebookLoggedIn() || player() != account; });
        PopupFacebookConnectFeedback::getInstance(world()).close();  // the game has asked whether to come back
        return answers;
    }
    void expectFree(const char* when) const {
        EXPECT_FALSE(world().assetGroups->isShowSpinner()) << when;
        EXPECT_TRUE(world().mapEvents->canClickMap()) << when;
        EXPECT_FALSE(world().resetting) << when;
    }

    const std::string account = "10004471930025518";
    int connected = 0, cancelled = 0;
    std::optional<SOMAStatus> status;
};

}  // namespace social

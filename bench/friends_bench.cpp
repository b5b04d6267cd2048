// The lists of friends and of what they have sent: no frame takes longer than 50 ms while one opens, and none is late while somebody
// scrolls and the faces arrive. Drawing isn't counted.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <functional>

#include "assets/asset_loader.h"
#include "clips/find_child.h"
#include "debug/headless_game.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"
#include "social/isocial_networks.h"
#include "social/popup_message_center.h"
#include "social/popup_social_select_friends.h"

namespace {

constexpr social::SOMASocialNetwork facebook = social::SOMASocialNetwork::FACEBOOK;

// A network with as many friends and messages as wanted. Photos come some frames after they were asked for, as files.
struct Network : social::ISocialNetworks {
    // Fills both lists at once, so that making them isn't part of what is measured later. The file
    // of the photo is read here too and serves for all people.
    Network(frame::SystemContext& context, std::size_t people, std::size_t messages)
        : context_(context), photo_(*context.platform->files->read(platform::Folder::package, "deploy_ipad1/images/img_friend_01.png")) {
        for (std::size_t i = 0; i < people; ++i) friends.push_back(makeUser(i));
        for (std::size_t i = 0; i < messages; ++i) {
            const auto request = std::make_shared<social::SOMARequest>();
            request->requestID = std::to_string(i);
            // Numbers 0, 3, 6 and so on ask for materials, and the others bring gifts: of 7
            // messages, 3 are of the first kind and 4 of the second.
            request->type = i % 3 == 0 ? social::SOMARequestType::MATERIALS : social::SOMARequestType::GIFT;
            request->requestTypeSpecificID = "ps_supplies";
            // The sender has the same ids as the friend with this number, but is an object of its
            // own.
            request->sender = makeUser(i);
            requests.push_back(request);
        }
    }
    static std::shared_ptr<social::SOMAUser> makeUser(std::size_t number) {
        const auto user = std::make_shared<social::SOMAUser>();
        user->gameAccountID = std::to_string(number);
        // Number 7 gets the account 7 and the Facebook id 10007, so the two ids of a person are
        // never equal, and no two people share one.
        user->setUserField(facebook, social::SOMAUserField::USER_ID, "1000" + std::to_string(number));
        user->setUserField(facebook, social::SOMAUserField::FIRST_NAME, "Friend");
        user->setUserField(facebook, social::SOMAUserField::LAST_NAME, std::to_string(number));
        return user;
    }
    bool isFacebookLoggedIn() const override { return true; }
    social::SOMAUsers getFacebookFriendsAsSOMAUsers() const override { return friends; }
    social::SOMARequests getCommunityRequestsArray() const override { return requests; }
    // Answers within the call, since the requests are there from the beginning.
    void getCommunityRequests(Ended ended) override { ended(social::SOMAStatus::SUCCESS); }
    // Goes in three steps: a timer waits, then the first function given to the loader decodes the
    // photo, and the second hands it to whoever asked. Both functions hold the shared picture, so
    // it lives until the last of them is gone. Each call decodes anew, as it would with different
    // faces.
    void getFacebookPhoto(std::string_view, Photo shown) override {
        arriving_.push_back(context_.platform->timers->after(100, [this, shown = std::move(shown)] {
            const auto photo = std::make_shared<stage::Picture>();
            context_.assetLoader->beside([this, photo] { *photo = social::readPhoto(photo_); },
                                         [photo, shown](const std::string&) { shown(*photo); });
        }));
    }

    social::SOMAUsers friends;
    social::SOMARequests requests;

private:
    frame::SystemContext& context_;
    const std::string photo_;
    // One handle for each photo asked for. None is taken out when its photo has come; they go
    // together with the network.
    std::vector<platform::Timers::Timer> arriving_;
};

// Of this thread's own work, whatever else the machine does
double workedMilliseconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    // Seconds and nanoseconds become one number of milliseconds: 2 s and 500,000,000 ns give 2500.
    return static_cast<double>(time.tv_sec) * 1000 + static_cast<double>(time.tv_nsec) / 1000000;
}

// Steps the game and gives the milliseconds of the slowest frame, or 0 if there are no frames.
// What is passed as before runs ahead of each step and within its time, so its work counts as part
// of that frame.
double longestFrame(const debug::HeadlessGame& game, int frames, const std::function<void()>& before = {}) {
    double longest = 0;
    for (int frame = 0; frame < frames; ++frame) {
        const double begin = workedMilliseconds();
        if (before) before();
        game.step();
        longest = std::max(longest, workedMilliseconds() - begin);
    }
    return longest;
}

// Starts a game, puts the made-up network in, opens a list and scrolls it. The two results are
// counters. The time that the library itself reports holds the start of the game as well, so it
// says little about the list.
void measure(benchmark::State& state, std::size_t friends, std::size_t messages, const std::function<void(game::CorvaneContext&)>& open) {
    for (auto _ : state) {
        const debug::HeadlessGame game;
        game.world().dispatcher->dispatchKeyEvent("skip_tutorials");
        game.step(3000);
        Network network(game.world().systemContext, friends, messages);
        // The shell holds a plain pointer. The old one is kept and put back at the end of the
        // iteration, before the network is destroyed; the game, declared earlier, outlives the
        // network.
        auto* const before = std::exchange(game.world().nativeShell->social, &network);
        bool opened = false;
        state.counters["opening ms"] = longestFrame(game, 180, [&] {
            // Opens in the first of the 180 frames only, but inside the measurement. The other 179
            // frames catch what follows, such as photos that arrive.
            if (!std::exchange(opened, true)) open(game.world());
        });
        const auto* const layer = game.world().topLayer.get();
        // Counts the clips of this name below the top layer, which tells how many rows the
        // measured times stand for.
        state.counters["rows"] = static_cast<double>(clips::FindChild::byNameWithDuplicates("s_msg_player_name", layer).size());
        const stage::Point middle{game.platform->stage->stageWidth() / 2, game.platform->stage->stageHeight() / 2};
        game.platform->stage->wheelTurned(middle, 1);  // the art is unpacked, as if it had been drawn
        // One turn of the wheel in each of the 240 frames, against the direction of the turn
        // before.
        state.counters["scrolling ms"] = longestFrame(game, 240, [&] { game.platform->stage->wheelTurned(middle, -1); });
        game.world().nativeShell->social = before;
    }
}

void chooseFriends(benchmark::State& state) {
    // The argument is the number of friends; there are no messages.
    measure(state, static_cast<std::size_t>(state.range(0)), 0,
            [](game::CorvaneContext& world) { social::PopupSocialSelectFriends::show(world, social::SOMARequestType::GIFT, {}); });
}
BENCHMARK(chooseFriends)->Arg(0)->Arg(1)->Arg(7)->Arg(300)->Iterations(1)->Unit(benchmark::kMillisecond);

void readMail(benchmark::State& state) {
    // Here the argument is the number of messages, while the friends stay at seven.
    measure(state, 7, static_cast<std::size_t>(state.range(0)),
            [](game::CorvaneContext& world) { social::PopupMessageCenter::show(world); });
}
BENCHMARK(readMail)->Arg(0)->Arg(1)->Arg(7)->Arg(100)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

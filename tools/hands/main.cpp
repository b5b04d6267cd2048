// A child at the screen: taps, strokes and keys without sense, everywhere in the game, on all kinds of devices. Run it with the
// sanitizers. It prints what it does, and ends with status 1 when something went wrong or led nowhere; the same seed does the same again.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "assets/asset_groups.h"
#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/scalar_util.h"
#include "debug/command_line.h"
#include "debug/kitchen_bot.h"
#include "debug/level_jump.h"
#include "debug/popup_preview.h"
#include "debug/tree.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "outside/surroundings.h"
#include "platform/window.h"
#include "screens/view_master.h"
#include "start/program.h"

namespace {

constexpr std::int64_t second = 1000, minute = 60 * second;
constexpr int longestTurn = 60;  // seconds of real time, for one of the game's

class Hands {
public:
    Hands(int seed, const std::string& device)
        : random_(seed), platform_(debug::openHeadless(anyDevice(device))), surroundings_(std::in_place, *platform_) {
        begin();
    }

    void play(std::int64_t milliseconds) {
        for (const std::int64_t end = now() + milliseconds; now() < end;) {
            if (platform_->application->ended()) startAgain();
            act();
            watch();
        }
    }
    int troubles() const { return troubles_; }

private:
    std::int64_t now() const { return platform_->time->sinceStart() + earlier_; }
    int upTo(int most) { return random_.randomValue(0, most); }
    bool oneIn(int times) { return upTo(times - 1) == 0; }
    template <class T>
    const T& anyOf(const std::vector<T>& list) {
        return list.at(upTo(static_cast<int>(list.size()) - 1));
    }
    template <class... Words>
    void say(const char* format, Words... words) {
        std::printf("%8.2f  ", static_cast<double>(now()) / second);
        std::printf(format, words...);
        std::puts("");
        std::fflush(stdout);
    }
    void complain(const std::string& trouble) {
        ++troubles_;
        say("TROUBLE: %s", trouble.c_str());
    }

    debug::Options anyDevice(const std::string& wished) {
        debug::Options options;
        const std::string any = anyOf<std::string>({"desktop", "android", "ios", "web", "webtouch"});
        options.device = *platform::DeviceProfile::named(wished.empty() ? any : wished);
        options.device.speak(anyOf<std::string>({"en", "de", "es", "fr", "it", "gi"}));
        options.height = 720 + upTo(240);
        return options;
    }

    void pass(std::int64_t milliseconds) {
        alarm(longestTurn + static_cast<unsigned>(milliseconds / second));  // ends the program if the game hangs
        platform_->step(milliseconds);
        if (!program_->context().gameContext) started_ = false;  // the page around it has loaded it anew
    }

    void begin() {
        started_ = false;
        const auto hear = [this](std::string_view key) { started_ = started_ || key == "startup_finished"; };
        const auto listen = [this](std::string_view line) {
            // The session begins anew now and then, a lesson gives up when somebody was quicker than it, the game server gives nobody
            // the progress of somebody else whose accounts are on the phone, and a bundle is no money to the analytics.
            const bool isExpected = base::contains(line, "refresh needed") || base::contains(line, "user is stuck on tutorial") ||
                                    base::contains(line, "server call with status 917") ||
                                    (base::contains(line, "wasn't a scalar") && base::contains(line, "bundle"));
            if (base::contains(line, "!!!") && !isExpected) return complain(std::string(line));
            say("%.*s", static_cast<int>(line.size()), line.data());
        };
        program_ = std::make_unique<start::Program>(*platform_, start::StartOptions{.witness = hear, .complain = listen});
        changedAt_ = now();
    }

    // As after a crash, or when somebody has left the game.
    void startAgain() {
        say("starts again");
        earlier_ = now();
        preview_.reset();
        program_.reset();
        surroundings_.reset();
        const double height = platform_->stage->stageHeight();
        platform_ = platform::Platform::headlessAgain(std::move(platform_), random_.randomValue(1, 1000));
        platform_->stage = stage::Stage::make(stage::Stage::standardWidth, height);
        surroundings_.emplace(*platform_);
        begin();
    }

    game::CorvaneContext& game() const { return *program_->context().gameContext; }

    // From the map each one where it belongs. In the kitchen those that the server can ask for come at any moment.
    void openPopup() {
        const auto& named = game().room<screens::PopupController>().popups;
        std::vector<std::string> names = debug::PopupPreview::names(game());
        std::erase(names, "PopupMobileUpdate");  // there is no way around it
        const std::string name = anyOf(names);
        const bool isOnWay = game().kitchenController->kitchen() || program_->context().assetGroups->isShowSpinner();
        if (isOnWay || !game().viewMaster->isViewShowing("mapView", true)) {
            if (!named.contains(name)) return;
            say("popup %s asked for", name.c_str());
            return game().room<screens::PopupController>().showPopup(name, {}, oneIn(2));
        }
        say("popup %s", name.c_str());
        preview_ = debug::PopupPreview::open(game(), name, anyOf(game().metaData->all<content::LevelsVO>())->uid);
    }

    void act() {
        struct Deed {
            int often;  // of a thousand
            void (Hands::*act)();
            bool inGame = false;  // the start is over
        };
        static constexpr Deed deeds[] = {
            {580, &Hands::tapSomething}, {100, &Hands::tapAnywhere},   {10, &Hands::tapWildly},       {100, &Hands::stroke},
            {80, &Hands::pressKey},      {20, &Hands::turnWheel},      {30, &Hands::answerDialog},    {20, &Hands::lookAway},
            {20, &Hands::happen},        {3, &Hands::sleep},           {2, &Hands::startAgain},       {3, &Hands::beginSession, true},
            {2, &Hands::reload, true},   {5, &Hands::openPopup, true}, {5, &Hands::letBotPlay, true}, {5, &Hands::growRich, true},
        };
        int left = upTo(999);
        const auto* const deed = std::ranges::find_if(deeds, [&](const Deed& one) { return (left -= one.often) < 0; });
        if (deed != std::end(deeds) && (started_ || !deed->inGame)) (this->*deed->act)();
        pass(oneIn(50) ? upTo(20) * second : oneIn(4) ? upTo(2000) : upTo(200));
    }

    void answerDialog() {
        if (!platform_->dialogs->current()) return;
        const platform::Dialog dialog = *platform_->dialogs->current();
        const std::string& button = anyOf(dialog.buttons);
        say("dialog \"%s\": %s", dialog.text.c_str(), button.c_str());
        platform_->dialogs->press(button);
    }

    void beginSession() {
        say("a new session");
        program_->context().dispatcher->dispatchKeyEvent("refresh.needed");
    }

    void reload() {
        say("everything anew");
        started_ = false;
        preview_.reset();
        program_->context().topLayer->dispatchEvent(start::ReloadEvent::RELOAD);
    }

    // Levels are won, too, and open what comes after them.
    void letBotPlay() {
        say("somebody who can cook plays");
        auto bot = std::make_unique<debug::KitchenBot>(game());
        for (const std::int64_t end = now() + upTo(150) * second; now() < end && started_ && platform_->application->inForeground();) {
            pass(17);
            if (!started_) {  // the page has loaded the game anew, and nothing is left that the bot could let go of
                static auto& stranded = *new std::vector<const debug::KitchenBot*>;
                return stranded.push_back(bot.release());
            }
            bot->frame();
            if (oneIn(600)) tap(anywhere());
        }
    }

    void growRich() {
        say("grows rich");
        program_->context().dispatcher->dispatchKeyEvent("skip_tutorials");  // they teach somebody who has nothing yet
        for (const char* const thing :
             {"ps_softCash", "ps_hardCash", "ps_supplies", "ps_star_tokens", "ps_special_tokens", "pu_magic_wand"})
            if (oneIn(2)) game().scalarUtil->setScalar(thing, upTo(1000));
        if (!game().viewMaster->isViewShowing("mapView", true) || game().kitchenController->kitchen()) return;
        if (oneIn(2)) debug::openLevelsBefore(game(), anyOf(game().metaData->all<content::LevelsVO>())->uid);
    }

    // The machine does, for hours.
    void sleep() {
        say("sleeps");
        dynamic_cast<base::SteppedTime&>(*platform_->time).sleep(upTo(100) * 60 * minute);
    }

    // Many times before the game can answer.
    void tapWildly() {
        for (int taps = upTo(8); taps > 0; --taps) {
            const stage::Point place = anywhere();
            platform_->listener(place)->pointerPressed(place);
            const stage::Point end = oneIn(3) ? anywhere() : place;
            platform_->listener(end)->pointerReleased(end);
        }
    }

    stage::Point anywhere() {
        return {static_cast<double>(upTo(2048)), static_cast<double>(upTo(static_cast<int>(platform_->stage->stageHeight())))};
    }

    void tapAnywhere() { tap(anywhere()); }
    void tap(stage::Point place) {
        platform_->listener(place)->pointerMoved(place);
        if (oneIn(3)) pass(17);
        platform_->listener(place)->pointerPressed(place);
        if (!oneIn(5)) pass(oneIn(20) ? upTo(3000) : 17 + upTo(100));
        platform_->listener(place)->pointerReleased(place);
    }

    // What has a name and can be met.
    void gather(const stage::Container& container, std::vector<stage::DisplayObject*>& found) const {
        for (const auto& child : container.children()) {
            if (!child->visible) continue;
            const auto* const inner = dynamic_cast<const stage::Container*>(child.get());
            if (!inner) continue;
            if (!child->name.empty()) found.push_back(child.get());
            gather(*inner, found);
        }
    }
    void tapSomething() {
        std::vector<stage::DisplayObject*> found;
        const std::shared_ptr<stage::Stage> stage = platform_->keyListener();  // what lies on top
        gather(*stage, found);
        for (int attempt = 0; attempt < 30 && !found.empty(); ++attempt) {
            const stage::DisplayObject& object = *anyOf(found);
            const stage::Rect box = object.bounds(*stage);
            const stage::Point middle{box.x + box.width / 2, box.y + box.height / 2};
            const auto hit = stage->objectAt(middle);
            const auto* const container = dynamic_cast<const stage::Container*>(&object);
            if (!hit || !container->contains(*hit) || box.width > 1200) continue;
            say("tap %s", debug::pathOf(object).c_str());
            return tap(middle);
        }
        tap(anywhere());
    }

    void stroke() {
        const stage::Point from = anywhere(), to = anywhere();
        const std::shared_ptr<stage::Stage> held = platform_->listener(from);
        stage::Stage& stage = *held;
        say("stroke from %g %g to %g %g", from.x, from.y, to.x, to.y);
        stage.pointerMoved(from);
        stage.pointerPressed(from);
        const int turns = 1 + upTo(30);
        for (int turn = 1; turn <= turns; ++turn) {
            const double part = static_cast<double>(turn) / turns;
            stage.pointerMoved({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part});
            pass(17);
            if (oneIn(100)) key(stage::keys::back);
        }
        stage.pointerReleased(to);
    }

    void turnWheel() { platform_->keyListener()->wheelTurned(anywhere(), upTo(12) - 6); }

    void pressKey() {
        using namespace stage::keys;
        key(anyOf<int>({back, back, escape, enter, space, 'A' + upTo(25)}));
    }
    void key(int code) {
        say("key %d", code);
        const char32_t character = code >= 'A' && code <= 'Z' ? code + 'a' - 'A' : 0;
        const std::shared_ptr<stage::Stage> stage = platform_->keyListener();
        if (stage->keyPressed(code, character) && code == stage::keys::escape) stage->keyPressed(stage::keys::back, 0);
        stage->keyReleased(code, character);
    }

    // A phone rings, and much else happens to it.
    void happen() {
        std::vector<std::string> words;
        for (const auto& [word, happens] : platform_->happenings)
            if (word != "answer") words.push_back(word);
        if (words.empty()) return;
        const std::string& word = anyOf(words);
        say("%s", word.c_str());
        platform_->happenings.at(word)({});
    }

    void lookAway() {
        say("looks away");
        platform_->application->focusChanged(false);
        pass(oneIn(5) ? upTo(60) * second : upTo(500));
        platform_->application->focusChanged(true);
    }

    // Whoever taps everywhere gets from one view to another sooner or later. Else there is no way out.
    void watch() {
        constexpr std::int64_t patience = 8 * minute;
        const std::string view =
            started_ ? game().viewMaster->getCurrentPopupName() + std::to_string(game().viewMaster->numHarness()) : "start";
        if (view != view_) {
            view_ = view;
            changedAt_ = now();
            say("sees %s", view.c_str());
        } else if (now() - changedAt_ > patience) {
            complain("nothing leads away from " + view);
            platform::savePicture(*platform_, "build/hands_" + std::to_string(getpid()) + ".png");
            startAgain();
        }
    }

    base::Random random_;
    std::unique_ptr<platform::Platform> platform_;
    std::optional<outside::Surroundings> surroundings_;
    std::unique_ptr<start::Program> program_;
    std::shared_ptr<debug::PopupPreview> preview_;
    std::int64_t earlier_ = 0;  // in the runs before this one
    bool started_ = false;
    std::string view_;
    std::int64_t changedAt_ = 0;
    int troubles_ = 0;
};

}  // namespace

int main(int count, char** words) {
    const int seed = count > 1 ? base::parseInt(words[1]) : 0, minutes = count > 2 ? base::parseInt(words[2]) : 30;
    const std::string device = count > 3 ? words[3] : "";
    if (seed < 1 || minutes < 1 || count > 4 || (!device.empty() && !platform::DeviceProfile::named(device))) {
        std::puts(
            "Usage: hands SEED [MINUTES [DEVICE]]    of the game's time, 30 if nothing is said; on any device, or desktop, android, …");
        return 1;
    }
    Hands hands(seed, device);
    hands.play(minutes * minute);
    std::printf("%d troubles\n", hands.troubles());
    return hands.troubles() > 0;
}

#include "outside/phone.h"

#include <algorithm>
#include <cmath>

#include "outside/paint.h"
#include "platform/dialog.h"
#include "platform/mixer.h"
#include "stage/painter.h"

namespace outside {

Phone::Phone(World& world) : world_(world) {
    const std::pair<const char*, std::function<void()>> words[] = {
        {"call", [this] { call(); }},       {"hang up", [this] { hangUp(); }},  {"home", [this] { home(); }},
        {"tasks", [this] { tasks(); }},     {"lock", [this] { lock(); }},       {"return", [this] { returnToGame(); }},
        {"headset", [this] { headset(); }}, {"battery", [this] { battery(); }}, {"other music", [this] { otherMusic(); }},
        {"turn", [this] { turn(); }},       {"menu", [this] { showMenu(); }},
    };
    if (isAndroid())
        world.platform.happenings["special key"] = [this](const auto&) { report("Action.SpecialKeyPress"); };
    else
        world.platform.happenings["silent"] = [this](const auto&) { silent(); };
    // Somebody has tapped an address that leads to the game.
    world.platform.happenings["link"] = [this](const std::vector<std::string>& address) {
        returnToGame();
        if (!address.empty()) world_.platform.application->invoked.call("openUrl", base::Value::List{address[0], "browser"});
    };
    for (const auto& [word, happens] : words) world.platform.happenings[word] = [happens = happens](const auto&) { happens(); };
}

void Phone::report(const std::string& code, const std::string& level) {
    world_.tell("device", {}, [this, code, level] {
        if (const auto extension = listener.lock()) extension->status.call(code, level);
    });
}

void Phone::cover(Cover& cover, Draw draw) {
    if (cover) return;
    platform::Platform& platform = world_.platform;
    const auto stage = stage::Stage::make(platform.stage->stageWidth(), platform.stage->stageHeight());
    (this->*draw)(*stage);
    cover.screen = platform.above.show(stage, platform::Above::Place::device);
    cover.away = platform.application->sendAway();
}

// The other end of the interruption comes with the game's return.
void Phone::call() {
    if (call_) return;
    ++calls_;
    if (const auto extension = listener.lock(); extension && !isAndroid()) extension->status.call("AudioInterruptionBegin", "");
    cover(call_, &Phone::drawCall);
}

void Phone::hangUp() {
    if (!call_) return;
    uncover(call_);
    if (!isAndroid()) report("AudioInterruptionEnd");
}

void Phone::headset() {
    headset_ = !headset_;
    if (isAndroid()) return report("Action.HeadsetUnplugReceived", headset_ ? "false" : "true");
    report(headset_ ? "AudioRouteChange_NewDeviceAvailable" : "AudioRouteChange_OldDeviceUnavailable");
}

void Phone::battery() {
    lowBattery_ = true;
    report(isAndroid() ? "Action.LowBatteryReceived" : "BatteryStatusLow", "15");
    world_.platform.dialogs->show({world_.say("Battery is low"), world_.say("15% of the battery is left."), {world_.say("OK")}, {}});
}

void Phone::silent() {
    silent_ = !silent_;
    obeySwitch();
}

void Phone::obeySwitch() const {
    if (auto* const mixer = dynamic_cast<platform::Mixer*>(world_.platform.sound.get())) mixer->silence(silent_ && ambient_);
}

// The player holds the phone the other way round. For him the picture stands on its head, until it has followed.
void Phone::turn() {
    constexpr std::int64_t whole = 450;
    if (!turns_) return;
    platform::Platform& platform = world_.platform;
    const double width = platform.stage->stageWidth(), height = platform.stage->stageHeight();
    const auto stage = stage::Stage::make(width, height);
    stage->drawing.rectangle({0, 0, width, height}, 0x000000);
    const auto screen = stage::Container::make("screen");
    const auto picture = photograph(true);
    picture->x = -width / 2;
    picture->y = -height / 2;
    screen->addChild(picture);
    screen->x = width / 2;
    screen->y = height / 2;
    screen->rotation = 180;
    stage->addChild(screen);
    stage->addEventListener(stage::events::enterFrame, [screen = screen.get()] { screen->rotation *= 0.8; });
    turning_ = platform.above.show(stage, platform::Above::Place::device);
    upright_ = platform.deviceTimers->after(whole, [this] { turning_ = nullptr; });
}

std::shared_ptr<stage::Bitmap> Phone::photograph(bool all) const {
    const stage::Stage& game = *world_.platform.stage;
    const stage::Matrix half = stage::Matrix::scaling(0.5, 0.5);
    const auto pixels =
        std::make_shared<stage::Pixels>(static_cast<int>(game.stageWidth() / 2), static_cast<int>(game.stageHeight() / 2), 0xff000000);
    stage::drawInto(*pixels, game, half);
    if (all)
        for (const auto& above : world_.platform.above.stages()) stage::drawInto(*pixels, *above, half);
    return stage::Bitmap::make(stage::Picture::whole(pixels, 0.5));
}

void Phone::drawBar(stage::Stage& stage, stage::Argb colour) const {
    const double width = stage.stageWidth();
    stage.addChild(paint::words(paint::clock(world_.platform), {.size = 34, .colour = colour, .bold = true, .align = stage::Align::left},
                                48, 20, 300));
    stage.drawing.border({width - 116, 28, 60, 30}, colour, 4, 1, 9);
    stage.drawing.rectangle({width - 52, 37, 6, 12}, colour, 1, 3);
    stage.drawing.rectangle({width - 109, 35, lowBattery_ ? 8.0 : 42.0, 16}, lowBattery_ ? paint::red : colour, 1, 4);
}

void Phone::drawCall(stage::Stage& stage) {
    const double width = stage.stageWidth(), height = stage.stageHeight(), middle = width / 2;
    const base::Value& friends = world_.people["friends"];
    const base::Value& caller = friends[static_cast<std::size_t>(calls_ * 5) % std::max<std::size_t>(friends.size(), 1)];
    stage.drawing.rectangle({0, 0, width, height}, 0x16324a);
    stage.drawing.ellipse({middle - 900, height * 0.3 - 900, 1800, 1800}, 0x2a5675, 0.5);
    drawBar(stage, 0xffffff);
    const double face = 360, top = height * 0.17;
    stage.drawing.ellipse({middle - face / 2 - 14, top - 14, face + 28, face + 28}, 0xffffff, 0.25);
    stage.addChild(paint::picture(world_.platform, caller["portrait"].text(), {middle - face / 2, top, face, face}, true));
    stage.addChild(paint::words(caller["first_name"].text() + " " + caller["last_name"].text(),
                                {.size = 84, .colour = 0xffffff, .bold = true}, 0, top + face + 40, width));
    stage.addChild(paint::words(world_.say("is calling …"), {.size = 44, .colour = 0xcfe0ec}, 0, top + face + 150, width));
    const double button = 320, high = 140, y = height - high - 150;
    for (const auto& [label, x, colour] :
         {std::tuple{"Decline", middle - 400, paint::red}, {"Talk", middle + 400 - button, paint::green}}) {
        stage.addChild(paint::button(world_.say(label), {x, y, button, high}, colour, high / 2,
                                     {.size = 44, .colour = 0xffffff, .bold = true}, [this] { hangUp(); }));
    }
}

void Phone::drawHome(stage::Stage& stage) {
    const double width = stage.stageWidth(), height = stage.stageHeight();
    stage.drawing.rectangle({0, 0, width, height}, 0x2f5d8c);
    stage.drawing.ellipse({-500, height * 0.45, 1700, 1700}, 0x3f78ad, 0.7);
    stage.drawing.ellipse({width * 0.45, height * 0.6, 1900, 1900}, 0x27507a, 0.8);
    drawBar(stage, 0xffffff);
    struct Program {
        const char *name, *icon;
        stage::Argb face;
    };
    constexpr Program programs[] = {
        {"Zestoria", "img_window_icon", 0xffffff}, {"Phone", "img_phone_phone", 0xd9f7e0}, {"Mail", "img_phone_mail", 0xd8ecff},
        {"Photos", "img_phone_photos", 0xfff0d6},  {"Maps", "img_phone_maps", 0xe2f6d4},   {"Music", "img_phone_music", 0xffdfe6},
        {"Notes", "img_phone_notes", 0xfff6cc},    {"Clock", "img_phone_clock", 0xe9e4ff},
    };
    const double size = 200, gapX = (width - 4 * size) / 5, gapY = 120, edge = 10;
    const double top = (height - 2 * size - gapY - 60) / 2;
    for (int i = 0; i < 8; ++i) {
        const Program& program = programs[i];
        const double x = gapX + (i % 4) * (size + gapX), y = top + (i / 4) * (size + gapY);
        const auto icon = paint::button(program.name, {x, y, size, size}, program.face, 46, [this, i] {
            if (i == 0) uncover(home_);
        });
        icon->addChild(paint::picture(world_.platform, program.icon, {edge, edge, size - 2 * edge, size - 2 * edge}));
        stage.addChild(icon);
        stage.addChild(paint::words(world_.say(program.name), {.size = 34, .colour = 0xffffff}, x - 60, y + size + 14, size + 120));
    }
}

// The card shows the game as it was left. Without it the program ends.
void Phone::drawTasks(stage::Stage& stage) {
    const double width = stage.stageWidth(), height = stage.stageHeight(), part = 0.6;
    stage.drawing.rectangle({0, 0, width, height}, 0x23232a);
    drawBar(stage, 0xffffff);
    const stage::Rect area{width * (1 - part) / 2, height * (1 - part) / 2 + 20, width * part, height * part};
    stage.addChild(paint::words("Zestoria", {.size = 40, .colour = 0xffffff, .bold = true}, area.x, area.y - 80, area.width));
    const auto card = paint::button("card", area, 0, 40, [this] { uncover(tasks_); });
    const auto picture = photograph(false);
    picture->scaleX = picture->scaleY = part;
    card->addChild(picture);
    stage.addChild(card);
    stage.addChild(paint::button(world_.say("Close"), {width / 2 - 130, area.y + area.height + 36, 260, 90}, 0x45454f, 45,
                                 {.size = 38, .colour = 0xffffff, .bold = true}, [this] { world_.platform.application->quit(); }));
}

void Phone::drawLock(stage::Stage& stage) {
    const double width = stage.stageWidth(), height = stage.stageHeight();
    stage.drawing.rectangle({0, 0, width, height}, 0x0f1420);
    stage.drawing.ellipse({width * 0.2, height * 0.55, 1700, 1700}, 0x1d3350, 0.9);
    stage.addChild(paint::words(paint::clock(world_.platform), {.size = 230, .colour = 0xffffff, .bold = true}, 0, height * 0.2, width));
    stage.addChild(paint::button(world_.say("Unlock"), {width / 2 - 210, height - 230, 420, 110}, 0x33445f, 55,
                                 {.size = 42, .colour = 0xffffff}, [this] { uncover(lock_); }));
}

void Phone::drawSettings(stage::Stage& stage) {
    const double width = stage.stageWidth(), left = width * 0.2, room = width * 0.6;
    stage.removeChildren();
    stage.drawing.clear();
    stage.drawing.rectangle({0, 0, width, stage.stageHeight()}, paint::light);
    drawBar(stage, paint::dark);
    const auto title = paint::words(world_.say("Settings"), {.size = 72, .bold = true, .align = stage::Align::left}, left, 130, room);
    stage.addChild(title);
    stage.drawing.rectangle({left, 270, room, 300}, 0xffffff, 1, 36);
    stage.addChild(paint::picture(world_.platform, "img_window_icon", {left + 36, 306, 88, 88}));
    stage.addChild(paint::words("Zestoria", {.size = 44, .bold = true, .align = stage::Align::left}, left + 150, 322, room));
    stage.drawing.rectangle({left + 36, 420, room - 72, 2}, 0xdcdce2);
    stage.addChild(paint::words(world_.say("Notifications"), {.size = 42, .align = stage::Align::left}, left + 36, 468, room));
    const bool on = mayNotify();
    const auto choice =
        paint::button("notifications", {left + room - 176, 456, 140, 80}, on ? paint::green : 0xc9c9d1, 40, [this, &stage, on] {
            world_.kept().set("notifications", on ? "denied" : "granted");
            drawSettings(stage);
        });
    choice->drawing.ellipse({on ? 66.0 : 6.0, 6, 68, 68}, 0xffffff);
    stage.addChild(choice);
    stage.addChild(paint::button(world_.say("Back to Zestoria"), {left, 630, room, 110}, 0xffffff, 36,
                                 {.size = 42, .colour = paint::blue, .bold = true}, [this] { uncover(settings_); }));
}

void Phone::showMenu() {
    if (menu_) return void(menu_ = nullptr);
    platform::Platform& platform = world_.platform;
    const double width = platform.stage->stageWidth(), height = platform.stage->stageHeight(), panel = 460;
    const auto stage = stage::Stage::make(width, height);
    const auto box = stage::Container::make("phone_menu");
    std::vector<std::string> labels;
    for (const auto& [word, happens] : platform.happenings)
        if (word != "menu" && word != "answer" && word != "link") labels.push_back(word);
    const double row = std::min(104.0, (height - 190) / static_cast<double>(labels.size()));
    box->x = width - panel - 24;
    box->y = 24;
    box->drawing.rectangle({0, 0, panel, 110 + row * static_cast<double>(labels.size()) + 16}, 0x1d1b20, 0.88, 40);
    box->addChild(paint::words(world_.say("What happens now?"), {.size = 36, .colour = 0xffffff, .bold = true}, 0, 32, panel));
    double y = 104;
    for (const std::string& word : labels) {
        std::string label = word;
        label[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(label[0])));
        box->addChild(
            paint::button(world_.say(label), {24, y, panel - 48, row - 12}, 0x3a3742, 26, {.size = 36, .colour = 0xffffff}, [this, word] {
                menu_ = nullptr;
                world_.platform.happenings.at(word)({});
            }));
        y += row;
    }
    stage->addChild(box);
    menu_ = platform.above.show(stage, platform::Above::Place::device, platform::Above::Takes::whatMeetsIt);
}

}  // namespace outside

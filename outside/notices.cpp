#include "outside/notices.h"

#include <algorithm>
#include <utility>

#include "outside/paint.h"

namespace outside {

Notices::Notices(World& world, Phone& phone) : world_(world), phone_(phone) {
    clock_ = world.platform.deviceTimers->every(1000, [this] { lookAtClock(); });
    // Nobody wants to wait for an hour to see one.
    world.platform.happenings["reminder"] = [this](const auto&) {
        base::Value::List reminders = waiting().items();
        if (reminders.empty())
            return world_.platform.dialogs->show(
                {world_.say("No reminder is waiting"),
                 world_.say("There is one when Zestoria may send notifications and you leave it with less than full energy."),
                 {world_.say("OK")},
                 {}});
        reminders.front() = reminders.front().copy();
        reminders.front().set("at", 0);
        keep(reminders);
        lookAtClock();
    };
    // The makers of the game have sent something. Another word is what it holds.
    world.platform.happenings["present"] = [this](const std::vector<std::string>& what) {
        bringPresent(what.empty() ? R"({"ps_hardCash":3})" : what[0]);
    };
}

void Notices::bringPresent(const std::string& rewards) {
    if (!phone_.mayNotify())
        return world_.platform.dialogs->show({world_.say("No message comes"),
                                              world_.say("Zestoria may not send notifications yet. It asks for them after some levels."),
                                              {world_.say("OK")},
                                              {}});
    show(world_.say("A present is waiting for you in Zestoria."),
         [this, rewards] { world_.tell("present", rewards, [this](const base::Value& value) { handOver(value.text()); }); });
}

void Notices::handOver(const std::string& present) {
    if (const auto push = listener_.lock())
        push->status.call("launchedFromNotification", present);
    else
        present_ = present;
}

void Notices::opened(const std::shared_ptr<Push>& push) {
    listener_ = push;
    if (present_.empty()) return;
    world_.tell("launchedFromNotification", std::exchange(present_, {}), [this](const base::Value& value) { handOver(value.text()); });
}

std::string Notices::schedule(std::string_view text, std::int64_t seconds) {
    platform::Store& kept = world_.kept();
    const std::int64_t number = kept.get("lastReminder").toInt64() + 1;
    kept.set("lastReminder", number);
    base::Value::List reminders = waiting().items();
    const std::string id = "reminder" + std::to_string(number);
    reminders.push_back(base::Value::record({{"id", id}, {"text", text}, {"at", world_.platform.time->sinceEpoch() + seconds * 1000}}));
    keep(reminders);
    return id;
}

void Notices::cancel(std::string_view id) {
    base::Value::List reminders = waiting().items();
    if (std::erase_if(reminders, [&](const base::Value& one) { return one["id"].text() == id; }) > 0) keep(reminders);
}

void Notices::lookAtClock() {
    const std::int64_t now = world_.platform.time->sinceEpoch();
    base::Value::List reminders = waiting().items();
    const auto due = std::find_if(reminders.begin(), reminders.end(), [&](const base::Value& one) { return one["at"].toInt64() <= now; });
    if (due == reminders.end()) return;
    const std::string text = (*due)["text"].text();
    reminders.erase(due);
    keep(reminders);
    if (phone_.mayNotify()) show(text);
}

// It slides in, stays for a while, and leads to the game.
void Notices::show(std::string_view text, base::Callback<void()> tapped) {
    constexpr std::int64_t visible = 6000;
    constexpr double room = 1100, icon = 104;
    platform::Platform& platform = world_.platform;
    const auto stage = stage::Stage::make(platform.stage->stageWidth(), platform.stage->stageHeight());
    const auto words = paint::words(text, {.size = 38, .align = stage::Align::left}, icon + 72, 70, room - icon - 110);
    const double height = std::max(icon + 56, 70 + words->fieldHeight() + 26);
    const auto card =
        paint::button("notice", {(platform.stage->stageWidth() - room) / 2, -height - 20, room, height}, paint::light, 44, [this, tapped] {
            shown_ = nullptr;
            phone_.returnToGame();
            tapped();
        });
    card->drawing.clear();
    card->drawing.rectangle({-6, 4, room + 12, height + 8}, 0x000000, 0.18, 50);
    card->drawing.rectangle({0, 0, room, height}, paint::light, 1, 44);
    card->addChild(paint::picture(platform, "img_window_icon", {32, 28, icon, icon}));
    card->addChild(
        paint::words("Zestoria", {.size = 32, .colour = paint::grey, .bold = true, .align = stage::Align::left}, icon + 72, 24, 500));
    card->addChild(words);
    stage->addChild(card);
    stage->addEventListener(stage::events::enterFrame, [card = card.get()] { card->y += (24 - card->y) * 0.16; });
    shown_ = platform.above.show(stage, platform::Above::Place::device, platform::Above::Takes::whatMeetsIt);
    showsFor_ = platform.deviceTimers->after(visible, [this] { shown_ = nullptr; });
}

Push::~Push() { world_.platform.dialogs->withdraw(asked_); }

// Messages reach a program in the background, too.
void Push::report(const char* code, const std::string& level) {
    world_.tell(*world_.platform.deviceTimers, code, level,
                base::guarded(this, [this, code](const base::Value& value) { status.call(code, value.text()); }));
}

base::Value Push::call(std::string_view function, const base::Value::List& arguments) {
    if (function == "schedule") report("notificationScheduled", notices_.schedule(arguments.at(1).text(), arguments.at(2).toInt64()));
    if (function == "cancel") {
        notices_.cancel(arguments.at(0).text());
        report("notificationCancelled", arguments.at(0).text());
    }
    if (function == "subscribe") subscribe();
    return world_.now(function);
}

// The system asks once. After that only its settings page can change the answer.
void Push::subscribe() {
    const auto answer = [this](bool allowed) { allowed ? report("token", "<7e57 7e57 7e57 7e57>") : report("status", "denied"); };
    if (world_.kept().has("notifications")) return answer(phone_.mayNotify());
    asked_ = [this, answer](int button) {
        world_.kept().set("notifications", button == 0 ? "denied" : "granted");
        answer(button != 0);
    };
    world_.platform.dialogs->show({world_.say("“Zestoria” would like to send you notifications"),
                                   world_.say("They may include alerts, sounds and badges. Your phone's settings can change that."),
                                   {world_.say("Don't allow"), world_.say("Allow")},
                                   asked_});
}

}  // namespace outside

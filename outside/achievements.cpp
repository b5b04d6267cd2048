#include "outside/achievements.h"

#include <algorithm>

#include "base/has.h"
#include "outside/paint.h"

namespace outside {
namespace {

constexpr const char* kept = "achievements";

}  // namespace

Achievements::Achievements(World& world, Notices& notices) : world_(world), notices_(notices) {
    world.platform.happenings[kept] = [this](const auto&) { show(); };
}

bool Achievements::isEarned(const std::string& key) const { return base::has(world_.kept().get(kept).items(), base::Value(key)); }

void Achievements::unlock(const base::Value& key) {
    if (isEarned(key.text())) return;
    base::Value earned = world_.kept().get(kept);
    world_.kept().set(kept, earned.push(key));
    notices_.show(world_.say("Achievement") + ": " + world_.say(world_.people[kept][key.textView()]));
}

void Achievements::show() {
    const stage::Stage& game = *world_.platform.stage;
    const auto stage = stage::Stage::make(game.stageWidth(), game.stageHeight());
    draw(*stage);
    stage->addEventListener(stage::events::keyDown, [this](stage::Event& event) {
        if (event.keyCode != stage::keys::back && event.keyCode != stage::keys::escape) return;
        event.preventDefault();
        page_ = nullptr;
    });
    page_ = world_.platform.above.show(stage);
}

// In two columns, each as high as the screen allows.
void Achievements::draw(stage::Stage& stage) {
    const double width = stage.stageWidth(), height = stage.stageHeight(), edge = 60, gap = 20, top = 190, size = 96;
    stage.drawing.rectangle({0, 0, width, height}, paint::light);
    const auto& all = world_.people[kept].entries();
    const auto count = std::ranges::count_if(all, [this](const auto& one) { return isEarned(one.first); });
    const std::string title = world_.say("Achievements") + ": " + std::to_string(count) + " / " + std::to_string(all.size());
    stage.addChild(paint::words(title, {.size = 64, .bold = true, .align = stage::Align::left}, edge, 40, width / 2));
    stage.addChild(
        paint::words(world_.say("Test network"), {.size = 32, .colour = paint::grey, .align = stage::Align::left}, edge, 122, width / 2));
    stage.addChild(paint::cross({width - edge - size, 48, size, size}, [this] { page_ = nullptr; }));

    const std::size_t rows = (all.size() + 1) / 2;
    const double room = (width - 2 * edge - gap) / 2, row = (height - top - 30) / static_cast<double>(rows), medal = row - 44;
    std::size_t place = 0;
    for (const auto& [key, name] : all) {
        const double x = edge + static_cast<double>(place / rows) * (room + gap), y = top + static_cast<double>(place % rows) * row;
        const bool earned = isEarned(key);
        stage.drawing.rectangle({x, y, room, row - 14}, 0xffffff, earned ? 1 : 0.55, 26);
        stage.drawing.ellipse({x + 20, y + 15, medal, medal}, earned ? 0xf2b01e : 0xc9c9d1);
        stage.drawing.ellipse({x + 20 + medal / 4, y + 15 + medal / 4, medal / 2, medal / 2}, earned ? 0xffe38a : 0xe2e2e8);
        const auto words =
            paint::words(world_.say(name), {.size = 36, .colour = earned ? paint::dark : paint::grey, .align = stage::Align::left},
                         x + medal + 44, 0, room - medal - 60);
        words->y = y + (row - 14 - words->fieldHeight()) / 2;
        stage.addChild(words);
        ++place;
    }
}

}  // namespace outside

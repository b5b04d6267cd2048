#include "outside/ads.h"

#include <algorithm>

#include "outside/paint.h"

namespace outside {

using namespace std::string_literals;

base::Value Ads::call(std::string_view function, const base::Value::List&) {
    if (function == "loadInterstitial")
        world_.tell(function, isOnline() ? "interstitialReady" : "interstitialLoadFailed",
                    base::guarded(this, [this](const base::Value& event) { status.call(event.text(), ""); }), 500);
    if (function == "showInterstitial") show(false);
    if (function == "showRewardedVideo") show(true);
    return world_.now(function, function == "isRewardedVideoAvailable" ? base::Value(isOnline()) : base::Value());
}

bool Ads::isOnline() const {
    const auto interfaces = world_.platform.network.findInterfaces();
    return std::any_of(interfaces.begin(), interfaces.end(), [](const auto& one) { return one.active; });
}

void Ads::show(bool film) {
    constexpr int pageLength = 5, filmLength = 8;  // seconds
    if (page_) return;
    film_ = film;
    secondsLeft_ = film ? filmLength : pageLength;
    const platform::Platform& platform = world_.platform;
    const auto stage = stage::Stage::make(platform.stage->stageWidth(), platform.stage->stageHeight());
    draw(*stage);
    stage->addEventListener(stage::events::keyDown, [this](stage::Event& event) {
        if (event.keyCode != stage::keys::back && event.keyCode != stage::keys::escape) return;
        event.preventDefault();
        if (film_ || secondsLeft_ == 0) close();
    });
    page_ = world_.platform.above.show(stage);
    clockTimer_ = platform.timers->every(1000, [this] { tick(); });
    report("Opened");
    if (film_) report("Started");
}

void Ads::tick() {
    if (secondsLeft_ == 0) return;
    --secondsLeft_;
    drawClock();
    if (secondsLeft_ > 0 || !film_) return;
    report("Ended");
    report("Rewarded");
}

void Ads::close() {
    clockTimer_.stop();
    page_ = nullptr;
    clock_ = nullptr;
    report("Closed");
}

void Ads::draw(stage::Stage& stage) {
    const base::Value& all = world_.people["advertisements"];
    const base::Value& ad = all[static_cast<std::size_t>(shown_++) % std::max<std::size_t>(all.size(), 1)];
    const double width = stage.stageWidth(), height = stage.stageHeight();
    stage.drawing.rectangle({0, 0, width, height}, 0x201008);
    const double tall = width * 0.75, crop = (tall - height) * 0.45;
    const auto picture = paint::picture(world_.platform, ad["picture"].text(), {-width / 2, -tall / 2, width, tall});
    picture->x = width / 2;
    picture->y = tall / 2 - crop;
    stage.addChild(picture);
    if (film_)
        stage.addEventListener(stage::events::enterFrame, [picture = picture.get()] { picture->scaleX = picture->scaleY += 0.0002; });

    const double room = 1240, left = (width - room) / 2, top = height - 266;
    const auto panel = stage::Container::make("words");
    panel->drawing.rectangle({left - 8, top - 8, room + 16, 246}, 0x4a1f0d, 1, 58);
    panel->drawing.rectangle({left, top, room, 230}, 0xfff7e6, 1, 50);
    const auto title = stage::TextField::make(
        world_.say(ad["title"]), {.font = "Game Title", .size = 86, .colour = 0xffffff, .align = stage::Align::centre, .outline = 0.085});
    title->setField({left, top + 14, room, 120});
    const auto line = stage::TextField::make(world_.say(ad["line"]),
                                             {.font = "Game Words", .size = 48, .colour = 0x6b3417, .align = stage::Align::centre});
    line->setField({left, top + 136, room, 80});
    panel->addChild(title);
    panel->addChild(line);
    stage.addChild(panel);

    const auto label = stage::Container::make("label");
    label->drawing.rectangle({32, 32, 560, 64}, 0x000000, 0.45, 32);
    label->addChild(paint::words(world_.say("Test network: a made-up advertisement"), {.size = 28, .colour = 0xffffff}, 40, 46, 544));
    stage.addChild(label);
    clock_ = stage::Container::make("clock");
    stage.addChild(clock_);
    drawClock();
}

// Counts down, and becomes a cross. A film can be left at any time.
void Ads::drawClock() {
    const double size = 104, right = world_.platform.stage->stageWidth() - 32;
    clock_->removeChildren();
    clock_->drawing.clear();
    if (secondsLeft_ == 0 || film_) clock_->addChild(paint::cross({right - size, 32, size, size}, [this] { close(); }));
    const std::string words = secondsLeft_ > 0 ? (film_ ? world_.say("Reward in") + " "s : ""s) + std::to_string(secondsLeft_)
                              : film_          ? world_.say("The reward is yours")
                                               : ""s;
    if (words.empty()) return;
    const double pill = film_ ? 560 : size, x = right - pill - (film_ ? size + 20 : 0);
    clock_->drawing.rectangle({x, 32, pill, size}, film_ && secondsLeft_ == 0 ? paint::green : 0x000000,
                              film_ && secondsLeft_ == 0 ? 1 : 0.55, size / 2);
    const auto text = paint::words(words, {.size = 42, .colour = 0xffffff, .bold = true}, x, 0, pill);
    text->y = 32 + (size - text->fieldHeight()) / 2;
    clock_->addChild(text);
}

}  // namespace outside

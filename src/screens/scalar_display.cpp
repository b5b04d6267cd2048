#include "screens/scalar_display.h"

#include "assets/font_manager.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "clips/control_harness.h"
#include "clips/recyclable.h"
#include "clips/view_utils.h"
#include "commands/player_values.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/floaters.h"
#include "screens/view_master.h"

namespace screens {
namespace {

// Whole numbers, from one to another.
class Count : public reel::Tween<Count> {
public:
    std::function<void(double)> show;

private:
    void apply() override { show(base::roundHalfUp(value())); }
    void waiting() override {}
};

}  // namespace

ScalarDisplay::ScalarDisplay(game::CorvaneContext& context) : context_(context) {
    context.dispatcher->addKeyListener("scalar_updated", base::on<&ScalarDisplay::valueChanged>(this));
}

std::string ScalarDisplay::getResourceImageId(std::string_view key) {
    static constexpr std::pair<std::string_view, const char*> pictures[] = {
        {"ps_softCash", "img_coin"}, {"ps_hardCash", "img_cash"}, {"ps_supplies", "img_supplies"}, {"ps_star_tokens", "img_star_ticket"}};
    for (const auto& [resource, picture] : pictures)
        if (resource == key) return picture;
    return {};
}

std::string ScalarDisplay::getResourceDescription(std::string_view key) const {
    return getResourceImageId(key).empty() ? std::string() : context_.systemContext.text("s_" + std::string(key));
}

std::string ScalarDisplay::formatted(double value) const { return context_.viewMaster->getNumberFormatter().number(value); }

std::int64_t ScalarDisplay::valueAfter(std::string_view key, std::int32_t change, std::int32_t least) const {
    return std::max<std::int64_t>(least, base::toInt64(context_.playerDataPersistence->getPlayerScalar(key)) + change);
}

std::int64_t ScalarDisplay::changeScalar(std::string_view key, std::int32_t amount, const stage::DisplayObject* source, std::int32_t least,
                                         bool updateTf) {
    return change(key, amount, least, {amount, updateTf && amount < 0 ? getResourceImageId(key) : "", source});
}
std::int64_t ScalarDisplay::changeScalarAdd(std::string_view key, std::int32_t amount, const stage::DisplayObject* source,
                                            std::int32_t least, bool updateTf) {
    return change(key, amount, least, {amount, updateTf && amount > 0 ? getResourceImageId(key) : "", source});
}

std::int64_t ScalarDisplay::change(std::string_view key, std::int32_t amount, std::int32_t least, const Flyup& flyup) {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const std::int64_t now = valueAfter(key, amount, least);
    if (now == base::toInt64(values.getPlayerScalar(key))) return now;
    values.setPlayerScalar(key, now);
    updateTextField(key, {}, flyup);
    return now;
}

void ScalarDisplay::updateScalarText(std::string_view key, std::int32_t change, const stage::DisplayObject* source, std::int32_t least) {
    const std::int64_t then = valueAfter(key, change, least);
    if (then == base::toInt64(context_.playerDataPersistence->getPlayerScalar(key))) return;
    updateTextField(key, then, {change, change < 0 ? getResourceImageId(key) : "", source});
}

void ScalarDisplay::connectTextField(std::string_view key, const std::shared_ptr<stage::TextField>& field, std::string_view postfix) {
    if (!field) return;
    assets::FontManager::setFontTextField(field.get());
    if (!postfix.empty()) postfixes_.insert_or_assign(std::string(key), std::string(postfix));
    const auto known = postfixes_.find(key);
    Counter& counter = counters_[std::string(key)];
    if (counter.run) counter.run->destroy(this);
    counter = {field, known == postfixes_.end() ? "" : known->second};
    show(counter, context_.playerDataPersistence->getPlayerScalar(key));
}

void ScalarDisplay::show(Counter& counter, double value) const {
    counter.shown = value;
    const auto field = counter.field.lock();
    if (!field) return;
    field->setText(formatted(value) + counter.postfix);
    ClipTexts::resizeTextInField(*field);
}

void ScalarDisplay::run(Counter& counter, double value) const {
    if (const auto before = std::exchange(counter.run, nullptr)) before->destroy(this);
    const auto field = counter.field.lock();
    if (!field || !field->stage() || value == counter.shown) return show(counter, value);
    counter.run = context_.pauseAnimControl->attachAnimList(this, field);
    Count::make(*counter.run, counter.shown, value, {.dur = 400, .easing = reel::EASE_OUT})->show = [this, &counter](double now) {
        show(counter, now);
    };
}

base::Hold ScalarDisplay::keepStill(std::string_view key) {
    const auto moves = [this, key = std::string(key)](bool held) {
        if (!held) updateTextField(key);
    };
    return still_.try_emplace(std::string(key), moves).first->second.hold();
}

void ScalarDisplay::valueChanged(const std::string&, const base::Value& change) {
    const std::string key = change["uid"].text();
    const auto still = still_.find(key);
    if (still == still_.end() || !still->second.held()) updateTextField(key);
}

void ScalarDisplay::updateTextField(std::string_view key, std::optional<double> value, const Flyup& flyup) {
    const auto counter = counters_.find(key);
    if (counter != counters_.end()) run(counter->second, value ? *value : context_.playerDataPersistence->getPlayerScalar(key));
    if (flyup.icon.empty()) return;
    constexpr stage::Point middle{380, 280};
    const stage::Rect from = flyup.source ? flyup.source->bounds(*context_.topLayer) : stage::Rect{middle.x, middle.y};
    showFlyup(flyup.change, flyup.icon, {from.x, from.y}, flyup.wait, true, flyup.textColor);
}

std::shared_ptr<reel::AnimList> ScalarDisplay::rise(const std::shared_ptr<stage::DisplayObject>& object, std::int64_t wait, bool up,
                                                    std::int64_t untilFade) const {
    constexpr std::int64_t dur = 2000;
    constexpr double way = 100;
    const auto list = context_.pauseAnimControl->attachAnimList(object.get(), object);
    reel::Path::make(*list, {object->x, object->y + (up ? -way : way)}, {.wait = wait, .dur = dur});
    reel::Fade::make(*list, 1, 0, {.wait = wait + untilFade, .dur = dur - untilFade, .killDob = true});
    return list;
}

std::shared_ptr<reel::AnimList> ScalarDisplay::showFlyup(std::int32_t change, std::string_view icon, stage::Point position,
                                                         std::int64_t wait, bool up, stage::Argb textColor) const {
    const auto clip = context_.uiFactory->getNewMovieClip("component_flytext_scalar");
    if (!clip) return nullptr;
    const auto view = context_.popupLayer;  // the popup in which he has paid may close at once
    clip->mouseEnabled = clip->mouseChildren = false;  // the button below goes on
    auto* const text = clip->child<stage::TextField>("txt_scalar");
    auto* const holder = clip->child<stage::Container>("img_container");
    if (text) {
        text->setText(formatted(change));
        text->setTextColour(textColor);
    }
    clips::ViewUtils::replaceImgContainerIcon(holder, icon, *context_.assetHash);
    clips::ViewUtils::alignObjects(clips::ViewUtils::Row::left, clip.get(), {text, holder}, holder ? holder->width() / 4 : 0);
    clip->x = position.x + clip->width() / 2;
    clip->y = position.y + clip->height() / 2;
    const auto list = rise(clip, wait, up, 500);
    if (wait > 0)
        reel::TaskAnim::make(*list, {.wait = wait})->addTask([view, clip] { view->addChild(clip); });
    else
        view->addChild(clip);
    return list;
}

std::shared_ptr<reel::AnimList> ScalarDisplay::showFlyupStacked(std::int32_t change, std::string_view icon, stage::Point position,
                                                                std::int64_t wait, bool up, std::string_view digitColor) const {
    const auto number = Floaters::makeBitmapNumbers(context_, base::numberToText(std::int64_t{change}), digitColor, *context_.popupLayer);
    const double middle = number->height() / 2;
    clips::RecyclableBitmap::make(icon, number.get(), context_.assetHash)->y = middle;
    number->x = position.x;
    number->y = position.y;
    return rise(number, wait, up, 1000);
}

}  // namespace screens

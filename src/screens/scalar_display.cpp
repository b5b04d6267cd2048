#include "screens/scalar_display.h"

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "commands/player_values.h"
#include "frame/control_harness.h"
#include "frame/find_child.h"
#include "frame/view_utils.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/view_master.h"

namespace screens {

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

std::int32_t ScalarDisplay::changeScalar(std::string_view key, std::int32_t amount, const stage::DisplayObject* source,
                                         std::int32_t least) {
    return change(key, amount, source, least, false);
}
std::int32_t ScalarDisplay::changeScalarAdd(std::string_view key, std::int32_t amount, const stage::DisplayObject* source,
                                            std::int32_t least) {
    return change(key, amount, source, least, true);
}

std::int32_t ScalarDisplay::change(std::string_view key, std::int32_t amount, const stage::DisplayObject* source, std::int32_t least,
                                   bool showsGain) {
    commands::IPlayerDataPersistence& values = *context_.playerDataPersistence;
    const std::int32_t old = base::toInt32(values.getPlayerScalar(key));
    const std::int32_t now = std::max(least, base::clampToInt32(std::int64_t{old} + amount));
    if (now == old) return now;
    values.setPlayerScalar(key, now);
    const std::string picture = getResourceImageId(key);
    if (!picture.empty() && (showsGain ? amount > 0 : amount < 0)) showFlyup(amount, picture, source);
    return now;
}

void ScalarDisplay::connectTextField(std::string_view key, const std::shared_ptr<stage::TextField>& field, std::string_view postfix) {
    if (!field) return;
    fields_.insert_or_assign(std::string(key), field);
    if (!postfix.empty()) postfixes_.insert_or_assign(std::string(key), std::string(postfix));
    updateTextField(key);
}

void ScalarDisplay::updateTextField(std::string_view key) const {
    const auto bound = fields_.find(key);
    const auto field = bound == fields_.end() ? nullptr : bound->second.lock();
    if (!field) return;
    const auto postfix = postfixes_.find(key);
    const std::string value = context_.viewMaster->getNumberFormatter().number(context_.playerDataPersistence->getPlayerScalar(key));
    field->setText(value + (postfix == postfixes_.end() ? "" : postfix->second));
}

// It rises from the source's upper left corner, in the view on top: also while the game is paused.
void ScalarDisplay::showFlyup(std::int32_t change, std::string_view imageKey, const stage::DisplayObject* source, std::int64_t wait,
                              stage::Argb colour) const {
    const auto clip = context_.uiFactory->getNewMovieClip("component_flytext_scalar");
    const auto view = context_.systemContext.viewHarness ? context_.systemContext.viewHarness->topLayer : nullptr;
    if (!clip || !view) return;
    auto* const text = clip->child<stage::TextField>("txt_scalar");
    auto* const icon = clip->child<stage::Container>("img_container");
    if (text) {
        text->setText(base::numberToText(std::int64_t{change}));
        text->setTextColour(colour);
    }
    frame::ViewUtils::replaceImgContainerIcon(icon, imageKey, *context_.assetHash);
    frame::ViewUtils::alignObjects(frame::ViewUtils::Row::left, clip.get(), {text, icon}, icon ? icon->width() / 4 : 0);

    constexpr stage::Point middle{380, 280};
    const stage::Rect from = source ? source->bounds(*context_.topLayer) : stage::Rect{middle.x, middle.y};
    clip->x = from.x + clip->width() / 2;
    clip->y = from.y + clip->height() / 2;
    const auto list = context_.pauseAnimControl->attachAnimList(clip.get(), clip);
    if (wait > 0)
        reel::TaskAnim::make(*list, {.wait = wait})->addTask([view, clip] { view->addChild(clip); });
    else
        view->addChild(clip);
    reel::Path::make(*list, {clip->x, clip->y - 100}, {.wait = wait, .dur = 2000});
    reel::Fade::make(*list, 1, 0, {.wait = wait + 500, .dur = 1500, .killDob = true});
}

}  // namespace screens

/*
 * Fills a fresh clip with sign, digits, icon and caption, strips what isn't used, and only then
 * measures it, since the measured box decides where it flies. The movement has two stages: the
 * width goes to its start scale during animDelay, then the clip travels, changes width and fades
 * during animLength.
 */
#include "clips/fly_text_util.h"

#include <algorithm>
#include <cstdlib>

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "frame/number_utils.h"
#include "frame/system_context.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/tweens.h"

namespace clips::FlyTextUtil {

void show(const frame::SystemContext& context, stage::Container& layer, std::int64_t number, const Flight& flight,
          std::string_view imageKey, std::string_view caption) {
    const auto clip = context.uiFactory->getNewMovieClip("component_flytext");
    if (!clip) return;
    // Zero counts as positive.
    if (auto* const sign = FindChild::byNameAsMovieClip("sign", clip.get())) sign->gotoAndStop(number < 0 ? "negative" : "positive");
    frame::NumberUtils::showNumberDigitMovieclip(clip.get(), "number", false);
    frame::NumberUtils::setNumberDigitMovieclip(std::abs(number), clip.get(), "number", false);
    // The list is complete before the first digit goes; a search in between would stop at the gap.
    for (stage::Clip* const digit : FindChild::numbered("number", clip.get()))
        if (!digit->visible) digit->removeFromParent();  // its room counts for the middle
    auto* const holder = FindChild::byNameAsDisplayObjectContainer("img_container", clip.get());
    if (holder) holder->visible = !imageKey.empty();
    if (holder && holder->visible) ViewUtils::replaceImgContainerIcon(holder, imageKey, *context.assetHash);

    if (auto* const words = FindChild::byName("txt_caption", clip.get())) {
        ViewUtils::setText(context, clip.get(), "txt_caption", caption);
        if (caption.empty()) words->removeFromParent();
    }

    // The clip keeps its middle while its width changes. Beside the edge of the screen it moves in, to be read.
    const stage::Rect box = clip->localBounds();
    constexpr double margin = 16;
    // The right edge of the screen less the margin, in the coordinates of the layer, where the
    // clip's x is counted.
    const double edge = layer.toLocal({context.stage->stageWidth() - margin, 0}).x;
    // The wider of both scales decides, so the clip fits throughout: with an edge at 1000, a width
    // of 200 and scales of 1 and 1.5, the middle is at most 850.
    const double middle = std::min(flight.x, edge - box.width * std::max(flight.startScale, flight.endScale) / 2);
    // The box needn't begin at the clip's origin. From -20 and 100 wide, its middle is at 30, so
    // at scale 2 the clip's x is 60 left of the wanted middle.
    const auto left = [&](double scale) { return middle - (box.x + box.width / 2) * scale; };
    clip->x = left(1);
    // Here y is the height of the middle, while pathY below is where the top of the box ends.
    clip->y = flight.y - box.y - box.height / 2;
    layer.addChild(clip);
    const auto list = context.animControl->attachAnimList(clip.get(), clip);
    const reel::StepOptions first{.dur = flight.animDelay}, second{.wait = flight.animDelay, .dur = flight.animLength};
    reel::Scale::make(*list, clip->scaleX, flight.startScale, first, {.vert = false});
    // Path and scale share their timing in each stage; with different ones the middle would drift.
    reel::Path::make(*list, {left(flight.startScale), clip->y}, first);
    reel::Path::make(*list, {left(flight.endScale), flight.pathY - box.y}, second)->killDob = true;
    reel::Scale::make(*list, flight.startScale, flight.endScale, second, {.vert = false});
    // Each piece by itself: as one picture it would be a group, which costs more than all the rest of the kitchen.
    for (const auto& piece : clip->children())
        reel::Fade::make(*context.animControl->attachAnimList(piece.get(), piece), piece->alpha, flight.endAlpha, second);
}

}  // namespace clips::FlyTextUtil

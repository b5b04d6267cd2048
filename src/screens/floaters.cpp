#include "screens/floaters.h"

#include "base/numbers.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/view_master.h"

namespace screens::Floaters {
namespace {

void rise(const game::CorvaneContext& context, const std::shared_ptr<stage::DisplayObject>& object, std::int64_t wait = 0) {
    const auto list = context.animControl->attachAnimList(object.get(), object);
    object->visible = wait == 0;
    reel::TaskAnim::make(*list, {.wait = wait, .block = true})->addTask([object = object.get()] { object->visible = true; });
    reel::Path::make(*list, {object->x, object->y - 100}, {.dur = 2000});
    reel::Fade::make(*list, 1, 0, {.wait = 1100, .dur = 1000, .killDob = true});
}

}  // namespace

std::shared_ptr<stage::Container> makeChainFloater(const game::CorvaneContext& context, stage::Container& layer, stage::Point place) {
    const auto floater = clips::RecyclableSprite::make(&layer);
    floater->x = place.x;
    floater->y = place.y;
    floater->mouseEnabled = floater->mouseChildren = false;
    const auto plate = context.viewMaster->makeNamedBitmap("chainTxt", "img_yellow_chain_text", floater.get());
    const auto words = clips::RecyclableTextField::make(context.systemContext.text("s_chain"), 0xffffff, 56, floater.get(), "Game Title");
    words->x = (plate->width() - words->width()) / 2;
    words->y = (plate->height() - words->height()) / 2;
    rise(context, floater);
    return floater;
}

std::shared_ptr<stage::TextField> makeFloaterText(const game::CorvaneContext& context, std::string_view text, stage::Point place,
                                                  stage::Container& layer, std::int64_t wait, stage::Argb colour, double size) {
    const auto field = clips::RecyclableTextField::make(text, colour, size, &layer);
    field->setMultiline(true);
    field->x = place.x;
    field->y = place.y - 20;
    rise(context, field, wait);
    return field;
}

std::shared_ptr<stage::Container> makeBitmapNumbers(const game::CorvaneContext& context, std::string_view text, std::string_view digits,
                                                    stage::Container& layer) {
    constexpr std::string_view characters = "0123456789-/#,.";
    constexpr double otherWidth = 3;
    const auto number = clips::RecyclableSprite::make(&layer);
    const auto* const row = context.metaData->find<content::DigitsVO>(digits);
    if (!row || !context.metaData->getConstantsBoolean("img_digits_enabled")) return number;
    double x = 0;
    for (const char character : text) {
        const std::size_t index = characters.find(character);
        if (index != std::string_view::npos)
            context.viewMaster->makeNamedBitmap("digit", row->base + std::to_string(index), number.get(), x);
        x += row->spacing + (index < row->widths.size() ? base::parseInt(row->widths[index]) : otherWidth);
    }
    return number;
}

}  // namespace screens::Floaters

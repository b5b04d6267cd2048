#include "map/shut_hint.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/locations.h"
#include "map/worlds.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/tweens.h"
#include "screens/view_master.h"

namespace map {
namespace {

std::string winFirst(const game::CorvaneContext& context, double level) {
    return base::replaceFirst(context.metaData->getStringValue("s_map_level_first"), "{*level_num*}", base::numberToText(level));
}

// A gate opens to whoever has won the level before it; a level waits for the next step of the way.
std::string whatComesFirst(const game::CorvaneContext& context, const std::string& stop) {
    const Locations& locations = *context.mapLocations;
    const content::GateVO* shut = context.metaData->find<content::StarGatesVO>(stop);
    if (!shut) shut = context.metaData->find<content::StaffGatesVO>(stop);
    if (shut) return winFirst(context, locations.getLevelSeqById(shut->levelBlocked) - 1);
    const content::LevelsVO* const next = locations.findLevelBySeq(locations.highestLevel());
    if (!next) return "";
    const content::GateVO* const gate = locations.getBlockingGateForLevel(next->uid);
    if (gate && !locations.isLockedLevel(gate->uid)) return context.metaData->getStringValue("s_map_gate_first");
    return winFirst(context, context.worlds->isSpecialWorld() ? next->specialLandSeq : next->levelSeq);
}

}  // namespace

void showHint(game::CorvaneContext& context, const stage::Container& stop, const char* picture, const std::string& words) {
    constexpr const char *name = "map_hint", *layerName = "hintLayer";
    stage::Container& page = *stop.parent()->parent();
    if (auto* const before = page.childByName(layerName)) before->removeFromParent();
    const auto hint = context.uiFactory->getNewMovieClip(name);
    if (!hint) return;
    hint->name = name;
    hint->gotoAndStop(picture);
    hint->mouseEnabled = hint->mouseChildren = false;
    context.viewMaster->setTextField("txt_label", words, hint.get(), true);
    constexpr double panel = 1024, rises = 12, arrow = 74;
    const double room = hint->width() / 2 + (context.mobileVersion ? 0 : arrow);  // the web's arrows stand at both edges
    hint->x = std::clamp(stop.x, room, panel - room);
    hint->y = stop.y + stop.localBounds().y;
    clips::RecyclableSprite::makeScaled(context, &page, layerName)->addChild(hint);  // above the truck
    constexpr std::int64_t toCome = 150, toRead = 1800;
    const auto list = context.animControl->attachAnimList(hint.get(), hint);
    reel::Path::make(*list, {hint->x, hint->y - rises}, {.dur = toCome, .easing = reel::EASE_OUT});
    reel::Fade::make(*list, 0, 1, {.dur = toCome, .block = true});
    reel::Fade::make(*list, 1, 0, {.wait = toRead, .dur = 2 * toCome, .killDob = true});
}

void explainWhyShut(game::CorvaneContext& context, const stage::Clip& stop) {
    context.audio->play("snd_error");
    showHint(context, stop, "shut", whatComesFirst(context, stop.name));
}

}  // namespace map

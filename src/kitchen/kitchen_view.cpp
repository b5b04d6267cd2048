#include "kitchen/kitchen_view.h"

#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "clips/recyclable.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "content/scaling.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/movie_clip_anim.h"
#include "reel/path.h"
#include "reel/tweens.h"
#include "screens/clip_texts.h"
#include "screens/floaters.h"
#include "stage/clip.h"

namespace kitchen {
namespace {

constexpr const char* doorImage = "img_kitchen_door";
constexpr const char* checkImage = "img_check";
constexpr const char* stackedCheckImage = "img_stacked_check";
constexpr const char* droppedImage = "img_check_dropped";
constexpr stage::Point numberCorner{-36, -40};  // its digits stand at the lower end of the check
constexpr double dimmed = 0.5;

// A land's kitchen may be decorated for a season: "img_land001_kitchen_bg_winter".
std::string decorated(const game::CorvaneContext& context, const std::string& image) {
    const std::string theme = context.metaData->getConstantsString("c_kitchen_bg", "");
    return theme.empty() ? "" : image + "_" + theme;
}

}  // namespace

KitchenView::KitchenView(game::CorvaneContext& context) : context_(context) {}

KitchenView::~KitchenView() {
    if (container_) container_->removeFromParent();
}

std::vector<std::string> KitchenView::buildAssetList() const {
    const content::LandVO& land = *context_.locationRow();
    std::vector<std::string> images{land.kitchenImage, land.kitchenBgImage, land.kitchenFgImage, doorImage,
                                    checkImage,        stackedCheckImage,   droppedImage};
    if (const std::string theme = decorated(context_, land.kitchenBgImage); !theme.empty()) images.push_back(theme);
    return images;
}

KitchenView::Layer KitchenView::addLayer(const char* name) { return clips::RecyclableSprite::make(container_.get(), name); }

void KitchenView::init(stage::Container& screen) {
    container_ = clips::RecyclableSprite::make(&screen, "kitchen");
    // Wide screens show the middle of the room.
    container_->y = -content::Scaling::getKitchenOffsetY(context_.systemContext);
    layerBackground = addLayer("background");
    layerCustomers = addLayer("customers");
    layerKitchenBack = addLayer("kitchenBack");
    layerPlayerAvatar = addLayer("playerAvatar");
    layerKitchenFront = addLayer("kitchenFront");
    twistLayer = addLayer("twist");
    alphaLayer = addLayer("alphalayer");
    hudLayer = addLayer("hudlayer");
    fxLayer = addLayer("kitchenFXlayer");
    layerLootDrop = addLayer("lootdrop");
    fullScreenLayer = addLayer("fullScreen");
    checkLayer = addLayer("checks");
    // The chef, and what flies and glitters, let taps through to what they cover. So does the counter, but not the machines on it.
    for (const Layer& layer : {layerPlayerAvatar, twistLayer, alphaLayer, fxLayer, checkLayer})
        layer->mouseEnabled = layer->mouseChildren = false;
    layerKitchenBack->mouseEnabled = layerKitchenFront->mouseEnabled = false;
}

void KitchenView::render(int checkMarks) {
    const content::LandVO& land = *context_.locationRow();
    const auto show = [&](const std::string& image, const Layer& layer) {
        return clips::RecyclableBitmap::makeScaled(context_, image, layer.get(), image);
    };
    show(land.kitchenImage, layerBackground);
    doorPicture_ = show(doorImage, layerKitchenBack);
    const std::string theme = decorated(context_, land.kitchenBgImage);
    show(context_.metaData->get<content::AssetsVO>(theme).value.empty() ? land.kitchenBgImage : theme, layerKitchenBack);
    show(land.kitchenFgImage, layerKitchenFront);

    alphaLayer->drawing.rectangle({0, 0, container_->width(), container_->height()}, 0x000000, dimmed);
    alphaLayer->alpha = 0;

    for (int i = 0; i < checkMarks; ++i) {
        const Layer mark = clips::RecyclableSprite::make(checkLayer.get(), "checkmark" + std::to_string(i));
        const auto check = clips::RecyclableBitmap::makeScaled(context_, checkImage, mark.get());
        check->x = -check->width() / 2, check->y = -check->height() / 2;
        const auto number = screens::Floaters::makeBitmapNumbers(context_, std::to_string(i + 1), "dig_green", *mark);
        number->x = numberCorner.x, number->y = numberCorner.y;
        mark->visible = false;
        checkMarks_.push_back(mark);
    }
}

void KitchenView::showAlphaLayer(bool show) {
    if (!alphaLayer) return;
    if (dimming_) dimming_->destroy(this);
    dimming_ = context_.pauseAnimControl->attachAnimList(this, alphaLayer);
    reel::Fade::make(*dimming_, alphaLayer->alpha, show ? 1 : 0, {.dur = 200});
}

void KitchenView::slideDoor(Door to, int duration) {
    if (!doorPicture_ || door_ == to || to == Door::notSet) return;
    door_ = to;
    const double height = doorPicture_->height();
    double y = 0;
    if (to == Door::up) y = doorPicture_->y - height;
    if (to == Door::partial) y = doorPicture_->y + height * context_.metaData->getConstantsNumber("c_door_partial_height_percent", 0.7);
    if (to != Door::down) context_.audio->play(to == Door::up ? "snd_door_open" : "snd_door_close");
    constexpr int beforeClosing = 1000;
    reel::Path::make(
        *context_.animControl->attachAnimList(this, doorPicture_), {doorPicture_->x, y},
        {.wait = to == Door::down ? beforeClosing : 0, .dur = duration, .easing = to == Door::up ? reel::EASE_IN : reel::EASE_OUT});
}

void KitchenView::showLastOrders() {
    const auto sign = context_.uiFactory->getNewMovieClip("anim_last_orders");
    if (!sign) return;
    screens::ClipTexts(context_.systemContext).convertTextFields(sign.get(), true);
    sign->scaleX = sign->scaleY = content::Scaling::getUIScale(context_.systemContext);
    sign->y = content::Scaling::getKitchenOffsetY(context_.systemContext);
    sign->mouseEnabled = sign->mouseChildren = false;
    hudLayer->addChild(sign);
    reel::MovieClipAnim::make(*context_.animControl->attachAnimList(this, sign), sign);
}

void KitchenView::refreshCheckMark(int idx, bool showNumber, std::optional<stage::Point> checkGlobalPos, bool duplicate) {
    if (idx < 0 || idx >= static_cast<int>(checkMarks_.size())) return;
    stage::Container& mark = *checkMarks_[idx];
    mark.visible = checkGlobalPos.has_value();
    if (!checkGlobalPos) return;
    const stage::Point place = checkLayer->toLocal(*checkGlobalPos);
    mark.x = place.x, mark.y = place.y, mark.alpha = 1;
    mark.childAt(1)->visible = showNumber;
    static_cast<stage::Bitmap*>(mark.childAt(0))->picture = context_.assetHash->getBitmapData(duplicate ? stackedCheckImage : checkImage);
}

void KitchenView::clearAllCheckmarks() {
    for (const Layer& mark : checkMarks_) mark->visible = false;
}

void KitchenView::showDropped(stage::Point checkGlobalPos) {
    const auto cross = clips::RecyclableBitmap::makeScaled(context_, droppedImage, checkLayer.get(), droppedImage);
    const stage::Point place = checkLayer->toLocal(checkGlobalPos);
    cross->x = place.x - cross->width() / 2, cross->y = place.y - cross->height() / 2;
    reel::Fade::make(*context_.animControl->attachAnimList(cross.get(), cross), 1, 0, {.wait = 600, .dur = 200, .killDob = true});
}

}  // namespace kitchen

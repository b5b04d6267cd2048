#include "store/offer_icon.h"

#include "assets/asset_loader.h"
#include "assets/load_item.h"
#include "base/encoding.h"
#include "content/meta_data.h"
#include "content/scaling.h"
#include "frame/mobile_context.h"
#include "frame/sound_control.h"
#include "game/corvane_context.h"
#include "map/map_view.h"
#include "screens/view_master.h"
#include "shell/inative_shell.h"

namespace store {

void OfferIcon::ask() {
    const auto setting = [this](const char* name) { return context_.systemContext.mobileContext->systemConfiguration(name); };
    const std::string address = setting("TRIAL_PAY_DEAL_URL");
    if (icon_) icon_->removeFromParent();
    icon_ = nullptr;
    if (!context_.isFacebookVersion() || address.empty() || !context_.metaData->getConstantsBoolean("c_dealspot_enabled")) return;
    const std::string url = address + "app=quill&network=facebook&currency=hard&zone=InGameIcon&type=json&userId=" +
                            base::uriEncode(context_.systemContext.playerId) +
                            "&baseUrlPath=" + base::uriEncode(setting("TRIAL_PAY_GAME_BASE_URL"));
    context_.systemContext.assetLoader->loadText(
        "trialPayDeal.available", url, [this](const assets::LoadItem& item) { read(item); }, true, true);
}

// Only pictures come in, and only by a road on which nobody can exchange them. Art is a symbol that the game has itself.
void OfferIcon::read(const assets::LoadItem& item) {
    if (item.data.empty()) return context_.log->info(".handleTrialPayURLLoaded: Bad trialpay data received");
    base::Value answer;
    try {
        answer = base::parseJson(item.data);
    } catch (const base::ParseError&) {
        return context_.log->warning(".handleTrialPayURLLoaded: Failed to parse JSON string -> " + item.data);
    }
    const std::string type = answer["type"].text(), image = answer["image"].text();
    if (type == "noInventory") return;
    if (type == "error") return context_.log->info(" Error: " + answer["error"].text());
    link_ = answer["link"].text();
    if (const auto art = type == "art" ? context_.uiFactory->getNewMovieClip(answer["url"].text(), true) : nullptr) return place(art);
    if (type != "imageAndLink" || !image.starts_with("https://"))
        return context_.log->warning(".handleTrialPayURLLoaded: this is no picture: " + type + " " + image);
    context_.assetLoader->load({.type = assets::TYPE_EXT_DOB, .key = "trialPayIcon", .url = image, .downgradeError = true},
                               [this](const assets::LoadItem& item) {
                                   if (!item.picture) return context_.log->info(".onIOError: " + item.error);
                                   place(stage::Bitmap::make(item.picture));
                               });
}

void OfferIcon::place(const std::shared_ptr<stage::DisplayObject>& picture) {
    const double scale = content::Scaling::getUIScale(context_.systemContext);
    icon_ = stage::Container::make("offer_icon");
    icon_->addChild(picture);
    icon_->scaleX = icon_->scaleY = scale;
    icon_->x = context_.metaData->getConstantsNumber("c_trial_pay_icon_x", 680) * scale;
    icon_->y = context_.metaData->getConstantsNumber("c_trial_pay_icon_y", 50) * scale;
    icon_->buttonMode = !link_.empty();
    if (!link_.empty()) icon_->addEventListener(stage::events::click, [this] { tapped(); });
    show();
}

void OfferIcon::show() const {
    if (icon_ && context_.viewMaster->topHud) context_.viewMaster->topHud->addChildAt(icon_, 0);  // below what the buttons say
}

void OfferIcon::tapped() const {
    if (!context_.mapView->makeWay()) return;
    context_.audio->play("snd_click_generic");
    if (link_ == "monetizationPage")
        context_.nativeShell->showInAppProducts("HARD", "offer_icon");
    else
        context_.platform->application->openAddress(link_);
}

}  // namespace store

#include "newspaper/newspaper_event_handler.h"

#include "base/numbers.h"
#include "clips/button_states.h"
#include "content/rows/newspaper_rows.h"
#include "content/rows/rule_rows.h"
#include "kitchen/rules/power_up_shop.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/leave_app.h"

namespace newspaper {

using clips::FindChild::byName;
using content::BulletinBoardVO;
using screens::ScreenArt;

namespace {

constexpr const char *announcement = "announce1", *announcementDots = "ui_btn_pagi_announce", *promotion = "promo1",
                     *promotionDots = "ui_btn_pagi_promo", *apple = "button_apple", *android = "button_android";
constexpr std::size_t mostDots = 4;

}  // namespace

NewspaperEventHandler::NewspaperEventHandler(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_bulletin_board", .clip = "popup_newspaper", .fresh = true}) {
    buttons_ = {{"btn_close"}, {"s_newspaper_button", {}, {}, "game_updated_ok_click"}};
}

std::vector<std::string> NewspaperEventHandler::getAssetList() {
    std::vector<std::string> pictures = {"img_apple_news_icon", "img_android_news_icon"};
    for (const auto* const note : context_.metaData->all<BulletinBoardVO>()) pictures.push_back(note->image);
    return pictures;
}

// The newspaper is drawn on the same clip.
void NewspaperEventHandler::initFirstTime() {
    clip()->gotoAndStop("bulletin_board");
    context_.viewMaster->convertTextFields(clip());
}

NewspaperEventHandler::Notes NewspaperEventHandler::find(std::string_view type) const {
    Notes notes = context_.metaData->all<BulletinBoardVO>();
    std::erase_if(notes, [&](const auto* note) { return note->type != type || note->unlockLevel > context_.mapLocations->highestLevel(); });
    std::ranges::stable_sort(notes, {}, &BulletinBoardVO::order);
    return notes;
}

void NewspaperEventHandler::initEveryTime() {
    setDefaultButton("s_newspaper_button");
    announcements_ = find("Announcement");
    promotions_ = find("Promotion");
    pin(announcement, announcementDots, announcements_);
    pin(promotion, promotionDots, promotions_);
    const bool isEmpty = announcements_.empty() && promotions_.empty();
    for (const char* const part : {"ui_btn_arrow_left", "ui_btn_arrow_right"}) ScreenArt::showDob(byName(part, clip()), false);
    ScreenArt::showDob(byName("s_newspaper_empty_message", clip()), isEmpty);
}

void NewspaperEventHandler::pin(const char* picture, const char* dots, const Notes& notes) {
    const bool leafsThrough = context_.webVersion && notes.size() > 1;
    for (std::size_t i = 0; i < mostDots; ++i) {
        const std::string dot = dots + std::to_string(i + 1);
        ScreenArt::showDob(byName(dot, clip()), leafsThrough && i < notes.size());
        if (leafsThrough && i < notes.size()) connectButton(dot, {.hover = false});
    }
    if (picture == announcement) connectButton(picture, {.hover = false});
    ScreenArt::showDob(byName(picture, clip()), !notes.empty());
    if (notes.empty()) return;
    setIcon(picture, notes[0]->image);
    turnTo(picture, dots, notes, 0);
}

void NewspaperEventHandler::turnTo(const char* picture, const char* dots, const Notes& notes, std::size_t number) {
    for (std::size_t i = 0; i < mostDots; ++i)
        clips::showState(byName<stage::Clip>(dots + std::to_string(i + 1), clip()),
                         i == number ? clips::ButtonState::tabDown : clips::ButtonState::disabled);
    if (picture != announcement) return;
    announcement_ = number;
    const BulletinBoardVO& note = *notes[number];
    ScreenArt::showDob(byName("ui_tooltip_clickforinfo", clip()), !note.action.empty());
    showDownloads(note);
}

void NewspaperEventHandler::showDownloads(const BulletinBoardVO& note) {
    for (const auto& [button, address, icon] :
         {std::tuple{apple, &note.button1Url, "img_apple_news_icon"}, {android, &note.button2Url, "img_android_news_icon"}}) {
        if (!address->empty()) initButton2(button, {.icon = icon, .cost = "s_download"});
        ScreenArt::showDob(byName(button, clip()), !address->empty());
    }
}

bool NewspaperEventHandler::pressOwnButton(std::string_view name) {
    if (Popup::pressOwnButton(name)) return true;
    if (announcements_.empty() && promotions_.empty()) return false;
    if (name == announcement) return followAnnouncement(), true;
    if (name == apple) return screens::confirmAndOpen(context_, announcements_[announcement_]->button1Url), true;
    if (name == android) return screens::confirmAndOpen(context_, announcements_[announcement_]->button2Url), true;
    for (const auto& [picture, dots, notes] :
         {std::tuple{announcement, announcementDots, &announcements_}, {promotion, promotionDots, &promotions_}}) {
        if (!name.starts_with(dots)) continue;
        const auto number = static_cast<std::size_t>(base::parseInt(std::string(name.substr(std::string_view(dots).size()))) - 1);
        if (number >= notes->size()) return false;
        turnTo(picture, dots, *notes, number);
        // It fades, and comes back as another one.
        auto* const frame = byName<stage::Container>(picture, clip());
        const auto list = context_.pauseAnimControl->attachAnimList(this, frame);
        reel::Fade::make(*list, 1, 0, {.dur = 300, .block = true});
        reel::TaskAnim::make(*list, {.block = true})->addTask([this, picture, image = (*notes)[number]->image] {
            if (clip()) setIcon(picture, image);
        });
        reel::Fade::make(*list, 0, 1, {.wait = 100, .dur = 300});
        return true;
    }
    return false;
}

void NewspaperEventHandler::followAnnouncement() {
    const BulletinBoardVO& note = *announcements_[announcement_];
    const auto* const powerUp = note.action == "buy" ? context_.metaData->find<content::PowerUpsVO>(note.itemId) : nullptr;
    if (powerUp)
        return kitchen::sellPowerUp(context_, *powerUp, [&context = context_, powerUp] {
            analytics::ZestBIEvents(context.systemContext).logBuyFromNewspaper("buy_pow", powerUp->uid);
        });
    if (note.action.empty()) return;
    close();
    if (note.action == "socialGifting") context_.mapEvents->showSocialGifting();
}

}  // namespace newspaper

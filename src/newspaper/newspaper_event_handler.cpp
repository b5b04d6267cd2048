/*
 * Runs the bulletin board popup: each opening gathers the notes that the player's level allows,
 * pins the first announcement and the first promotion as pictures, and sets up the download
 * buttons and the shelf. The two sorted lists stay as members, with one index each for the note
 * that shows, so they must be filled before a press is handled. A press on a dot turns to another
 * note and moves that index; a press on the announcement follows the note under it. A sale reports
 * back through a callback that counts the shelf down.
 */
#include "newspaper/newspaper_event_handler.h"

#include <cmath>

#include "clips/button_states.h"
#include "clips/recyclable.h"
#include "content/rows/newspaper_rows.h"
#include "content/rows/rule_rows.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "newspaper/board_sale.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/task_anim.h"
#include "reel/tweens.h"
#include "screens/leave_app.h"

namespace newspaper {

using clips::FindChild::byName;
using content::BulletinBoardVO;
using screens::ScreenArt;

namespace {

constexpr const char *announcement = "announce1", *announcementDots = "ui_btn_pagi_announce", *promotion = "promo1",
                     *promotionDots = "ui_btn_pagi_promo", *apple = "button_apple", *android = "button_android",
                     *emptyShelf = "s_newspaper_empty_message";
// The dots are named by a prefix and a number from 1, so the loops look for ui_btn_pagi_announce1
// to ui_btn_pagi_announce4.
constexpr std::size_t mostDots = 4;
// On the web this is also the width of the visible window, so one pan is as long as the window is
// wide.
constexpr double shelfWidth = 637;

}  // namespace

NewspaperEventHandler::NewspaperEventHandler(game::CorvaneContext& context)
    : Popup(context, {.id = "popup_bulletin_board", .clip = "popup_newspaper", .fresh = true}) {
    const auto hasMore = [] { return false; };  // the shelf is no longer than the board
    buttons_ = {{"btn_close", {}, {}, "close_market_click"},
                {"s_newspaper_button", {}, {}, "game_updated_ok_click"},
                {"ui_btn_arrow_left", [this] { panShelf(-shelfWidth); }, hasMore, "bb_left_arrow_click"},
                {"ui_btn_arrow_right", [this] { panShelf(shelfWidth); }, hasMore, "bb_right_arrow_click"},
                {apple, [this] { screens::confirmAndOpen(context_, appleUrl_); }, [this] { return !appleUrl_.empty(); }},
                {android, [this] { screens::confirmAndOpen(context_, androidUrl_); }, [this] { return !androidUrl_.empty(); }}};
}

// Takes the pictures of all notes, even of those that find leaves out because the player's level
// is too low.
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

// An empty type stands for every type. The result holds plain pointers to content rows, which this
// class doesn't own.
NewspaperEventHandler::Notes NewspaperEventHandler::find(std::string_view type) const {
    Notes notes = context_.metaData->all<BulletinBoardVO>();
    std::erase_if(notes, [&](const auto* note) {
        // The level counts inclusively: a note with unlockLevel 10 is kept once the highest level
        // is 10, and dropped at 9.
        return (!type.empty() && note->type != type) || note->unlockLevel > context_.mapLocations->highestLevel();
    });
    // Stable, so notes with the same order keep the sequence that the content gives them. The
    // first one is what pin shows.
    std::ranges::stable_sort(notes, {}, &BulletinBoardVO::order);
    return notes;
}

void NewspaperEventHandler::initEveryTime() {
    newButtonEffects();
    setDefaultButton("s_newspaper_button");
    for (const char* const part : {"ui_tooltip_clickforinfo", emptyShelf}) ScreenArt::showDob(byName(part, clip()), false);
    // Both lists are stored before pin draws them, because pressOwnButton and followAnnouncement
    // later index into the same members.
    announcements_ = find("Announcement");
    promotions_ = find("Promotion");
    pin(announcement, announcementDots, announcements_);
    pin(promotion, promotionDots, promotions_);
    showDownloads();
    fillShelf();
}

// ---- Pictures

void NewspaperEventHandler::pin(const char* picture, const char* dots, const Notes& notes) {
    constexpr double middleOfAnnouncements = 280, middleOfPromotions = 645, top = 265, between = 23;
    // Dots are for the web and for two notes or more; a single note has nothing to turn to, so it
    // gets none.
    const std::size_t shown = context_.webVersion && notes.size() > 1 ? notes.size() : 0;
    // This compares pointers, not text. It works because callers pass the constants from the top
    // of the file; an equal string from elsewhere would count as a promotion.
    const double middle = picture == announcement ? middleOfAnnouncements : middleOfPromotions;
    // Centres the row of dots. With 3 announcements it starts at 280 - 3 * 23 / 2 = 245.5, cut to
    // 245, and the dots stand at 245, 268 and 291.
    double x = std::trunc(middle - static_cast<double>(notes.size()) * between / 2);
    for (std::size_t i = 0; i < mostDots; ++i, x += between) {
        const std::string name = dots + std::to_string(i + 1);
        auto* const dot = byName<stage::Clip>(name, clip());
        // The loop goes over all four dots even if fewer are needed, so that those without a note
        // are hidden.
        ScreenArt::showDob(dot, i < shown);
        if (!dot || i >= shown) continue;
        connectTab(name);
        dot->x = x;
        dot->y = top;
        // The first dot is marked because pin starts at note 0. The disabled state is the look of
        // the dots whose note doesn't show; their names are still handled in pressOwnButton.
        clips::showState(dot, i == 0 ? clips::ButtonState::tabDown : clips::ButtonState::disabled);
    }
    ScreenArt::showDob(byName(picture, clip()), !notes.empty());
    if (notes.empty()) return;
    setIcon(picture, notes[0]->image);
    (picture == announcement ? announcement_ : promotion_) = 0;
    if (picture != announcement) return;
    connectPicture(picture, *notes[0]);
}

// It fades, and comes back as another one.
void NewspaperEventHandler::turnTo(const char* picture, const char* dots, const Notes& notes, std::size_t number) {
    // The number must be below the size of the list, which pressOwnButton checks before it calls.
    const BulletinBoardVO& note = *notes[number];
    for (std::size_t i = 0; i < mostDots; ++i)
        clips::showState(byName<stage::Clip>(dots + std::to_string(i + 1), clip()),
                         i == number ? clips::ButtonState::tabDown : clips::ButtonState::disabled);
    // The steps run in order: 300 ms to fade out, the change of picture while nothing can be seen,
    // then a wait of 100 ms and 300 ms to fade in.
    const auto list = context_.pauseAnimControl->attachAnimList(this, byName<stage::Container>(picture, clip()));
    reel::Fade::make(*list, 1, 0, {.dur = 300, .block = true});
    // The task runs later, so it takes its own copy of the image name and asks whether the clip is
    // still there.
    reel::TaskAnim::make(*list, {.block = true})->addTask([this, picture, image = note.image] {
        if (clip()) setIcon(picture, image);
    });
    reel::Fade::make(*list, 0, 1, {.wait = 100, .dur = 300});
    // The connection and the index change at once, not after the fade, so a press during the fade
    // already acts on the new note.
    connectPicture(picture, note);
    (picture == announcement ? announcement_ : promotion_) = number;
    if (picture != announcement) return;
    for (const auto& [button, address] : {std::pair{apple, &appleUrl_}, {android, &androidUrl_}})
        ScreenArt::showDob(byName(button, clip()), !note.button1Url.empty() && !address->empty());
}

void NewspaperEventHandler::connectPicture(const char* picture, const BulletinBoardVO& note) {
    // Disconnecting first means that a note without an action leaves the picture dead, even if the
    // note before it had one.
    disconnectButton(picture);
    if (!note.action.empty()) connectButton(picture, {.hover = false});
}

bool NewspaperEventHandler::pressOwnButton(std::string_view name) {
    if (Popup::pressOwnButton(name)) return true;
    if (name == announcement && !announcements_.empty()) return followAnnouncement(), true;
    for (const auto& [picture, dots, notes] :
         {std::tuple{announcement, announcementDots, &announcements_}, {promotion, promotionDots, &promotions_}}) {
        if (!name.starts_with(dots)) continue;
        // The dots are too small for a finger: it turns to the next note with any of them.
        const std::size_t next = ((picture == announcement ? announcement_ : promotion_) + 1) % notes->size();
        // The dots count from 1 and the notes from 0: ui_btn_pagi_announce3 leaves "3", which
        // means note 2. A 0 would become -1, which the cast makes so large that the range check
        // below turns it away.
        const auto meant = static_cast<std::size_t>(base::parseInt(std::string(name.substr(std::string_view(dots).size()))) - 1);
        // For a finger the number of the dot is ignored and the index wraps: with 3 notes, 2 is
        // followed by 0. The remainder needs a list that isn't empty; pin connects dots for two
        // notes or more.
        const std::size_t number = context_.mobileVersion ? next : meant;
        if (number < notes->size()) turnTo(picture, dots, *notes, number);
        return true;
    }
    return false;
}

// A machine that stands in its place already isn't sold again.
const content::PowerUpsVO* NewspaperEventHandler::itemOf(const BulletinBoardVO& note) const {
    const auto* const item = note.action == "buy" ? context_.metaData->find<content::PowerUpsVO>(note.itemId) : nullptr;
    // The scalar named by equipType holds the uid of what stands there. An item without an
    // equipType can't be in place, so it stays on sale.
    const bool isInPlace = item && !item->equipType.empty() && context_.scalarUtil->getString(item->equipType) == item->uid;
    return isInPlace ? nullptr : item;
}

void NewspaperEventHandler::followAnnouncement() {
    // The list must not be empty here; pressOwnButton makes sure of that.
    const BulletinBoardVO& note = *announcements_[announcement_];
    // A sale leaves the board open, since the callback in selectRowData still has to update it. A
    // "buy" note whose item is in place falls through and just closes the board.
    if (const auto* const item = itemOf(note)) return selectRowData(*item, *byName(announcement, clip()));
    if (note.action.empty()) return;
    close();
    if (note.action == "socialGifting") context_.mapEvents->showSocialGifting();
}

void NewspaperEventHandler::selectRowData(const content::BaseVO& item, stage::DisplayObject& source) {
    const auto* const row = context_.metaData->find<content::PowerUpsVO>(item.uid);
    if (!row) return;
    // The name of the source decides: "announce1" is the pinned picture and stays, whatever else
    // was pressed is a card and fades away.
    const bool isCard = !base::contains(source.name, "announce");
    // The sale may finish later, so the callback holds a shared pointer to the source and does
    // nothing once the board has closed.
    sellFromBoard(context_, *row, base::guarded(this, [this, isCard, source = source.shared()] {
                      if (!isOpen()) return;
                      if (isCard) removeCard(*source);
                      // Counts down first, then compares: from 2 places to 1 the message stays
                      // hidden, from 1 to 0 it shows. Below zero is allowed for, as a sale from
                      // the picture counts too.
                      ScreenArt::showDob(byName(emptyShelf, clip()), --slots_ <= 0);
                  }));
}

// Any note may say where the game can be had.
void NewspaperEventHandler::showDownloads() {
    // The notes come sorted by order, so the last one that names an address wins: of orders 1 and
    // 5, that of 5 stays. A note without an address leaves the earlier one alone.
    for (const auto* const note : find({})) {
        if (!note->button1Url.empty()) appleUrl_ = note->button1Url;
        if (!note->button2Url.empty()) androidUrl_ = note->button2Url;
    }
    // Has to come after the loop, because the conditions of the two buttons ask whether an address
    // is there.
    connectButtons();
    initButton(byName<stage::Clip>(apple, clip()), {.icon = "img_apple_news_icon", .cost = "s_download"});
    initButton(byName<stage::Clip>(android, clip()), {.icon = "img_android_news_icon", .cost = "s_download"});
}

// ---- The shelf

// A place for the first power-up and one for the first ingredient. They are only counted: nothing stands there.
void NewspaperEventHandler::fillShelf() {
    shelf_ = clips::RecyclableSprite::make(clip(), "shelf");
    shelf_->x = context_.webVersion ? 62 : 450;
    shelf_->y = context_.webVersion ? 305 : 160;
    shelf_->scrollRect = context_.webVersion ? stage::Rect{0, 0, shelfWidth, 220} : stage::Rect{0, 0, 500, 400};
    slots_ = 0;
    // Each category adds 1 if at least one note in it can be shown, so slots_ ends up between 0
    // and 2 however many notes there are.
    for (const char* const category : {"s_bulletinboard_powerup", "s_bulletinboard_pi"})
        slots_ += std::ranges::any_of(find("Item"), [&](const auto* item) {
            const bool isOwned = context_.scalarUtil->getScalar(item->itemId) >= 1;
            return item->itemCategory == category && !(item->hideIfOwned == "yes" && isOwned);
        });
}

// Behind its end it comes back.
void NewspaperEventHandler::panShelf(double way) {
    const reel::StepOptions glide{.dur = 500, .easing = reel::EASE_OUT, .block = true};
    const auto list = context_.pauseAnimControl->attachAnimList(this, shelf_, true);
    reel::Blur::make(*list, 8, 0, {.dur = 500, .easing = reel::EASE_OUT});
    // Two glides of 500 ms, out and back to zero. The blur doesn't block, so it clears during the
    // first of them.
    for (const double x : {way, 0.0}) reel::Path::make(*list, {x, 0}, glide, true);
}

void NewspaperEventHandler::removeCard(stage::DisplayObject& card) {
    const auto list = context_.pauseAnimControl->attachAnimList(this, card.shared());
    reel::Fade::make(*list, 1, 0, {.dur = 100, .block = true});
    // Runs after the blocking fade of 100 ms. The task shares ownership of the card, so the card
    // is still there to be hidden and disconnected.
    reel::TaskAnim::make(*list)->addTask([this, card = card.shared()] {
        context_.addClue("fade in new appliances");
        card->visible = false;
        disconnectRowData(*card);
    });
}

}  // namespace newspaper

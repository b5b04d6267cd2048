#include "social/popup_social_gifting.h"

#include <fmt/format.h>

#include <algorithm>

#include "analytics/zest_bi_events.h"
#include "assets/ui_factory.h"
#include "base/time_source.h"
#include "base/time_window.h"
#include "commands/server_clock.h"
#include "content/rows/social_rows.h"
#include "frame/hashtable.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "social/klv_services.h"
#include "store/popup_market_buy.h"
#include "store/purchase.h"

namespace social {
namespace {

using clips::FindChild::byName;

constexpr const char *askButton = "s_gifting_button_request", *buyButton = "s_gifting_button_buy",
                     *collectButton = "s_gifting_button_collect_now";
constexpr double cardWidth = 106, cardTop = 126;

std::string roundKey(const content::SocialGiftingVO& day) { return day.collectionID + "_round"; }  // when the one began that counts

}  // namespace

PopupSocialGifting::PopupSocialGifting(game::CorvaneContext& context)
    : Popup(context, {.id = "socialGiftingPopup", .clip = "popup_social_gifting"}) {
    buttons_ = {{"btn_close"}};
}

void PopupSocialGifting::show(game::CorvaneContext& context) {
    if (!getInstance(context).days().empty()) getInstance(context).open();
}

std::int64_t PopupSocialGifting::now() const {
    const std::int64_t offset = base::toInt64(context_.gameState->getNumber("dateOffset"));  // the console turns the clock
    return base::Date::local(context_.serverClock->curServerTimeMS() + offset).sinceEpochAsUtc();
}

std::vector<PopupSocialGifting::Day> PopupSocialGifting::days() const {
    std::vector<const content::SocialGiftingVO*> rows = context_.metaData->all<content::SocialGiftingVO>();
    const std::string collection = context_.metaData->getConstantsString("c_current_social_gifting_collection");
    std::erase_if(rows, [&](const auto* row) { return row->collectionID != collection; });
    std::ranges::stable_sort(rows, {}, &content::SocialGiftingVO::order);
    if (rows.empty()) return {};

    // Whoever flies west on the first day of a round stays in it.
    constexpr std::int64_t mostAhead = 24 * 3600000;
    const std::int64_t begun = base::Value(context_.scalarUtil->getString(roundKey(*rows.front()))).toInt64();
    const std::int64_t time = begun <= now() + mostAhead ? std::max(begun, now()) : now();
    const auto moment = [](const std::string& date) { return base::getUTCTime(date.substr(0, date.find(" every "))).value_or(0); };
    const std::string whole = rows.front()->startDate + "-" + rows.back()->endDate, present = base::presentWindow(whole, time);
    const auto round = base::TimeWindow::parse(present);
    const std::int64_t later = round ? round->start - moment(rows.front()->startDate) : 0;
    std::vector<Day> days;
    for (const auto* row : rows) days.push_back({row, moment(row->startDate) + later, moment(row->endDate) + later, present == whole});
    return days;
}

PopupSocialGifting::When PopupSocialGifting::whenIs(const Day& day) const {
    const auto stamp = [&](std::int64_t moment) {
        const base::Date date = base::Date::utc(moment);
        return (day.isYearly ? 0 : date.year * 10000) + date.month * 100 + date.day;
    };
    const int today = stamp(now()), start = stamp(day.start);
    if (start == today) return now() <= day.end ? When::present : When::past;
    return start < today ? When::past : When::future;
}

bool PopupSocialGifting::owns(const Day& day) const { return context_.scalarUtil->getScalar(day.row->scalar) >= 1; }
std::ptrdiff_t PopupSocialGifting::countOwned(const std::vector<Day>& all) const {
    return std::count_if(all.begin(), all.end() - 1, [this](const Day& day) { return owns(day) && whenIs(day) != When::future; });
}

// What the last round has brought counts no more.
void PopupSocialGifting::beginAnew() {
    const std::vector<Day> all = days();
    const std::string key = roundKey(*all.front().row), round = base::numberToText(all.front().start);
    if (all.front().isYearly || context_.scalarUtil->getString(key) == round) return;
    context_.scalarUtil->setString(key, round, true);
    for (const Day& day : all) context_.scalarUtil->setScalar(&day == &all.back() ? day.row->uid : day.row->scalar, 0, true);
}

std::vector<std::string> PopupSocialGifting::getAssetList() {
    std::vector<std::string> pictures;
    for (const Day& day : days()) pictures.push_back(day.row->image);
    return pictures;
}

void PopupSocialGifting::initEveryTime() {
    newButtonEffects();
    showDays();
    clock_ = context_.pauseAnimControl->attachAnimList(this);
    reel::TaskAnim::make(*clock_, {.wait = 1000, .loop = true})->addTask(base::on<&PopupSocialGifting::countDown>(this));
}

void PopupSocialGifting::removeConnections() {
    if (clock_) std::exchange(clock_, nullptr)->destroy(this);
    for (const auto& card : std::exchange(cards_, {})) card->removeFromParent();
}

void PopupSocialGifting::showDays() {
    beginAnew();
    for (const auto& card : std::exchange(cards_, {})) card->removeFromParent();
    shown_.clear();
    std::vector<Day> days = this->days();
    round_ = days.front().start;
    owned_ = countOwned(days);
    days.pop_back();
    const stage::Rect box = clip()->localBounds();
    double x = box.x + box.width / 2 - cardWidth * static_cast<double>(days.size()) / 2 - 4;
    for (const Day& day : days) {
        shown_.push_back(whenIs(day));
        const auto card = makeCard(day, shown_.back());
        card->x = x;
        card->y = box.y + cardTop;
        clip()->addChild(card);
        cards_.push_back(card);
        x += cardWidth;
    }
    showProgress();
    countDown();
}

std::shared_ptr<stage::Clip> PopupSocialGifting::makeCard(const Day& day, When when) {
    constexpr const char* clips[] = {"component_gifting_past", "component_gifting_present", "component_gifting_future"};
    constexpr const char* done[] = {"complete", "current_complete", ""};
    const auto card = context_.uiFactory->getNewMovieClip(clips[static_cast<int>(when)]);
    card->name = clips[static_cast<int>(when)];
    setTextField("txt_day", std::to_string(day.row->order), card.get());
    setIcon("img_container_gifting", day.row->image, card.get());
    if (when == When::future) return card;
    const bool owned = owns(day), mayAsk = when == When::present && context_.platform->page->has("PAGE.startGifting");
    if (owned) card->gotoAndStop(done[static_cast<int>(when)]);
    context_.viewMaster->convertTextFields(card.get());
    for (const char* const name : {askButton, buyButton}) {
        auto* const button = byName<stage::Clip>(name, card.get());
        if (!button) continue;
        button->visible = !owned && (name == buyButton || mayAsk);
        if (button->visible) connect(*button, *day.row);
        if (button->visible && name == askButton) button->y -= 33;  // above the other one
    }
    setTextField("txt_cost", formatted(day.row->cost), card.get());
    return card;
}

void PopupSocialGifting::connect(stage::Clip& button, const content::SocialGiftingVO& day) {
    connectButton(button);
    connectRowData(button, day);
}

void PopupSocialGifting::showProgress() {
    const std::vector<Day> all = days();
    const content::SocialGiftingVO& last = *all.back().row;
    const bool hasAll = countOwned(all) + 1 == std::ssize(all);
    const bool over = all.back().start < now();
    const bool collected = context_.scalarUtil->getScalar(last.uid) > 0;
    setFrame("gifting_progress_indicator", collected ? "complete" : hasAll ? "ready" : over ? "missed" : "not_ready");
    auto* const progress = byName<stage::Container>("gifting_progress_indicator", clip());
    context_.viewMaster->convertTextFields(progress);
    setIcon("img_container", last.image, progress);
    setTextField("txt_qty", last.quantity > 1 ? "x" + std::to_string(last.quantity) : "", progress);
    if (hasAll && !collected) connect(*byName<stage::Clip>(collectButton, progress), last);
}

std::string PopupSocialGifting::timeUntil(std::int64_t moment) const {
    const std::int64_t seconds = std::max<std::int64_t>(0, (moment - now()) / 1000);
    const std::int64_t hours = seconds / 3600, minutes = seconds / 60 % 60;
    return hours > 0 ? fmt::format("{:02}:{:02}:{:02}", hours, minutes, seconds % 60) : fmt::format("{:02}:{:02}", minutes, seconds % 60);
}

// A day that begins or ends gets another card, and one whose present has come.
void PopupSocialGifting::countDown() {
    const std::vector<Day> all = days();
    if (all.front().start != round_ || countOwned(all) != owned_) return showDays();
    for (std::size_t i = 0; i < cards_.size(); ++i) {
        if (whenIs(all[i]) != shown_[i]) return showDays();
        if (shown_[i] != When::past)
            setTextField("txt_time", timeUntil(shown_[i] == When::future ? all[i].start : all[i].end), cards_[i].get());
    }
    if (auto* const progress = byName<stage::Container>("gifting_progress_indicator", clip()); progress && byName(collectButton, progress))
        setTextField("txt_time", timeUntil(all.back().end), progress);
}

void PopupSocialGifting::selectRowData(const content::BaseVO& row, stage::DisplayObject& button) {
    const auto& day = static_cast<const content::SocialGiftingVO&>(row);
    if (button.name == collectButton) return collect();
    if (button.name == buyButton) return buy(day);
    const std::string answer = context_.room<KLVServices>().startGifting("request", day.scalar);
    if (answer != KLVServices::STATUS_OK) context_.log->error(".selectItem: gifting error = " + answer, this);
}

void PopupSocialGifting::buy(const content::SocialGiftingVO& day) {
    const store::Pack pack{{1, day.scalar}, {static_cast<double>(day.cost), "ps_hardCash"}};
    const auto buyNow = [this, &day, pack](const stage::DisplayObject& button) {
        context_.audio->play("snd_item_purchased");
        if (!store::buy(context_, pack, &button)) return;
        analytics::ZestBIEvents(context_.systemContext)
            .logBuySocialGift(day.collectionID + "_" + day.uid, day.cost, base::toInt32(context_.scalarUtil->getScalar("ps_hardCash")));
        if (isOpen()) showDays();
    };
    store::PopupMarketBuy::show(context_, {.name = day.descr,
                                           .description = "s_gifting_buy_desc",
                                           .image = day.image,
                                           .cost = pack.cost,
                                           .buy = base::guarded(this, buyNow)});
}

void PopupSocialGifting::collect() {
    const content::SocialGiftingVO& last = *days().back().row;
    if (context_.scalarUtil->getScalar(last.uid) > 0) return;
    context_.scalarUtil->addScalar(last.scalar, last.quantity, true);
    context_.scalarUtil->setScalar(last.uid, 1, true);
    analytics::ZestBIEvents(context_.systemContext).logCollectFinalSocialGift(last.collectionID + "_" + last.uid);
    showProgress();
}

}  // namespace social

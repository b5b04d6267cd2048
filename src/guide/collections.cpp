#include "guide/collections.h"

#include <algorithm>
#include <utility>

#include "assets/ui_factory.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/view_utils.h"
#include "commands/player_loader.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "guide/popup_collections.h"
#include "map/hud_view.h"
#include "map/map_event_handler.h"
#include "screens/view_master.h"

namespace guide {
namespace {

constexpr const char* unseenFinds = "unseen_finds";  // "col_drawer|1,col_beach|4", until the player has looked

}  // namespace

void Collections::connect() {
    context_.playerLoader->commands.addWaitingMessageHandler("finds", base::on<&Collections::handleFinds>(this));
    context_.hudView->lead(
        "ui_btn_collections",
        {.tap = base::on<&Collections::open>(this), .open = [this] { return areOn(); }, .waiting = [this] { return countWaiting(); }});
}

bool Collections::areOn() const { return context_.metaData->getConstantsBoolean("c_collections_enable"); }

std::vector<std::string> Collections::news() const { return base::split(context_.scalarUtil->getString(unseenFinds), ","); }

// What he hasn't seen, and the reward that he has yet to take.
int Collections::countWaiting(const content::CollectionsVO& collection) const {
    const auto isOfIt = [&](const std::string& find) { return find.starts_with(collection.uid + "|"); };
    return static_cast<int>(std::ranges::count_if(news(), isOfIt)) + (getHoldings(collection.uid).isComplete() ? 1 : 0);
}

int Collections::countWaiting() const {
    int count = 0;
    for (const auto* const collection : context_.metaData->all<content::CollectionsVO>()) count += countWaiting(*collection);
    return count;
}

void Collections::open() {
    const auto collections = context_.metaData->all<content::CollectionsVO>();
    const auto first = std::ranges::find_if(collections, [this](const auto* collection) { return countWaiting(*collection) > 0; });
    PopupCollections::getInstance(context_).open(first == collections.end() ? "" : (*first)->uid);
    context_.scalarUtil->setString(unseenFinds, "", true);
}

bool Collections::Holdings::isComplete() const {
    return std::ranges::all_of(counts, [](int count) { return count > 0; });
}

Collections::Holdings Collections::getHoldings(std::string_view collection) const {
    const std::vector<std::string> fields = base::split(context_.playerDataPersistence->getPlayerString(collection), "|");
    const auto field = [&](std::size_t index) { return index < fields.size() ? base::parseInt(fields[index]) : 0; };
    Holdings holdings{.status = static_cast<Status>(field(0))};
    for (std::size_t i = 0; i < itemCount; ++i) holdings.counts[i] = field(i + 1);
    return holdings;
}

std::size_t Collections::countFound(std::string_view collection) const {
    const Holdings holdings = getHoldings(collection);
    return holdings.status == COLLECTED
               ? itemCount
               : static_cast<std::size_t>(std::ranges::count_if(holdings.counts, [](int count) { return count > 0; }));
}

void Collections::store(const std::string& collection, const Holdings& holdings) {
    std::vector<std::string> fields = base::split(context_.playerDataPersistence->getPlayerString(collection), "|");
    fields.resize(std::max(fields.size(), 1 + itemCount));  // what stands behind them stays
    fields[0] = std::to_string(holdings.status);
    std::ranges::transform(holdings.counts, fields.begin() + 1, [](int count) { return std::to_string(count); });
    const std::string text = base::join(fields, "|");
    context_.playerDataPersistence->setPlayerString(collection, text, true);
    context_.log->info("Collection: " + collection + " set to " + text, this);
}

void Collections::updateUserCollection(const std::string& collection, std::size_t item, int found) {
    if (item >= itemCount) return;
    Holdings holdings = getHoldings(collection);
    holdings.counts[item] += found;
    if (holdings.isComplete()) holdings.status = DONE;
    store(collection, holdings);
}

bool Collections::finishCollection(const std::string& collection) {
    const auto* const row = context_.metaData->find<content::CollectionsVO>(collection);
    Holdings holdings = getHoldings(collection);
    if (!row || !holdings.isComplete()) return false;
    for (int& count : holdings.counts) --count;
    holdings.status = COLLECTED;
    store(collection, holdings);
    context_.scalarUtil->addScalar(row->rewardItem, row->rewardQuantity, true);
    return true;
}

// They may come with a login, before the player's values are there.
void Collections::handleFinds(const base::Value& messages) {
    context_.playerDataPersistence->whenFiltered([this, messages] {
        std::vector<std::string> finds = news();
        for (const base::Value& message : messages.items()) {
            const base::Value& find = message["message"];
            updateUserCollection(find["collection"].text(), static_cast<std::size_t>(find["item"].toInt()), 1);
            finds.push_back(find["collection"].text() + "|" + find["item"].text());
        }
        context_.scalarUtil->setString(unseenFinds, base::join(finds, ","), true);
        context_.mapEvents->addMapShownCallback(base::on<&Collections::showNews>(this));
    });
}

// The last one stands for all. Whatever else the map has to show waits until it has been seen.
void Collections::showNews() {
    const std::vector<std::string> finds = news();
    if (finds.empty()) return;
    const std::vector<std::string> last = base::split(finds.back(), "|");
    const auto* const collection = context_.metaData->find<content::CollectionsVO>(last.front());
    const auto item = static_cast<std::size_t>(base::parseInt(last.back()));
    const auto show = context_.uiFactory->getNewMovieClip("component_find");
    if (!collection || item >= collection->items.size() || !show) return;
    const auto& prize = context_.metaData->get<content::PrizesVO>(collection->items[item]);
    clips::ViewUtils::replaceImgContainerIcon(show->child<stage::Container>("img_container"), prize.image, *context_.assetHash);
    context_.viewMaster->convertTextFields(show.get());
    context_.viewMaster->setTextField("txt_find", prize.title, show.get(), true);
    context_.audio->play("snd_token_completed");
    context_.hudView->flyToButton("ui_btn_collections", show, context_.mapEvents->holdMapShownCallbacks());
}

}  // namespace guide

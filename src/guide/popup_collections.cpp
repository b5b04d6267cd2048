#include "guide/popup_collections.h"

#include "assets/ui_factory.h"
#include "clips/recyclable.h"
#include "content/rows/reward_rows.h"
#include "content/rows/tutorial_rows.h"
#include "guide/collections.h"
#include "guide/popup_collections_tips.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/tweens.h"

namespace guide {

PopupCollections::PopupCollections(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupCollections", .clip = "popup_collections"}) {
    buttons_ = {{"btn_close"},
                {"ui_btn_arrow_left", [this] { turn(-1); }, [this] { return page_ > 0; }},
                {"ui_btn_arrow_right", [this] { turn(1); }, [this] { return page_ < lastPage_; }}};
}

void PopupCollections::open(std::string_view first) {
    first_ = first;
    ClipEventHandler::open();
}

void PopupCollections::initEveryTime() {
    newButtonEffects();
    screens::ScrollList::Rows rows;
    for (const auto* const collection : context_.metaData->all<content::CollectionsVO>()) rows.push_back(makeRow(*collection));
    std::erase(rows, nullptr);
    if (!context_.mobileVersion) return showPages(rows);
    constexpr double side = 28, above = 20;
    list_.show(context_, clip()->childByName("mask_collections"), rows,
               {.spacing = 10, .padding = {.left = side, .top = above, .bottom = 20}, .hasBar = false});
    const auto first = std::ranges::find(rows, first_, &stage::DisplayObject::name);
    if (first != rows.end() && list_.container()) list_.container()->setScrollPosOnAxis((*first)->y - above);
}

void PopupCollections::removeConnections() {
    list_.clear();
    if (const auto pages = std::exchange(pages_, nullptr)) pages->removeFromParent();
}

void PopupCollections::showPages(const screens::ScrollList::Rows& rows) {
    constexpr std::size_t perPage = 3;
    constexpr double gap = 10;
    removeConnections();
    stage::DisplayObject* const window = clip()->childByName("mask_collections");
    if (!window || rows.empty()) return;
    window->visible = false;
    const stage::Rect room = window->bounds(*clip());
    pages_ = clips::RecyclableSprite::make(clip(), "pages");
    clip()->setChildIndex(*pages_, clip()->childIndex(*window) + 1);  // below the arrows
    pages_->x = room.x;
    pages_->y = room.y;
    const double height = (room.height - gap) / perPage, scale = (height - gap) / rows.front()->height();
    for (std::size_t i = 0; i < rows.size(); ++i) {
        rows[i]->scaleX = rows[i]->scaleY = scale;
        rows[i]->x = static_cast<double>(i / perPage) * room.width + (room.width - rows[i]->width()) / 2;
        rows[i]->y = gap + static_cast<double>(i % perPage) * height;
        pages_->addChild(rows[i]);
    }
    const auto first = std::ranges::find(rows, first_, &stage::DisplayObject::name);
    page_ = first == rows.end() ? 0 : static_cast<int>((first - rows.begin()) / perPage);
    lastPage_ = static_cast<int>((rows.size() - 1) / perPage);
    pages_->scrollRect = stage::Rect{page_ * room.width, 0, room.width, room.height};
    connectButtons();
}

void PopupCollections::turn(int way) {
    page_ += way;
    const reel::StepOptions glide{.dur = 500, .easing = reel::EASE_OUT};
    const auto list = context_.pauseAnimControl->attachAnimList(this, pages_, true);
    reel::Blur::make(*list, 8, 0, glide);
    reel::Path::make(*list, {page_ * pages_->scrollRect->width, 0}, glide, true);
    connectButtons();
}

std::shared_ptr<stage::Clip> PopupCollections::makeRow(const content::CollectionsVO& collection) {
    const auto row = context_.uiFactory->getNewMovieClip("component_collections_items");
    if (!row) return nullptr;
    row->name = collection.uid;
    const Collections::Holdings holdings = context_.room<Collections>().getHoldings(collection.uid);
    for (std::size_t i = 0; i < std::min(collection.items.size(), Collections::itemCount); ++i) {
        const bool missing = holdings.status == Collections::IN_PROGRESS && holdings.counts[i] < 1;
        addItem(*row, collection.items[i], i, missing);
    }
    showReward(*row, collection);
    return row;
}

void PopupCollections::addItem(stage::Clip& row, const std::string& prize, std::size_t index, bool missing) {
    const auto item = context_.uiFactory->getNewMovieClip("component_collections_item");
    if (!item) return;
    constexpr double left = 95, top = 110, gap = 12;
    item->name = prize;
    item->x = left + static_cast<double>(index) * (item->width() + gap);
    item->y = top;
    row.addChild(item);
    const auto& content = context_.metaData->get<content::PrizesVO>(prize);
    clips::ViewUtils::replaceImgContainerIcon(fetchImgCont(item.get()), content.image, *context_.assetHash, {.grey = missing});
    if (!missing) return;
    fetchImgCont(item.get())->alpha = 0.5;
    if (const auto info = context_.uiFactory->getNewMovieClip("component_btn_info")) {
        info->x = 20;
        info->y = -70;
        item->addChild(info);
    }
    control().connectItem(*item);
    control().connectRowData(*item, content);
}

// A mystery until it has been collected.
void PopupCollections::showReward(stage::Clip& row, const content::CollectionsVO& collection) {
    const Collections::Holdings holdings = context_.room<Collections>().getHoldings(collection.uid);
    const bool waits = holdings.isComplete(), collected = holdings.status == Collections::COLLECTED;
    row.gotoAndStop(waits ? "done" : collected ? "collected" : "in_progress");
    setTextField("collection_name_txt", collection.title, &row);
    setTextField("rewards_amount", formatted(collection.rewardQuantity), &row);
    const std::string mystery = context_.metaData->getConstantsString("c_mystery_image");
    clips::ViewUtils::replaceImgContainerIcon(row.child<stage::Container>("rewards_icon_container"),
                                              collected || mystery.empty() ? collection.image : mystery, *context_.assetHash);
    if (auto* const old = row.childByName("collect")) old->removeFromParent();
    if (!waits) return;
    const auto button = context_.uiFactory->getNewMovieClip("component_btn_collections_collect");
    if (!button) return;
    button->name = "collect";
    button->x = 709;
    button->y = 5;
    row.addChild(button);
    setTextField("txt_label", "s_collectionsl_btn_collect", button.get());
    connectButton(*button, {.passEvent = true});
    control().connectRowData(*button, collection);
}

void PopupCollections::selectRowData(const content::BaseVO& row, stage::DisplayObject& object) {
    if (const auto* const prize = dynamic_cast<const content::PrizesVO*>(&row)) {
        context_.audio->play("snd_click_generic");
        PopupCollectionsTips::show(context_, prize->uid);
    } else if (const auto* const collection = dynamic_cast<const content::CollectionsVO*>(&row);
               collection && context_.room<Collections>().finishCollection(collection->uid)) {
        context_.audio->play("snd_item_purchased");
        showReward(static_cast<stage::Clip&>(*object.parent()), *collection);
    }
}

}  // namespace guide

#include "store/store_items_new_status_view_list.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"

namespace store {
namespace {

constexpr const char* listKey = "store_new_items";

}  // namespace

StoreItemsNewStatusViewList::StoreItemsNewStatusViewList(const game::CorvaneContext& context)
    : context_(context), most_(base::toInt32(context.metaData->getConstantsNumber("c_store_max_new_item_views", 3))) {
    for (const std::string& entry : base::split(context.scalarUtil->getString(listKey), "|"))
        if (const std::size_t sign = entry.find('*'); sign != std::string::npos)
            items_.push_back({base::parseInt(entry.substr(0, sign)), entry.substr(sign + 1)});
}

bool StoreItemsNewStatusViewList::isItemNew(std::string_view set) {
    const auto item = std::ranges::find(items_, set, &Item::set);
    return item != items_.end() && item->views <= most_ && ++item->views;
}

void StoreItemsNewStatusViewList::addItemToCurrentStoreList(std::string_view set) {
    if (std::ranges::find(items_, set, &Item::set) == items_.end()) items_.push_back({0, std::string(set)});
}

void StoreItemsNewStatusViewList::removeUpgradedItemFromNewStatusList(std::string_view set) {
    if (std::erase_if(items_, [&](const Item& item) { return item.set == set; }) > 0) saveStoreItemsNewStatusViewList();
}

void StoreItemsNewStatusViewList::saveStoreItemsNewStatusViewList() const {
    std::vector<std::string> entries;
    for (const Item& item : items_) entries.push_back(std::to_string(item.views) + "*" + item.set);
    if (!entries.empty()) context_.scalarUtil->setString(listKey, base::join(entries, "|"), true);
}

}  // namespace store

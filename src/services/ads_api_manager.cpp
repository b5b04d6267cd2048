#include "services/ads_api_manager.h"

#include "base/encoding.h"
#include "base/log.h"
#include "base/numbers.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"

namespace services {

platform::Store& AdsApiManager::kept() const { return context_.platform->stores->open("AdApiChoices"); }

void AdsApiManager::choose(int next) {
    choice_ = next;
    kept().set(name_ + "choiceIndex", std::to_string(next));
}

std::string AdsApiManager::getNextChoice() {
    if (order_.empty()) return complete_ ? "" : defaultAPI;
    const std::size_t now = static_cast<std::size_t>(choice_) % order_.size();
    choose(static_cast<int>(now) + 1);
    return order_[now];
}

void AdsApiManager::removeChoiceFromList(std::string_view partner) {
    std::erase(order_, partner);
    choose(0);
}

void AdsApiManager::loadData(std::string_view token, std::string_view name) {
    if (!name_.empty()) return;
    name_ = name;
    choice_ = std::max(0, base::parseInt(kept().get(name_ + "choiceIndex").text()));
    const std::string address = context_.systemContext.mobileContext->config["adOrderUrl"].text();
    loading_ = context_.platform->http->send({address + "/v5/publisher/sdkorder/?token=" + base::uriEncode(token)},
                                             base::on<&AdsApiManager::answered>(this));
}

void AdsApiManager::answered(const platform::HttpAnswer& answer) {
    if (!answer) return take(kept().get(name_ + "json").text());
    complete_ = true;
    take(answer.body);
    kept().set(name_ + "json", answer.body);
    loaded.call();
}

// What can't be read leaves the order as it was.
void AdsApiManager::take(const std::string& json) {
    base::guard("order of the advertisements", [&] {
        const base::Value order = json.empty() ? base::Value() : base::parseJson(json)["response"]["sdk_order"];
        if (!order.isList()) return;
        order_.clear();
        for (const base::Value& partner : order.items()) order_.push_back(partner.text());
    });
}

}  // namespace services

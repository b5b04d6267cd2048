#include <algorithm>
#include <optional>

#include "base/encoding.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_source.h"
#include "base/time_window.h"
#include "localserver/commands.h"
#include "localserver/network.h"

namespace localserver {
namespace {

using base::Value;

struct Sale {
    std::string product;
    std::string order{};  // "" for the test store, whose purchases are told apart by their commands
};

// Nothing is charged in the test store. The store of the phones signs what it has sold.
std::optional<Sale> readReceipt(Asked& asked) {
    const std::string vendor = asked.text("vendorKey"), receipt = asked.text("receipt");
    if (vendor == "mockStore" && !receipt.empty() && receipt == asked.content.testStoreReceipt)
        return Sale{base::parseJson(asked.text("extraParams"))["productId"].text()};
    if (vendor != "googleV3") return {};
    const Value parts = base::parseJson(receipt);
    const std::string data = parts["signedData"].text();
    if (data.empty() || parts["signature"].text() != signOrder(asked.records, data)) return {};
    const Value order = base::parseJson(data);
    return Sale{order["productId"].text(), order["orderId"].text()};
}

Value rowOf(const Asked& asked, const std::string& product) {
    const Value rows = asked.content.sheet("InAppPurchase");
    for (const auto& [uid, row] : rows.entries())
        if (row["product_id"].text() == product) return row;
    throw Refusal(refusedStatus, "There is no product " + product + ".");
}

// The first reward of a pack is what a sale makes larger.
void deliver(Asked& asked, const std::string& player, const Value& row, bool onSale) {
    const Value bundles = asked.content.sheet("MobileBundles");
    const std::int64_t saleAmount = onSale ? row["sale_currency_amount"].toInt64() : 0;
    bool first = true;
    for (const Value& item : row["reward"].items()) {
        Reward reward(item.text());
        if (std::exchange(first, false) && saleAmount > 0) reward.amount = saleAmount;
        Value credited = Value::record({{reward.key, reward.amount}});
        if (const Value& bundle = bundles[reward.key]; !bundle.isNone()) {
            credited = sumOf(bundle["reward"]);
            const std::string bought = asked.records.note(player, boughtBundles).text();
            asked.records.setNote(player, boughtBundles, (bought.empty() ? "" : bought + ",") + reward.key);
        }
        const std::string name = reward.key == "ps_special_tokens" ? "specialTokens" : reward.key;
        asked.records.post(player, "transactions", Value::record({{name, reward.amount}}), credited);
    }
    Value spent = asked.records.note(player, "purchases");
    asked.records.setNote(player, "purchases", spent.push(Value::list({asked.seconds(), row["premium_price"].number()})));
    asked.records.keep(player, "mostRecentMonetizationDate", base::numberToText(asked.now));
    asked.records.post(player, "purchaseChannel", asked.seconds());
}

}  // namespace

bool isOnSale(const Content& content, std::string_view currency, std::int64_t now) {
    const Value constants = content.sheet("Constants");
    const std::string aboutGems = base::lowerCase(constants["c_web_sale_is_currency_hardcash"]["value"].text());
    return currency == (aboutGems.empty() || aboutGems == "true" ? "ps_hardCash" : "ps_softCash") &&
           base::runs(constants["c_web_sale_start_end_time"]["value"].text(), now);
}

Value verifyReceipt(Asked& asked) {
    const std::optional<Sale> sale = readReceipt(asked);
    if (!sale) throw Refusal(refusedStatus, "The store doesn't know this receipt.");
    if (const Value owner = asked.records.note("", "order " + sale->order); !sale->order.empty() && !owner.isNone()) {
        // Whoever has connected an account since then bought it as the device's own player.
        if (owner != asked.player && owner != asked.device.id) throw Refusal(refusedStatus, "Somebody else has bought this.");
        return Value::record();  // and has got it
    }
    // What the button said that he tapped: for this order, else when he last bought the product.
    const auto promised = [&](const std::string& what) { return asked.records.value(asked.player, "on_sale_" + what); };
    const Value ofOrder = promised(sale->order);
    deliver(asked, asked.player, rowOf(asked, sale->product), (ofOrder.isNone() ? promised(sale->product) : ofOrder).truthy());
    if (!sale->order.empty()) asked.records.setNote("", "order " + sale->order, asked.player);
    return Value::record();
}

// The page asks again when an answer was lost. Whoever has seen a sale gets what it promised, though he may take some time to pay.
Value pageSell(Asked& asked) {
    const std::string player = asked.text("player"), product = asked.text("productId"), order = asked.text("order");
    const std::string name = "page order " + order;
    const Value wanted = Value::list({player, product}), sold = asked.records.note("", name);
    if (order.empty()) throw Refusal(refusedStatus, "Each purchase needs an order of its own.");
    if (asked.records.secretOf(player).empty()) throw Refusal(mismatchStatus, "Nobody here has this name.");
    if (!sold.isNone() && sold != wanted) throw Refusal(refusedStatus, "This order was for somebody or something else.");
    if (sold.isNone()) {
        constexpr std::int64_t hour = 3600 * 1000;
        const std::int64_t seen = asked.arguments.has("seen") ? asked.arguments["seen"].toInt64() : asked.now - hour;
        const Value row = rowOf(asked, product);
        const std::string currency = Reward(row["reward"][0].text()).key;
        deliver(asked, player, row, isOnSale(asked.content, currency, asked.now) || isOnSale(asked.content, currency, seen));
    }
    asked.records.setNote("", name, wanted);
    return Value::record({{"payment_id", order}});
}

// Dates are written 2030-01-31; both days count.
Value moneySpent(Asked& asked) {
    const auto midnight = [&](std::string_view name) {
        return base::getUTCTime(base::replaceAll(asked.text(name), "-", "/")).value_or(0) / 1000;
    };
    double sum = 0;
    for (const Value& purchase : asked.records.note(asked.player, "purchases").items())
        if (purchase[0].toInt64() >= midnight("startDate") && purchase[0].toInt64() < midnight("endDate") + day / 1000)
            sum += purchase[1].number();
    return Value::record({{"spent", sum}});
}

// A boost of the energy outlasts the session: the next login tells how much of it is left. One more prolongs it.
Value startBoost(Asked& asked) {
    const std::string uid = asked.text("powerupUID");
    const Value row = asked.content.sheet("PowerUps")[uid];
    const std::int64_t from = std::max(asked.records.note(asked.player, "boost")["ends"].toInt64(), asked.now);
    asked.records.setNote(asked.player, "boost",
                          Value::record({{"uid", uid}, {"ends", from + row["duration"].toInt64() * 1000}, {"unit", row["bonus_amount"]}}));
    return Value::record();
}

Value endBoost(Asked& asked) {
    asked.records.setNote(asked.player, "boost", {});
    return Value::record();
}

Value adReward(Asked& asked) {
    const Value most = asked.content.sheet("Constants")["c_incentiveAdsWatchMax"]["value"];
    Value watched = asked.records.note(asked.player, "ads");
    if (watched["end"].toInt64() <= asked.now) watched = Value::record({{"end", asked.now + day}, {"count", 0}});
    // The game lets one more than this start in a day.
    if (watched["count"].toInt64() > (most.isNone() ? 100 : most.toInt64())) throw Refusal(refusedStatus, "That is enough for today.");
    asked.records.setNote(asked.player, "ads", watched.set("count", watched["count"].toInt64() + 1));

    const Value table = asked.content.sheet("IncentiveAdPrizeTable")[asked.text("incentiveAdPrizeTableUID")];
    const Value tier = asked.content.sheet("IncentiveAdPrizeTableTier")[draw(asked, table["rewardTiers"])];
    const std::string reward = draw(asked, tier["rewards"]);
    asked.credit(sumOf(Value::list({reward})));
    return Value::record({{"incentiveAdReward", reward}});
}

// ---- The prize machine: so many turns a day as the content has. The prize is drawn here, and both price and prize count with the answer.

namespace {

Value gachaState(Asked& asked) {
    const std::int64_t today = asked.now / day;
    const Value played = asked.records.note(asked.player, "gacha");
    const std::int64_t turn = played["day"].toInt64() == today ? played["turn"].toInt64() : 0;
    const Value turns = asked.content.sheet("GachaTurn");
    const bool left = turn < static_cast<std::int64_t>(turns.size());
    constexpr std::int64_t up = 999;  // to whole seconds: when they are over, the new day has begun
    const bool freeTurnWaits = turn == 0 && left;
    return Value::record({{"popupToBeShown", freeTurnWaits},
                          {"remainingTimeToReset", ((today + 1) * day - asked.now + up) / 1000},
                          {"turnUID", left ? Value(turns.entries().at(static_cast<std::size_t>(turn)).first) : Value()},
                          {"turnNumber", turn}});
}

}  // namespace

Value gachaTurn(Asked& asked) { return Value::record({{"gachaTurn", gachaState(asked)}}); }

Value gachaReward(Asked& asked) {
    static const Value usual = Value::list({"40|5*ps_supplies", "30|50*ps_softCash", "20|150*ps_softCash", "10|3*ps_hardCash"});
    const Value state = gachaState(asked);
    if (state["turnUID"].isNone() || state["turnNumber"] != asked.arguments["turnNumber"])
        throw Refusal(refusedStatus, "It is not this turn's time.");
    const Value row = asked.content.sheet("GachaTurn")[state["turnUID"].text()];
    const std::string currency = row["currency_type"].text();
    if (const std::int64_t price = row["value"].toInt64(); price > 0 && currency != "free") {
        if (asked.records.value(asked.player, currency).toInt64() < price) throw Refusal(refusedStatus, "The player can't pay this turn.");
        asked.credit(Value::record({{currency, -price}}));
    }
    asked.records.setNote(asked.player, "gacha", Value::record({{"day", asked.now / day}, {"turn", state["turnNumber"].toInt64() + 1}}));
    const Reward reward(draw(asked, row["rewards"].isNone() ? usual : row["rewards"]));
    asked.credit(Value::record({{reward.key, reward.amount}}));
    Value result = gachaState(asked);
    return Value::record({{"gachaRewards", result.set("rewardsValue", reward.amount).set("key", reward.key)}});
}

}  // namespace localserver

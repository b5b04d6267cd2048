#include "outside/billing.h"

#include <algorithm>

#include "base/encoding.h"
#include "outside/people.h"

namespace outside {
namespace {

constexpr const char* openPurchases = "purchases";

}  // namespace

Billing::~Billing() { world_.platform.dialogs->withdraw(box_); }

base::Value Billing::call(std::string_view function, const base::Value::List& arguments) {
    if (function == "init") report(function, "setupSucceeded", {});
    if (function == "getProducts") report(function, "productsReceived", details(arguments[0]));
    if (function == "restore") report(function, "restored", world_.kept().get(openPurchases));
    if (function == "buy") offer(arguments[0].text());
    if (function == "finish") finish(arguments[1].text());
    return world_.now(function);
}

void Billing::report(std::string_view call, const char* code, const base::Value& usual) {
    world_.tell(call, usual, base::guarded(this, [this, code](const base::Value& value) { status.call(code, base::writeJson(value)); }));
}

const base::Value& Billing::find(std::string_view productId) const {
    static const base::Value none;
    for (const base::Value& product : world_.people["store"].items())
        if (product["productId"].text() == productId) return product;
    return none;
}

// Of those that it sells
base::Value Billing::details(const base::Value& ids) const {
    base::Value list = base::Value::list();
    for (const base::Value& id : ids.items())
        if (const base::Value& product = find(id.text()); !product.isNone())
            list.push(base::Value::record({{"productId", id}, {"price", world_.price(product["price"])}}));
    return list;
}

void Billing::offer(const std::string& productId) {
    const base::Value& product = find(productId);
    if (product.isNone()) return fail("There is no such product.");
    box_ = [this, productId](int button) { button == 1 ? sell(productId) : fail("The player has changed his mind."); };
    world_.platform.dialogs->show({.title = world_.say(product["title"]),
                                   .text = world_.price(product["price"]) + "\n\n" + world_.say("Nothing is charged here."),
                                   .buttons = {world_.say("Not now"), world_.say("Buy")},
                                   .answered = box_,
                                   .from = world_.say("Test store")});
}

// The game server knows the store, and what it signs.
void Billing::sell(const std::string& productId) {
    const base::Value what = base::Value::record({{"productId", productId}, {"packageName", world_.platform.device.appId}});
    askServer(world_, world_.server + "store", "store.sell", what,
              base::guarded(this, [this](const base::Value& purchase) { sold(purchase); }));
}

void Billing::sold(const base::Value& purchase) {
    if (!purchase.isRecord()) return fail("The store can't be reached.");
    base::Value open(world_.kept().get(openPurchases).items());
    if (!world_.kept().set(openPurchases, open.push(purchase))) return fail("The phone is full.");
    report("buy", "purchaseSucceeded", purchase);
}

void Billing::finish(const std::string& receipt) {
    const base::Value signature = base::parseJson(receipt)["signature"];
    base::Value::List open = world_.kept().get(openPurchases).items();
    std::erase_if(open, [&](const base::Value& purchase) { return purchase["signature"] == signature; });
    world_.kept().set(openPurchases, open);
}

}  // namespace outside

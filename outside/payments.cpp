#include "outside/payments.h"

#include "base/encoding.h"
#include "base/has.h"
#include "base/number_formatter.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_window.h"
#include "localserver/commands.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "outside/paint.h"
#include "outside/people.h"

namespace outside {
namespace {

using base::Value;

constexpr const char* service = "https://payments.invalid/";  // as the game's configuration names it

// A field of the query
std::string fieldOf(const std::string& address, const std::string& name) {
    for (const std::string& field : base::split(address.substr(address.find('?') + 1), "&"))
        if (field.starts_with(name + "=")) return base::uriDecode(field.substr(name.size() + 1)).value_or("");
    return {};
}

localserver::Reward rewardOf(const Value& product) { return localserver::Reward(product["reward"][0].text()); }

}  // namespace

Payments::Payments(World& world) : world_(world), content_(localserver::packagedContent(*world.platform.files)) {
    world.platform.http->bind(
        service, [this](const platform::HttpRequest& request) { return platform::Http::LocalAnswer{answer(request.address)}; });
}

// ---- What is on offer

platform::HttpAnswer Payments::answer(const std::string& address) const {
    if (!isOpen()) return {.status = 404};
    const auto isAbout = [&](std::string_view path) { return address.starts_with(service + std::string(path)); };
    if (isAbout("offer_icon.png")) return localserver::answerPicture(content_.picture("img_offer_icon"));
    if (isAbout("adunit")) {
        const Value icon =
            Value::record({{"type", "imageAndLink"}, {"image", service + std::string("offer_icon.png")}, {"link", "monetizationPage"}});
        return {.status = 200, .body = base::writeJson(icon)};
    }
    if (!isAbout("monetization/payment/v1?")) return {.status = 404};
    return {.status = 200, .body = base::writeJson(offer(fieldOf(address, "currency"), fieldOf(address, "zone")))};
}

bool Payments::isOnSale(std::string_view currency) const {
    return localserver::isOnSale(content_, "ps_" + std::string(currency) + "Cash", world_.platform.time->sinceEpoch());
}

// A price point has the number of its product's row.
Value Payments::offer(std::string_view currency, std::string_view zone) const {
    const Value rows = content_.sheet("InAppPurchase"), bundles = content_.sheet("MobileBundles");
    const bool isDeal = zone.empty(), isBundle = isDeal || currency == "special_offer";  // a deal is for those who have never paid
    const bool sale = zone == "bonus" && isOnSale(currency);
    const auto runs = [this](const Value& bundle) {
        return base::runs(bundle["start_date_time"].text() + "-" + bundle["end_date_time"].text(), world_.platform.time->sinceEpoch());
    };
    Value points = Value::list();
    for (std::size_t i = 0; i < rows.entries().size(); ++i) {
        const Value& product = rows.entries().at(i).second;
        if (!base::has(product["tags"].items(), Value("fb"))) continue;
        const localserver::Reward reward = rewardOf(product);
        const auto add = [&](const Value& now, const Value& otherwise) {
            points.push(Value::record({{"id", i},
                                       {"productId", product["product_id"]},
                                       {"price", product["premium_price"]},
                                       {"points", now},
                                       {"original_points", otherwise}}));
        };
        if (isBundle) {
            const Value amount = isDeal ? product["currencyAmount"] : Value(reward.amount);
            if (isDeal == (product["new_payer"].text() == "Y") && runs(bundles[reward.key])) add(amount, amount);
        } else if (sale && reward.key == "ps_" + std::string(currency) + "Cash" && product["sale_currency_amount"].toInt() > 0 &&
                   !product.has("bonus_amount")) {  // it brings more than a window of the sale can say
            add(product["sale_currency_amount"], reward.amount);
        }
    }
    return Value::record({{"result", "success"}, {"available", points.size() > 0}, {"price_points", points}});
}

// ---- Paying

void Payments::openDialog(int pricePoint, const Value& offer, const Ended& ended) {
    const Value rows = content_.sheet("InAppPurchase");
    for (const Value& point : offer["price_points"].items())
        if (point["id"] == pricePoint && pricePoint >= 0 && static_cast<std::size_t>(pricePoint) < rows.entries().size())
            return ask(rows.entries().at(static_cast<std::size_t>(pricePoint)).second, ended);
    ended(Value::record());
}

void Payments::ask(const Value& product, const Ended& ended) {
    Value title;
    for (const Value& sold : world_.people["store"].items())
        if (sold["productId"] == product["product_id"]) title = sold["title"];
    const auto tell = [this](const Value& title, const char* text) {
        world_.platform.dialogs->show(
            {.title = world_.say(title), .text = world_.say(text), .buttons = {world_.say("Close")}, .from = world_.say("Test page")});
    };
    const auto paid = [this, title, tell, ended](const Value& payment) {
        shelf_ = nullptr;  // it would hide what has come
        tell(title, "Thank you! It is yours now.");
        ended(payment);
    };
    const auto failed = [tell, ended] {
        tell("Zestoria", "This didn't work. You have paid nothing.");
        ended(Value::record());
    };
    const auto answered = [this, product, seen = world_.platform.time->sinceEpoch(), ended, paid, failed](int button) {
        if (button == 0) return ended(Value::record());
        const std::string order = base::hexEncode(base::secureRandomBytes(8));
        askServer(world_, server, "page.sell",
                  Value::record({{"player", player}, {"productId", product["product_id"]}, {"order", order}, {"seen", seen}}),
                  [paid, failed](const Value& payment) { payment.isRecord() ? paid(payment) : failed(); });
    };
    world_.platform.dialogs->show({.title = world_.say(title),
                                   .text = world_.price(product["premium_price"]) + "\n\n" + world_.say("Nothing is charged here."),
                                   .buttons = {world_.say("Not now"), world_.say("Buy")},
                                   .answered = answered,
                                   .from = world_.say("Test page")});
}

// ---- The shelf

namespace {

// What a pack holds now; in a sale beside what it holds otherwise.
void writeAmount(stage::Container& tile, const std::string& usual, const std::string& onSale, paint::Words how, const stage::Rect& row) {
    if (onSale.empty()) return tile.addChild(paint::words(usual, how, row.x, row.y, row.width));
    constexpr double gap = 24, beyond = 6, thick = 5;
    const double half = (row.width - gap) / 2;
    how.align = stage::Align::left;
    tile.addChild(paint::words(onSale, how, row.x + half + gap, row.y, half));
    how.align = stage::Align::right;
    how.size = 42;
    const auto before = paint::words(usual, how, row.x, row.y + 7, half);
    before->alpha = 0.6;
    tile.addChild(before);
    const auto strike = stage::Shape::make();
    const double wide = before->textWidth() + 2 * beyond;
    strike->drawing.rectangle({row.x + half + beyond - wide, row.y + 36, wide, thick}, paint::red);
    tile.addChild(strike);
}

}  // namespace

void Payments::showShelf(const std::string& currency, const Ended& ended) {
    const platform::Platform& platform = world_.platform;
    const auto stage = stage::Stage::make(platform.stage->stageWidth(), platform.stage->stageHeight());
    const bool onSale = isOnSale(currency);
    drawShelf(*stage, currency, onSale, [this, ended](const Value& product) { ask(product, ended); });
    stage->addEventListener(stage::events::enterFrame, [this, currency, onSale, ended] {
        if (isOnSale(currency) != onSale) showShelf(currency, ended);  // the sale has begun or ended meanwhile
    });
    stage->addEventListener(stage::events::keyDown, [this](stage::Event& event) {
        if (event.keyCode != stage::keys::back && event.keyCode != stage::keys::escape) return;
        event.preventDefault();
        shelf_ = nullptr;
    });
    shelf_ = world_.platform.above.show(stage);
}

void Payments::drawShelf(stage::Stage& stage, std::string_view currency, bool onSale,
                         const std::function<void(const Value& product)>& chosen) {
    constexpr double room = 1480, height = 1020, margin = 50, gap = 30, head = 150, outline = 7;
    constexpr int columns = 3;
    constexpr stage::Argb ink = 0x4a1f0d, paper = 0xfff7e6, card = 0xffe9c4, leaf = 0x7fd52b, shade = 0x2c8a12;  // as its dialogs
    const paint::Words title{.size = 76, .colour = 0xffffff, .align = stage::Align::left, .font = "Game Title", .outline = 0.085},
        amount{.size = 52, .colour = ink, .font = "Game Words"},
        price{.size = 52, .colour = 0xffffff, .font = "Game Title", .outline = 0.085};
    const double left = (stage.stageWidth() - room) / 2, top = (stage.stageHeight() - height) / 2;
    const auto plate = [](stage::Drawing& drawing, const stage::Rect& area, stage::Argb face, stage::Argb side, double corner) {
        drawing.rectangle({area.x - outline, area.y - outline, area.width + 2 * outline, area.height + 2 * outline}, ink, 1,
                          corner + outline);
        drawing.rectangle(area, side, 1, corner);
        drawing.rectangle({area.x, area.y, area.width, area.height - 12}, face, 1, corner);
    };
    stage.drawing.rectangle({0, 0, stage.stageWidth(), stage.stageHeight()}, 0x000000, 0.55);
    plate(stage.drawing, {left, top, room, height}, paper, 0xe5b06e, 60);
    stage.addChild(paint::words(world_.say(currency == "soft" ? "Coins" : "Gems"), title, left + margin, top + 18, 700));
    stage.addChild(paint::words(world_.say("Test page") + ": " + world_.say("Nothing is charged here."),
                                {.size = 30, .colour = paint::grey, .align = stage::Align::left}, left + margin, top + 104, 900));
    const auto close = paint::button(world_.say("Close"), {left + room - margin - 260, top + 32, 260, 92}, 0x3fb9fa, 46, price,
                                     [this] { shelf_ = nullptr; });
    plate(close->drawing, {0, 0, 260, 92}, 0x3fb9fa, 0x0f68b4, 46);
    stage.addChild(close);

    const double width = (room - 2 * margin - (columns - 1) * gap) / columns, tall = (height - head - margin - gap) / 2;
    const base::NumberFormatter formatter(world_.platform.device.localeId);
    int number = 0;
    for (const auto& [uid, product] : content_.sheet("InAppPurchase").entries()) {
        const localserver::Reward reward = rewardOf(product);
        if (reward.key != "ps_" + std::string(currency) + "Cash" || !base::has(product["tags"].items(), Value("fb"))) continue;
        const double x = left + margin + number % columns * (width + gap), y = top + head + number / columns * (tall + gap);
        ++number;
        const auto tile = paint::button(uid, {x, y, width, tall}, card, 40, [chosen, product = product] { chosen(product); });
        tile->addChild(paint::picture(world_.platform, product["image"].text(), {(width - 310) / 2, 16, 310, 194}));
        const double usual = static_cast<double>(reward.amount), more = onSale ? product["sale_currency_amount"].number() : 0;
        writeAmount(*tile, formatter.number(usual), more > 0 ? formatter.number(more) : "", amount, {0, 210, width});
        plate(tile->drawing, {50, tall - 112, width - 100, 88}, leaf, shade, 44);
        tile->addChild(paint::words(world_.price(product["premium_price"]), price, 50, tall - 110, width - 100));
        stage.addChild(tile);
    }
}

}  // namespace outside

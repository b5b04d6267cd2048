#include "analytics/in_game_bi_tracking.h"

#include "base/numbers.h"
#include "content/meta_data.h"
#include "content/rows/reward_rows.h"
#include "frame/system_context.h"
#include "game/corvane_context.h"
#include "shell/mobile_shell.h"

namespace analytics {

std::optional<NameValuesContainer> BiDeviceParams::getDeviceBiParams(frame::SystemContext& context) {
    platform::HostPage& page = *context.platform->page;
    NameValuesContainer pairs{{"os", context.platform->device.operatingSystem}};
    if (!context.webVersion) {
        const auto* const phone = dynamic_cast<const shell::MobileShell*>(context.nativeShell);
        if (!phone || !phone->deviceInfo) {
            context.log->error(phone ? "Device info not yet available."
                                     : "Mobile Shell not available for mobile build; SOMETHING IS WRONG.");
            context.log->error("Something went wrong initializing device params--re-initialize required");
            return {};
        }
        pairs.addPair("brand", context.isAndroid ? phone->deviceInfo["systemName"] : "apple");
        pairs.addPair("product", phone->deviceInfo["model"]);
    } else if (page.available()) {
        pairs.addPair("browser", page.ask("getBrowserName"));
        pairs.addPair("http_referer", page.ask("getPageAddress"));
    } else {
        context.log->warning("BI is unable to access external interface for non-mobile build.");
    }
    return pairs;
}

void InGameBITracking::record(BITrack::Tag tag, const NameValuesContainer& pairs, bool now) {
    if (context_.tracker) context_.tracker->trackIt(tag, pairs, now);
}

void InGameBITracking::addVariableToMoney(Text key, const base::Value& value) {
    if (context_.tracker) context_.tracker->additionalVariables.set(key, value.text());
}

void InGameBITracking::pay(Text type, const Money& money, int level, Text levelId) {
    addVariableToMoney("level", level);
    addVariableToMoney("levelId", levelId);
    pay(type, money);
}

void InGameBITracking::trackMoney(BITrack::Tag tag, Text type, const Money& money, int sign) {
    if (!context_.tracker) return;
    const content::MetaData* const metaData = context_.gameContext ? context_.gameContext->metaData : nullptr;
    if (!metaData || !metaData->find<content::PlayerScalarVO>(money.currency))
        return context_.log->error("Given scalar id wasn't a scalar: " + money.currency + "--not logging money event");

    NameValuesContainer pairs{{"type", type},
                              {"subtype", money.subtype},
                              {"level_seq", money.levelSeq},
                              {"currency", money.currency},
                              {"amount", std::to_string(sign * std::int64_t{money.amount})}};
    if (money.balance != Money::noBalance) pairs.addPair("balance", money.balance);
    base::Value& more = context_.tracker->additionalVariables;
    for (const auto& [key, value] : more.entries()) pairs.addPair(key, value);
    if (tag == BITrack::MONEY) more = base::Value::record();
    record(tag, pairs, true);
    context_.log->info("Money: " + pairs.toJsonString() + " " + context_.tracker->headerNVC());
}

void InGameBITracking::trackMobilePayment(const Money& money, Text location) {
    addVariableToMoney("location", location);
    earn(PAYMENT_TYPE, money);
}

void InGameBITracking::trackMobilePurchase(const Money& money, Text location) {
    addVariableToMoney("location", location);
    trackMoney(BITrack::PURCH_VERIFY, IN_APP_PURCHASE, money, -1);
}

void InGameBITracking::trackGameAction(Text context, Text action, const base::Value& stats, bool engaged) {
    if (!context_.tracker) return;
    NameValuesContainer pairs{{"context", context}, {"action", action}};
    pairs.addObject(stats, *context_.log);
    pairs.addPair("engaged", flag(engaged));
    act(pairs);
    context_.log->info("Game action: " + pairs.toJsonString() + " " + context_.tracker->headerNVC());
}

void InGameBITracking::trackIncentiveAdButtonClicked(Text message, int maxLevel) {
    act({{"context", message},
         {"action", "ia_button_selected"},
         {"highest level", maxLevel},
         {"user_id", context_.playerId},
         {"platform", context_.network},
         {"language", context_.language}});
}

void InGameBITracking::trackGachaReward(Text context, const Money& money) {
    record(BITrack::MONEY, {{"context", context},
                            {"type", "gacha_reward"},
                            {"currency", money.currency},
                            {"subtype", money.subtype},
                            {"amount", money.amount}});
}

void InGameBITracking::trackFirstLoginStats(int coins, int cash, int tokens) {
    for (const auto& [currency, amount] : {std::pair{"available_cash", cash}, {"available_coins", coins}, {"available_tokens", tokens}})
        record(BITrack::MONEY,
               {{"type", "daily_login"}, {"subtype", currency}, {"currency", currency}, {"amount", std::to_string(amount)}});
}

void InGameBITracking::trackGameActionMoneyEvents(Text context, Text action, Text type, Text tag, const Money& money) {
    NameValuesContainer pairs{{"context", context}, {"action", action}, {"type", type}};
    if (tag != "money") return act(pairs);
    pairs.addNVC({{"currency", money.currency}, {"subtype", money.subtype}, {"amount", money.amount}});
    record(BITrack::MONEY, pairs);
}

void InGameBITracking::trackSpecialLandGameAction(Text tag, const SpecialLand& event, const Money& money) {
    if (tag != "game_action" && tag != "money_action") return;
    record(tag == "game_action" ? BITrack::GAME_ACTION : BITrack::MONEY, {{"context", event.context},
                                                                          {"action", event.action},
                                                                          {"type", event.type},
                                                                          {"currency", money.currency},
                                                                          {"subtype", money.subtype},
                                                                          {"amount", money.amount},
                                                                          {"orderGoalNeeded", event.orderGoalNeeded},
                                                                          {"orderGoalAttained", event.orderGoalAttained},
                                                                          {"message", event.message}});
}

void InGameBITracking::trackClickedLink(bool isNewUser, Text viewNetwork, Text app, Text trackingCode, Text refId) {
    NameValuesContainer pairs{{"is_new_user", flag(isNewUser)}};
    // An empty one would hide the header's.
    pairs.addPairs({{"tracking_code", trackingCode}, {"ref_id", refId}, {"view_network", viewNetwork}, {"app", app}});
    record(BITrack::CLICKED_LINK, pairs);
}

void InGameBITracking::trackDeviceInfo(const Device& device) {
    NameValuesContainer pairs;
    pairs.addPairs({{"timestamp", std::to_string(device.timestamp)},
                    {"machine", device.machine},
                    {"model", device.model},
                    {"os_version", device.osVersion},
                    {"network", device.network},
                    {"view_network", device.viewNetwork},
                    {"odin", device.odin},
                    {"Open_UDID", device.openUdid},
                    {"ios_vendor_id", device.iosVendorId},
                    {"ios_advertising_id", device.iosAdvertisingId},
                    {"m_token", device.mToken},
                    {"imei", device.imei},
                    {"device_id", device.deviceId}});
    record(BITrack::DEVICE_INFO, pairs);
}

void InGameBITracking::trackSession(const Login& login, bool isNewUser) {
    NameValuesContainer pairs;
    pairs.addPairs({{"lastLogin", login.lastLogin},
                    {"country", login.country},
                    {"demographic", login.demographic},
                    {"email", login.email},
                    {"isPayer", login.lastPaymentDate.empty() ? "false" : "true"},
                    {"lastPaymentDate", login.lastPaymentDate},
                    {"deviceID", login.deviceID},
                    {"source", login.source}});
    if (const auto device = BiDeviceParams::getDeviceBiParams(context_)) pairs.addNVC(*device);
    record(isNewUser ? BITrack::NEW_USER_INSTALL : BITrack::SESSION, pairs);
}

void InGameBITracking::trackStatChange(Text stat, double amount, Text context, Text action, bool engaged) {
    record(BITrack::USER_STAT_CHANGE,
           {{"stat_name", stat}, {"amount", amount}, {"action", action}, {"context", context}, {"engaged", flag(engaged)}});
}

}  // namespace analytics

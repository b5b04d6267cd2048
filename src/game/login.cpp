#include "game/login.h"

#include "base/encoding.h"
#include "commands/player_loader.h"
#include "commands/server_communication_manager.h"
#include "frame/string_utils.h"
#include "game/corvane_context.h"

namespace game {
namespace {

constexpr const char* offline = R"({
    "liveness": {"keepAliveTime": 1364554236, "lastLoginTime": 1364554235, "consecutiveLiveDays": 3},
    "playerId": "1000000001", "locale": "en_US", "clientPrefs": null,
    "abTests": {"Alpha_Appliance_Upgrade": {"patch": "patches/patch_app_upg_B.json"}, "Alpha_Cook_Difficulty": {"patch": "-"},
                "Alpha_Lev_Difficulty": {"patch": "-"}, "Alpha_Patience": {"patch": "patches/patch_cus_pat_B.json"},
                "hello_world": {"patch": "-"}},
    "scalars": {"xp": 0, "softCash": 0, "highest_level": "1", "curr_lev": "land001_lev_01", "max_lev": "land001_lev_01",
                "land001_lev_01": "2", "client_count": "4", "ps_supplies": "70", "ps_supplies_update": "1364485067", "ps_coin": "0",
                "ps_tips": "0", "ps_coins_plus_tips": "0", "typ_pickup": "app_pickup", "typ_shelf": "stor_shelf",
                "typ_skillet": "app_skillet", "typ_trash": "app_trash", "typ_fridge": "stor_fridge", "pi_milk": "3", "pi_onion": "3",
                "pi_lettuce": "3", "pi_burger_patty": "3", "pi_spud": "3", "pi_egg": "3"},
    "protocolVersion": 1, "serverTime": "2013-03-29 03:50:36,083", "serverTimestamp": 1364554236, "status": 0})";

}  // namespace

void storeLoginResponse(CorvaneContext& context) {
    frame::SystemContext& system = context.systemContext;
    const std::string stored = system.parameters["playerLoginResponse"].text();
    context.addClue(stored.empty() ? "snd_login_4" : "snd_login_3");
    if (stored.empty()) context.log->info(".storeLoginResponse: no playerLoginResponse", &context);
    const base::Value answer = base::parseJson(stored.empty() ? offline : frame::StringUtils::unescape(stored));
    context.loginResponse = base::Value::record({{"status", answer["status"]}, {"result", answer}});

    const base::Value& liveness = answer["liveness"];
    if (liveness.isRecord()) {
        if (!system.useRealServer) system.parameters.set("serverStartTimeSec", system.platform->time->sinceEpoch() / 1000);
        context.lastLoginTimeSec = liveness["lastLoginTime"].toInt64();
        context.loginsForToday = liveness["loginsForToday"].toInt();
        context.lastCommandTime = liveness["lastCommandTime"].toInt();
        context.sessionId = liveness["sessionId"].toInt();
        if (context.serverCommunicationManager) context.serverCommunicationManager->updateLastLoginTime(context.lastLoginTimeSec);
    }
    context.log->info("player id: " + system.playerId);
}

void loadContent(CorvaneContext& context) {
    const base::Value answer = context.systemContext.parameters["getContentVersionResponse"];
    if (answer.isRecord())
        context.playerLoader->handlePatches(answer["patches"]);
    else if (context.mobileVersion || !context.systemContext.useRealServer)  // the packaged answer is the same for all
        context.playerLoader->commands.send<commands::PLAYER_CONTENT_GET_MOBILE>();
    else
        context.playerLoader->commands.send<commands::PLAYER_CONTENT_GET>();
    context.serverCommunicationManager->commandQueue.sendQueuedCommands();
}

}  // namespace game

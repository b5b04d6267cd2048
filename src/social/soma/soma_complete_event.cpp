#include "social/soma/soma_complete_event.h"

#include <algorithm>

#include "base/encoding.h"

namespace social {
namespace {

using base::Value;

enum class Tells { status, result, record, resultAlone, photo };
struct Code {
    std::string_view name;
    Tells tells = Tells::result;
    std::string_view type = {};  // else as it is called
};
constexpr std::string_view friendsCame = "getFriendsComplete";
constexpr Code codes[] = {
    {"openSessionComplete"},
    {"closeSessionComplete"},
    {"getCurrentUserComplete"},
    {"getStrangersComplete"},
    {friendsCame},
    {"getFacebookFriendsComplete", Tells::result, friendsCame},
    {"getGameCenterFriendsComplete", Tells::resultAlone, friendsCame},
    {"getNeighborsComplete"},
    {"getUsersByIDsComplete"},
    {"getUserPhotoThumbnailComplete", Tells::photo},
    {"publishActivityComplete"},
    {"publishActivityWithDialogComplete"},
    {"setLeaderboardScoreComplete"},
    {"sendRequestComplete"},
    {"getRequestsComplete", Tells::record},
    {"replyRequestsComplete", Tells::record},
    {"unlockAchievementComplete", Tells::status},
    {"viewAchievementsComplete", Tells::status},
    {"changePlayerHandleComplete", Tells::status},
    {"setIDMappingConflictResolutionComplete", Tells::status},
};

Value parse(const std::string& text) {
    if (text.empty()) return {};
    const std::optional<std::string> json = base::uriDecode(text);
    if (!json) throw base::ParseError("The SDK has sent a broken escape.");
    return base::parseJson(*json);
}

}  // namespace

std::optional<SOMACompleteEvent> SOMACompleteEvent::read(std::string_view name, const std::string& text) {
    const Code* const code = std::ranges::find(codes, name, &Code::name);
    if (code == std::end(codes)) return std::nullopt;
    SOMACompleteEvent event{.type = std::string(code->type.empty() ? name : code->type)};
    if (code->tells == Tells::photo) {
        event.imageByteArray = base::base64Decode(text).value_or("");
        return event;
    }
    const Value told = parse(text), status = told["status"], result = code->tells == Tells::resultAlone ? told : told["result"];
    if (code->tells != Tells::resultAlone && !status.isNone()) event.status = status.toInt();
    if (code->tells == Tells::status || result["type"] != (code->tells == Tells::record ? "SOMADictionary" : "SOMAResult")) return event;
    event.result = fromSDK(result);
    if (name == "sendRequestComplete") event.status = worstStatus(result["status"]);
    if (event.status != SOMAStatus(SOMAStatus::SUCCESS)) return event;
    if (name == "getRequestsComplete") event.requests = readRequests(event.result);
    if (name == "getCurrentUserComplete")
        event.currentUser = readResult({result}, SOMASocialNetwork::FACEBOOK).payload[0].object<SOMAUser>();
    return event;
}

}  // namespace social

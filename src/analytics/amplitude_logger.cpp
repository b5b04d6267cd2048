#include "analytics/amplitude_logger.h"

#include <fmt/format.h>

#include <map>

#include "base/encoding.h"
#include "base/masked.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace analytics {
namespace {

// Platforms by network code.
const std::map<std::string, const char*> platforms = {
    {"f", "facebook"}, {"i", "ios"}, {"a", "android"}, {"z", "amazon"}, {"fg", "gameroom"}};

base::Value parse(std::string_view record) {
    base::Value fields = base::Value::record();
    for (const std::string& pair : base::split(record, "&")) {
        const std::vector<std::string> parts = base::split(pair, "=");
        if (!parts.empty()) fields.set(parts[0], parts.size() > 1 ? base::Value(parts[1]) : base::Value());
    }
    return fields;
}

std::string now(const frame::SystemContext& context) {
    const base::Date date = base::Date::utc(context.platform->time->sinceEpoch());
    return fmt::format("{:04}-{:02}-{:02} {:02}:{:02}:{:02}", date.year, date.month, date.day, date.hour, date.minute, date.second);
}

}  // namespace

void AmplitudeLogger::sendToAmplitude(std::string_view record) {
    const base::Value fields = parse(record);
    context_.log->info("logJsonFormat ==> " + base::masked(fields));
    const base::Value event = loginEvent(fields);
    context_.log->info("logJsonFormat after complying with Amplitude ==> " + base::masked(event));
    const std::string url = context_.loaderInfo["amplitudeUrl"].text(), key = context_.loaderInfo["amplitudeKey"].text();
    if (event.isNone() || key.empty()) return;

    const std::string network = event["user_properties"]["network"].text();
    if (network == "facebook" || network == "gameroom")
        logToJSSDK(event);
    else if (!url.empty())
        context_.platform->http->sendAndForget({.address = url + "/httpapi",
                                                .method = platform::HttpRequest::Method::post,
                                                .form = {{"api_key", key}, {"event", base::writeJson(event)}}});
}

base::Value AmplitudeLogger::loginEvent(const base::Value& record) {
    const std::string tag = record["tag"].text(), user = record["user_id"].text();
    if ((tag != "clicked_link" && tag != "session") || user == lastLoginUserID_) return {};
    lastLoginUserID_ = user;

    const auto platform = platforms.find(record["view_network"].text());
    base::Value about = base::Value::record(), event = base::Value::record();
    if (platform != platforms.end()) {
        about.set("network", platform->second);
        event.set("platform", platform->second);
    }
    about.set("locale", record["lang"]).set("game_user_id", user);
    if (record["deviceID"].truthy()) about.set("device_id", record["deviceID"]);
    event.set("login_time", now(context_));
    if (record.has("is_new_user")) event.set("new_user", record["is_new_user"]);
    context_.log->info("new user property ==> " + event["new_user"].text());
    return base::Value::record({{"user_id", user}, {"event_type", "login"}, {"user_properties", about}, {"event_properties", event}});
}

void AmplitudeLogger::logToJSSDK(const base::Value& event) {
    platform::HostPage& page = *context_.platform->page;
    const bool knew = std::exchange(pageKnows_, true);
    context_.log->info("new user property under event properties ==> " + event["event_properties"]["new_user"].text());
    if (!page.available()) return;
    if (!knew) {
        page.tell("init_amplitude", {context_.loaderInfo["amplitudeKey"], ""});
        page.tell("setAmplitudeUserID", {event["user_id"], ""});
        page.tell("setAmplitudeUserProperties", {event["user_properties"], ""});
    }
    page.tell("logAmplitudeEventProperties", {event["event_type"], event["event_properties"]});
}

void Analytics::trackTeakEvent(frame::SystemContext& context, std::string_view action, std::string_view objectType,
                               const base::Value& objectInstance) {
    if (context.platform->page->available()) context.platform->page->tell("trackTeakEvent", {action, objectType, objectInstance});
}

}  // namespace analytics

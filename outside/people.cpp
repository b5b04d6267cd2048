#include "outside/people.h"

#include "base/encoding.h"
#include "base/log.h"

namespace outside {
namespace {

constexpr const char* gallery = "http://portraits.invalid/";

}  // namespace

base::Value person(const World& world, const std::string& id) {
    const base::Value& player = world.people["player"]["facebook"];
    if (id == player["id"].text()) return player;
    for (const char* const group : {"friends", "strangers"})
        for (const base::Value& one : world.people[group].items())
            if (one["id"].text() == id) return one;
    return {};
}

std::string portraitAddress(const base::Value& person) {
    return person["portrait"].isNone() ? "" : gallery + person["portrait"].text() + ".png";
}

void hangOutPortraits(World& world) {
    world.platform.http->bind(gallery, [&files = *world.platform.files](const platform::HttpRequest& request) {
        const std::string name = request.address.substr(std::string_view(gallery).size());
        const auto bytes = files.read(platform::Folder::package, "deploy_ipad1/images/" + name);
        platform::HttpAnswer answer{.status = bytes ? 200 : 404, .body = bytes.value_or("")};
        if (!bytes) answer.failure = platform::HttpAnswer::Failure::status, answer.error = "There is no portrait " + name + ".";
        return platform::Http::LocalAnswer{.answer = answer};
    });
}

void askServer(World& world, const std::string& address, std::string_view command, base::Value arguments,
               base::Callback<void(const base::Value& answer)> answered) {
    constexpr int noNetwork = 18;
    const base::Value call = base::Value::record({{"action", command}, {"args", std::move(arguments)}});
    const base::Value batch = base::Value::record({{"commands", base::Value::list({call})}});
    const auto read = [answered = std::move(answered)](const platform::HttpAnswer& answer) {
        base::Value result = noNetwork;
        if (answer)
            base::guard("test network", [&] {
                const base::Value entry = base::parseJson(answer.body)["data"][0];
                if (entry["status"].toInt() == 0) result = entry["result"];
            });
        answered(result);
    };
    world.platform.http->sendAndForget(
        {.address = address, .method = platform::HttpRequest::Method::post, .form = {{"batch", base::writeJson(batch)}}}, read);
}

}  // namespace outside

#include "outside/people.h"

#include "base/encoding.h"
#include "base/log.h"

namespace outside {

base::Value owner(const World& world) {
    const base::Value other = person(world, world.kept().get("owner").text());
    return other.isNone() ? world.people["player"]["facebook"] : other;
}

base::Value person(const World& world, const std::string& id) {
    const base::Value& player = world.people["player"]["facebook"];
    if (id == player["id"].text()) return player;
    for (const char* const group : {"friends", "strangers"})
        for (const base::Value& one : world.people[group].items())
            if (one["id"].text() == id) return one;
    return {};
}

std::string portraitAddress(const std::string& server, const base::Value& person) {
    if (person["portrait"].isNone()) return {};
    return server.substr(0, server.rfind('/')) + "/portraits/" + person["id"].text() + ".png";
}

void askServer(World& world, const std::string& server, std::string_view command, base::Value arguments,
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
        {.address = server, .method = platform::HttpRequest::Method::post, .form = {{"batch", base::writeJson(batch)}}}, read);
}

}  // namespace outside

/*
 * Answers a batch of commands from files of the package, in the form of a server's reply with
 * status 200. Each command adds one entry to "data", in the order of the batch, whether a file was
 * found or not.
 */
#include "commands/fake_game_server.h"

#include "base/encoding.h"
#include "base/log.h"

namespace commands {

platform::Http::LocalAnswer FakeGameServer::answer(const platform::HttpRequest& request) const {
    base::Value data = base::Value::list();
    const base::Value batch = base::parseJson(request.field("batch"));
    for (const base::Value& command : batch["commands"].items()) {
        const std::string name = urlPrefix_ + "fakeResponses/" + command["action"].text() + ".txt";
        // This success stands unless a file replaces it.
        base::Value entry = base::Value::record({{"status", 0}, {"result", base::Value::record()}});
        base::guard(name, [&] {
            const auto file = platform_.files->read(platform::Folder::package, name);
            if (!file) return base::Trace::write(base::LogLevel::warning, "Nothing answers this command: " + name);
            // A file is shaped like a whole reply, but only the first entry of its "data" is used.
            entry = base::parseJson(*file)["data"][0];
        });
        data.push(entry);
    }
    // The files know no time, and the game's clock must go on.
    const base::Value reply =
        base::Value::record({{"protocolVersion", 1}, {"serverTimestamp", platform_.time->sinceEpoch() / 1000}, {"data", data}});
    return {.answer = {.status = 200, .body = base::writeJson(reply)}};
}

}  // namespace commands

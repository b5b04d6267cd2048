#pragma once
#include "content/meta_data.h"
#include "content/rows/store_rows.h"
#include "localserver/packaged_content.h"
#include "localserver/server.h"
#include "tests/game/game_test.h"

namespace store {

// The whole game, and what a test of its stores asks of it.
struct StoreTest : game::GameTest {
    double has(const char* value) const { return values().getPlayerScalar(value); }
    void read(const std::string& sheets) const {
        world().metaData->read({{"test", base::parseJson(R"({"content": {"objects": {)" + sheets + "}}}")}});
    }
    const content::InAppPurchaseVO& pack(const char* uid) const { return world().metaData->get<content::InAppPurchaseVO>(uid); }
    // Puts a server in the place of the game's own, with the same players, that can be made to suffer.
    void takeOverServer() {
        server = std::make_unique<localserver::Server>(*platform->files->path(platform::Folder::storage, "server.db"),
                                                       localserver::packagedContent(*platform->files));
        platform->http->bind("http://game.invalid/", [this](const platform::HttpRequest& request) {
            return server->answer(request, platform->time->sinceEpoch());
        });
    }
    // Somewhere on the screen
    bool shows(const std::string& text) const { return holds(*platform->stage, text); }
    static bool holds(const stage::DisplayObject& object, const std::string& text) {
        const auto* const field = dynamic_cast<const stage::TextField*>(&object);
        if (!object.visible || (field && field->text() == text)) return object.visible;
        const auto* const container = dynamic_cast<const stage::Container*>(&object);
        return container && std::any_of(container->children().begin(), container->children().end(),
                                        [&](const auto& child) { return holds(*child, text); });
    }

    std::unique_ptr<localserver::Server> server;
};

}  // namespace store

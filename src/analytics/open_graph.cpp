/*
 * Publishes stories about dishes, locations and passed friends. Each public method gathers title
 * and picture, and publish sends them either to the surrounding page in the web version or as a
 * form to the configured address. Dishes and locations are told once per player, which a player
 * scalar with the prefix "og_" remembers; passed friends have no such mark.
 */
#include "analytics/open_graph.h"

#include "analytics/url_request_handler.h"
#include "base/encoding.h"
#include "commands/player_values.h"
#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "frame/mobile_context.h"
#include "game/corvane_context.h"
#include "shell/inative_shell.h"
#include "social/friends.h"
#include "social/isocial_networks.h"
#include "social/klv_services.h"

namespace analytics {

using base::Value;

// The key is fetched through context_ while the object is still being built, so context_ has to
// stay declared before viralsKey_.
OpenGraph::OpenGraph(game::CorvaneContext& context)
    : contentAddress([&context](const std::string& path) { return context.systemContext.urlPrefix + path; }),
      context_(context),
      viralsKey_(getOrbellePublicKey()) {}

std::string OpenGraph::getOrbellePublicKey() const {
    platform::HostPage& page = *context_.platform->page;
    // An available page has the last word: if its answer is empty, the native shell isn't asked.
    if (page.available()) return page.ask("Kellvane.constants.viralsKey").text();
    return context_.nativeShell ? context_.nativeShell->social->getViralsKey() : "";
}

std::string OpenGraph::imageOf(std::string_view subject) const {
    // The subject is part of the row's name: "soup" looks up "open_graph_soup", whose value is the
    // file name of the picture.
    const std::string file = context_.metaData->get<content::ViralsVO>("open_graph_" + std::string(subject)).value;
    return file.empty() ? "" : contentAddress("unbundled_images/open_graph/" + file);
}

void OpenGraph::dishMade(std::string_view dishCode, bool publishOpenGraph) {
    const std::string made = "og_dishMade" + std::string(dishCode);
    const bool first = context_.playerDataPersistence->getPlayerScalar(made) == 0;
    // The mark is set even if publishOpenGraph is false or there is no picture, so a later call
    // for this dish publishes nothing either.
    if (first) context_.playerDataPersistence->setPlayerScalar(made, 1, true);
    const std::string image = imageOf(dishCode);
    if (!first || !publishOpenGraph || image.empty()) return;
    publish({"Dish", "dish", "Make", "", image, "Dish", Value::record({{"title", ""}, {"image", image}})});
    context_.log->info(".dishMade: ", "OpenGraph");  // it has no title
}

void OpenGraph::locationCompleted(std::string_view location) {
    const std::string completed = "og_location" + std::string(location), image = imageOf(location);
    // Unlike for a dish, a missing picture returns before the mark is set, so the location can
    // still be told once the content has one.
    if (image.empty() || context_.playerDataPersistence->getPlayerScalar(completed) != 0) return;
    context_.playerDataPersistence->setPlayerScalar(completed, 1, true);
    const std::string title = context_.metaData->getStringValue("s_" + std::string(location));
    publish({"Location", "location", "Complete", title, image, "location_complete",
             Value::record({{"user", ""}, {"location_name", title}, {"location_image", image}})});
    if (!context_.webVersion) context_.log->info(".locationCompleted: via curl call for mobile " + title, "OpenGraph");
}

void OpenGraph::friendPassed(std::string_view friendName, std::string_view locationName, std::string_view friendID) {
    // The web version takes the picture from the friend's data; elsewhere its address is put
    // together from the graph address and the ID.
    const std::string picture = context_.webVersion ? context_.room<social::Friends>().getFriendData(friendID)["url"].text()
                                                    : context_.systemContext.loaderInfo["facebookGraphUrl"].text() + "/" +
                                                          std::string(friendID) + "/picture?type=square";
    publish({"Friend", "friend", "Pass", std::string(locationName), picture, "friend_pass",
             Value::record(
                 {{"user", ""}, {"friend", friendName}, {"location", locationName}, {"friend_pic", picture}, {"friend_ID", friendID}})});
    context_.log->info(".friendPassed: " + std::string(friendName) + " in " + std::string(locationName), "OpenGraph");
}

void OpenGraph::publish(const Story& story) {
    context_.log->info(".publish: " + std::string(story.event) + " " + story.title, "OpenGraph");
    // The page gets only pageEvent and pageOptions; type, action, title and image are for the form
    // below.
    if (context_.webVersion) return context_.room<social::KLVServices>().publishOpenGraphAction(story.pageEvent, story.pageOptions);
    const auto setting = [&](const char* name) { return context_.systemContext.mobileContext->systemConfiguration(name); };
    // A key that was empty at construction is asked for once more here, as it may have become
    // available since. If it is still empty, OG_ORBELLE_KEY takes its place in the form.
    const std::string address = setting("OG_END_POINT"), key = viralsKey_.empty() ? getOrbellePublicKey() : viralsKey_;
    if (address.empty()) return;
    const Value object = Value::record({{"type", story.type}, {"title", story.title}, {"image", story.image}});
    const Value action = Value::record({{"action", story.action}, {"fb:explicitly_shared", "true"}});
    // The handler is a temporary: its constructor hands the form to sendAndForget, and nothing
    // here waits for the answer. Object and action travel as JSON texts inside form fields.
    URLRequestHandler(*context_.platform->http, address,
                      {{"event_type", story.event},
                       {"user_id", context_.systemContext.playerId},
                       {"action", "cogAction"},
                       {"orbelle_key", key.empty() ? setting("OG_ORBELLE_KEY") : key},
                       {"object_params", base::writeJson(object)},
                       {"action_params", base::writeJson(action)}});
}

}  // namespace analytics

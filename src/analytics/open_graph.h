#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "base/value.h"

namespace frame {
class SystemContext;
}
namespace game {
class CorvaneContext;
}

namespace analytics {

// Short stories for the player's friends: a dish that was made for the first time, a land completed, a high score passed. They go
// to the address "OG_END_POINT" of the configuration, with its "viralKey" or "OG_ORBELLE_KEY"; without an address, none do.
class OpenGraph {
public:
    explicit OpenGraph(game::CorvaneContext& context);

    void dishMade(std::string_view dishCode, bool publishOpenGraph = true);
    void locationCompleted(std::string_view location);
    void friendPassed(std::string_view friendName, std::string_view locationName, std::string_view friendID);  // as often as it is called

    std::string getOrbellePublicKey() const;  // which the stories carry; "" when neither the page nor the configuration has one

    std::function<std::string(const std::string& path)> contentAddress;  // of a file that isn't in the package

private:
    struct Story {
        const char *event, *type, *action;
        std::string title, image;
        const char* pageEvent;  // where a page surrounds the game
        base::Value pageOptions;
    };
    std::string imageOf(std::string_view subject) const;  // "" when the content has no story about it
    void publish(const Story& story);

    game::CorvaneContext& context_;
    const std::string viralsKey_;
};

}  // namespace analytics

#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"

namespace content {
struct CollectionsVO;
}
namespace game {
class CorvaneContext;
}

namespace guide {

// Things that lie about in the kitchens. Five that belong together bring a reward, which costs one of each. Winning a level may bring
// one: the game server draws it.
class Collections : public base::Object {
public:
    static constexpr std::size_t itemCount = 5;

    explicit Collections(game::CorvaneContext& context) : context_(context) {}
    void connect();
    bool areOn() const;  // the content has switched them on

    // What the player has of a collection. Its value is a text, "0|1|0|2|0|0": the status, and how many there are of each.
    enum Status { IN_PROGRESS, DONE, COLLECTED };  // collected: at least once, and the reward may wait again
    struct Holdings {
        Status status = IN_PROGRESS;
        std::array<int, itemCount> counts{};
        bool isComplete() const;  // the reward waits
    };
    Holdings getHoldings(std::string_view collection) const;
    std::size_t countFound(std::string_view collection) const;  // of its five things, at any time

    void updateUserCollection(const std::string& collection, std::size_t item, int found);
    bool finishCollection(const std::string& collection);  // pays the reward. False when something is missing
    void open();                                           // shows all of them, and first what waits for the player

private:
    void store(const std::string& collection, const Holdings& holdings);
    void handleFinds(const base::Value& messages);
    void showNews();
    std::vector<std::string> news() const;  // finds that the player hasn't seen
    int countWaiting() const;
    int countWaiting(const content::CollectionsVO& collection) const;

    game::CorvaneContext& context_;
};

}  // namespace guide

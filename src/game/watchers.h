#pragma once
#include <map>
#include <string>
#include <vector>

#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"
#include "stage/geometry.h"

namespace game {

class CorvaneContext;

// What the game does all the time beside the screens: it offers a new start when it has lost step with its server, notices that
// nobody is there, and answers scene scripts.
class Watchers : public base::Object {
public:
    explicit Watchers(CorvaneContext& context);

private:
    using Key = std::string;
    void refreshNeeded();
    void offerRefresh();
    void refreshShown();
    void askForNews(const Key&, const base::Value& times);
    void resetAccount();
    void startLevel(const Key&, const base::Value& level);
    void logFirstLogin();
    void checkIdle();
    void storeRandomList(const Key&, const base::Value& list);
    void pickRandomLocation(const Key&, const base::Value& list);

    CorvaneContext& context_;
    bool refreshNeeded_ = false, started_ = false;
    base::Hold refreshPause_;  // as long as the offer stands
    stage::Point pointer_;
    int secondsIdle_ = 0;
    std::map<Key, std::vector<std::string>> randomLists_;
};

}  // namespace game

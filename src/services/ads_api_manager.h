#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/listener_list.h"
#include "base/object.h"
#include "platform/http.h"

namespace platform {
class Store;
}
namespace game {
class CorvaneContext;
}

namespace services {

// In which order the partners of the advertisements take their turns. It is always the usual one's until somebody loads an order.
class AdsApiManager : public base::Object {
public:
    AdsApiManager(game::CorvaneContext& context, std::string usual) : defaultAPI(std::move(usual)), context_(context) {}

    std::string getNextChoice();  // "" when an order was loaded and names nobody
    void removeChoiceFromList(std::string_view partner);
    int choiceCount() const { return choice_; }

    // Asks the service at "adOrderUrl" of the configuration, once. Without an answer the last order counts, which is kept under `name`.
    void loadData(std::string_view token, std::string_view name);
    base::ListenerList<void()> loaded{"order of the advertisements"};

    const std::string defaultAPI;

private:
    platform::Store& kept() const;
    void choose(int next);
    void answered(const platform::HttpAnswer& answer);
    void take(const std::string& json);

    game::CorvaneContext& context_;
    std::string name_;
    std::vector<std::string> order_;
    int choice_ = 0;  // in it
    bool complete_ = false;
    std::shared_ptr<platform::Http::Request> loading_;
};

}  // namespace services

/*
 * Carries calls by name between the game and what lies around it. `ask` and `tell` run `call`
 * under a guard that logs a failure, while `HostPage::callGame` goes the other way and lets
 * exceptions through to its caller.
 */
#include "platform/extensions.h"

#include <stdexcept>

#include "base/log.h"

namespace platform {

base::Value Neighbour::ask(std::string_view function, const base::Value::List& arguments) {
    // Keeps its default when the call throws, since the assignment is then never reached.
    base::Value answer;
    base::guard(function, [&] { answer = call(function, arguments); });
    return answer;
}

bool Neighbour::tell(std::string_view function, const base::Value::List& arguments) {
    return base::guard(function, [&] { call(function, arguments); });
}

std::shared_ptr<Extension> Extensions::open(std::string_view id, std::string_view contextType) const {
    const auto found = makers_.find(id);
    return found == makers_.end() ? nullptr : found->second(contextType);
}

base::Value HostPage::call(std::string_view function, const base::Value::List&) {
    throw std::runtime_error("There is no page around the game that could do " + std::string(function) + ".");
}

base::Value HostPage::callGame(std::string_view name, const base::Value::List& arguments) const {
    const auto found = offered_.find(name);
    // Taking a function back leaves its name in the map with an empty function, so both cases
    // count as missing.
    if (found == offered_.end() || !found->second) throw std::runtime_error("The game has no function " + std::string(name) + ".");
    return Function(found->second)(arguments);  // it may take itself back
}

}  // namespace platform

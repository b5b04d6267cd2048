#include "commands/unsent_values.h"

#include <algorithm>
#include <vector>

#include "frame/system_context.h"

namespace commands {

UnsentValues::UnsentValues(const frame::SystemContext& context, std::string_view playerId)
    : playerId(playerId),
      store_(context.platform->stores->open("unsent values of " + this->playerId + " for " + context.parameters["serverUrl"].text())) {
    for (const auto& [key, change] : store_.all().entries()) lastTime_ = std::max(lastTime_, change[1].toInt64());
}

void UnsentValues::changed(std::string_view key, const base::Value& value, std::int64_t serverTime) {
    lastTime_ = std::max(lastTime_ + 1, serverTime);
    store_.set(key, base::Value::list({value, lastTime_}));
}

void UnsentValues::arrived(const base::Value& carried) {
    std::vector<std::string> known;
    for (const auto& [key, change] : carried.entries())
        if (store_.get(key)[1] == change[1]) known.push_back(key);
    store_.erase(known);
}

}  // namespace commands

#include "base/weighted_table.h"

#include "base/numbers.h"

namespace base {

void WeightedTable::addItem(std::string_view id, double weight) {
    if (weight > 0) weights_[id] = weight;
}

int WeightedTable::getItemWeight(std::string_view id) const {
    const double* const weight = weights_.find(id);
    return weight ? base::toInt32(*weight) : 0;
}

std::string WeightedTable::getRandomItem(base::Random& random) const {
    double total = 0;
    for (const auto& [id, weight] : weights_) total += weight;
    double left = random.next() * total;
    for (const auto& [id, weight] : weights_) {
        left -= weight;
        if (left < 0) return id;
    }
    return weights_.empty() ? "" : weights_.at(weights_.size() - 1).first;
}

}  // namespace base

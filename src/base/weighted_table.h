#pragma once
#include <string>
#include <string_view>

#include "base/ordered_map.h"
#include "base/random.h"

namespace base {

// Draws one of its ids, the heavier the more often.
class WeightedTable {
public:
    void addItem(std::string_view id, double weight);  // again: with this weight from now on. Without weight there is no chance
    void removeItem(std::string_view id) { weights_.erase(id); }
    std::string getRandomItem(base::Random& random) const;  // "" when the table is empty
    int getItemWeight(std::string_view id) const;           // without its fraction
    const base::OrderedMap<double>& items() const { return weights_; }
    void reset() { weights_.clear(); }

private:
    base::OrderedMap<double> weights_;
};

}  // namespace base

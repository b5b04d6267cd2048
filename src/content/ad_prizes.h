#pragma once
#include <string>
#include <string_view>

namespace base {
class Random;
}

namespace content {

class MetaData;

// What watching an advertisement brings: "5*ps_supplies". Draws a tier of the prize table, then a reward of that tier.
std::string drawAdPrize(const MetaData& metaData, std::string_view table, base::Random& random);

}  // namespace content

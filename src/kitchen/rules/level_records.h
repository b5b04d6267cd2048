#pragma once
#include <string>
#include <string_view>

namespace analytics {
struct LevelResult;
}

namespace kitchen {

class Kitchen;

// What others are told about a level, by whoever begins, settles or leaves it.
analytics::LevelResult resultOf(const Kitchen& kitchen);  // up to now, for the analytics

// The newest of all machines and ingredients that the land can improve: "mach_grill_2,i_beef_l3".
std::string equipmentOf(const Kitchen& kitchen);

// To the page around the game, where there is one: "level_start", "level_complete_2star". Without further words it hears the number of
// the level.
void tellPage(const Kitchen& kitchen, std::string_view action, const std::string& words = {});

}  // namespace kitchen

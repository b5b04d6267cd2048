#pragma once
#include <string>

namespace game {
class CorvaneContext;
}

namespace screens {

// Asks whether to leave the game for a page, a store or a mail, and opens it then. Without an address nothing happens.
void confirmAndOpen(const game::CorvaneContext& context, const std::string& address);

std::string supportAddress(const game::CorvaneContext& context);  // for mails; empty where nobody answers any

}  // namespace screens

#pragma once
#include <string>
#include <vector>

#include "base/object.h"

namespace content {
struct PopupOrderVO;
}
namespace game {
class CorvaneContext;
}

namespace screens {

// When which offers may greet the player, and in which order, as the content has it.
class PopupPriority : public base::Object {
public:
    explicit PopupPriority(game::CorvaneContext& context) : context_(context) {}

    std::vector<const content::PopupOrderVO*> getPopupsList() const;  // the most important first
    bool canPopupBeShown(const content::PopupOrderVO& row) const;     // now
    std::string getPopupId(int priority) const;                       // of the last one that has it; empty when there is none

private:
    game::CorvaneContext& context_;
};

}  // namespace screens

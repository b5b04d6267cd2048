#pragma once
#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace newspaper {

// What the newspaper writes about.
class NewspaperModel : public base::Object {
public:
    explicit NewspaperModel(game::CorvaneContext&) {}

    bool canPopupBeShown() const { return false; }  // there is no newspaper yet
};

}  // namespace newspaper

#pragma once
#include <string_view>

#include "base/object.h"

namespace game {
class CorvaneContext;
}

namespace social {

// The page around the game, where there is one.
class KLVServices : public base::Object {
public:
    explicit KLVServices(game::CorvaneContext&) {}

    bool init(std::string_view /*game*/) { return false; }  // whether a page answers; nobody asks one yet
};

}  // namespace social

#pragma once
#include <string>

#include "base/object.h"
#include "content/rows/level_rows.h"

namespace game {
class CorvaneContext;
}

namespace map {

// The world that the player is in: the normal one, whose lands follow each other, or that of a special land for as long as its
// event runs. Every run starts in the normal one.
class Worlds : public base::Object {
public:
    explicit Worlds(game::CorvaneContext& context) : context_(context) {}
    void connect();

    void setCurrentWorld(std::string id) { current_ = std::move(id); }
    const std::string& getCurrentWorld() const { return current_; }  // empty: the normal one
    bool isNormalWorld() const { return current_.empty(); }
    bool isSpecialWorld() const { return !isNormalWorld(); }
    std::string textHere(const std::string& key) const { return isNormalWorld() ? key : key + "_" + current_; }  // some worlds say it apart
    bool isInCurrentWorldLevel(const content::LevelsVO* level) const { return level && level->world == current_; }

private:
    game::CorvaneContext& context_;
    std::string current_;
};

}  // namespace map

#pragma once
#include <memory>
#include <string>

#include "base/object.h"
#include "base/value.h"
#include "stage/container.h"

namespace game {
class CorvaneContext;
}

namespace map {

// What passes over the map now and then, below its dots: balloons, kites, lanterns. Each time that the map shows, its land picks one of the
// scripts that the content names ("reel"). Others play one with "make.map.proto" and its name. All end with the map.
class MapScenes : public base::Object {
public:
    explicit MapScenes(game::CorvaneContext& context);

private:
    void begin();
    void play(const std::string& key, const base::Value& name);
    void landChanged();
    void end();
    void remove(const std::shared_ptr<stage::Container>& layer) const;

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Container> layer_;  // null without a map
};

}  // namespace map

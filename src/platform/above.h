#pragma once
#include <memory>
#include <vector>

#include "base/hold.h"
#include "stage/stage.h"

namespace platform {

// What lies over the game, each with a stage of its own: a box of the system, a page that some service opens, a notice that slides
// in. The game below neither sees it nor hears what is done there.
class Above {
public:
    enum class Place { service, dialog, device };  // from the lowest to the highest
    enum class Takes { everything, whatMeetsIt };  // taps and keys, or only the taps on what is drawn there

    // Shows it for as long as somebody keeps this.
    [[nodiscard]] base::Hold show(std::shared_ptr<stage::Stage> stage, Place place = Place::service, Takes takes = Takes::everything);

    std::vector<std::shared_ptr<stage::Stage>> stages() const;  // from the lowest to the highest

    // Who hears of a tap here, or of a key: one of these, or the game. Whatever is dragged below ends there.
    std::shared_ptr<stage::Stage> listener(const std::shared_ptr<stage::Stage>& game, stage::Point point) const;
    std::shared_ptr<stage::Stage> keyListener(const std::shared_ptr<stage::Stage>& game) const;

    void advance(double milliseconds) const;

private:
    struct Layer {
        std::shared_ptr<stage::Stage> stage;
        Place place;
        Takes takes;
    };
    std::vector<std::shared_ptr<Layer>> present() const;

    std::vector<std::weak_ptr<Layer>> layers_;
};

}  // namespace platform

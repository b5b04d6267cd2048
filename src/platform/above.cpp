#include "platform/above.h"

#include <algorithm>

#include "base/log.h"
#include "platform/fingers.h"

namespace platform {

base::Hold Above::show(std::shared_ptr<stage::Stage> stage, Place place, Takes takes) {
    std::erase_if(layers_, [](const auto& layer) { return layer.expired(); });
    const auto layer = std::make_shared<Layer>(Layer{std::move(stage), place, takes});
    const auto higher = [&](const std::weak_ptr<Layer>& other) { return other.lock()->place > place; };
    layers_.insert(std::find_if(layers_.begin(), layers_.end(), higher), layer);
    return layer;
}

std::vector<std::shared_ptr<Above::Layer>> Above::present() const {
    std::vector<std::shared_ptr<Layer>> result;
    for (const auto& layer : layers_)
        if (auto shown = layer.lock()) result.push_back(std::move(shown));
    return result;
}

std::vector<std::shared_ptr<stage::Stage>> Above::stages() const {
    std::vector<std::shared_ptr<stage::Stage>> result;
    for (const auto& layer : present()) result.push_back(layer->stage);
    return result;
}

std::shared_ptr<stage::Stage> Above::listener(const std::shared_ptr<stage::Stage>& game, stage::Point point) const {
    const auto layers = present();
    for (std::size_t i = layers.size(); i-- > 0;) {
        const Layer& layer = *layers[i];
        if (layer.takes == Takes::whatMeetsIt) {
            const bool dragsBelow = game->pointerDown() && !layer.stage->pointerDown();
            if (!dragsBelow && (layer.stage->pointerDown() || layer.stage->objectAt(point))) return layer.stage;
            continue;
        }
        if (game->pointerDown()) game->pointerReleased(nowhere);
        for (std::size_t below = 0; below < i; ++below)
            if (layers[below]->stage->pointerDown()) layers[below]->stage->pointerReleased(nowhere);
        return layer.stage;
    }
    return game;
}

std::shared_ptr<stage::Stage> Above::keyListener(const std::shared_ptr<stage::Stage>& game) const {
    const auto layers = present();
    const auto top = std::find_if(layers.rbegin(), layers.rend(), [](const auto& layer) { return layer->takes == Takes::everything; });
    return top == layers.rend() ? game : (*top)->stage;
}

void Above::advance(double milliseconds) const {
    for (const auto& stage : stages()) base::guard("frame above the game", [&] { stage->advance(milliseconds); });
}

}  // namespace platform

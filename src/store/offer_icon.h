#pragma once
#include <memory>
#include <string>

#include "stage/container.h"

namespace assets {
struct LoadItem;
}
namespace game {
class CorvaneContext;
}

namespace store {

// On the page of a social network somebody else may have an offer, too: his picture stands over the map and leads to it. Without an answer
// there is none, and nobody minds.
class OfferIcon {
public:
    explicit OfferIcon(game::CorvaneContext& context) : context_(context) {}
    void ask();
    void show() const;  // the map does

private:
    void read(const assets::LoadItem& item);
    void place(const std::shared_ptr<stage::DisplayObject>& picture);
    void tapped() const;

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Container> icon_;
    std::string link_;
};

}  // namespace store

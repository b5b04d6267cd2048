#pragma once
#include <memory>
#include <vector>

#include "base/object.h"
#include "map/high_scores.h"
#include "screens/ui_portrait_loader_base.h"
#include "stage/clip.h"

namespace game {
class CorvaneContext;
}

namespace map {

class DotGiftIcon;

// The friends who have come as far as a level, at its dot: three portraits at most, the best one on top. Several lie in a stack, which a
// tap spreads out and the next one folds again, all of them above the buttons of the map. One alone lies open. Who lies open takes some
// energy as a gift, once a day; until the next one a tap tells that he has it.
class DotFriends : public base::Object {
public:
    static std::shared_ptr<DotFriends> make(game::CorvaneContext& context, stage::Clip& dot, std::vector<FriendScore> people);
    ~DotFriends() override;
    const std::vector<FriendScore> people;

private:
    struct Portrait {
        std::shared_ptr<stage::Container> frame;
        std::shared_ptr<screens::UIPortraitLoaderBase> picture;
        std::shared_ptr<DotGiftIcon> gift;
    };

    DotFriends(game::CorvaneContext& context, std::vector<FriendScore> friends) : people(std::move(friends)), context_(context) {}
    void pressed(stage::Event& event);
    void tapped(stage::Event& event);
    void sayItIsSent(const base::Value& person) const;
    void spread(bool open);
    double hiddenPart(double length) const;
    void otherOpened(const std::string& key, const base::Value& dot);
    void giftsSent();

    game::CorvaneContext& context_;
    std::shared_ptr<stage::Container> stack_;
    std::vector<Portrait> portraits_;
    bool open_ = false;
};

}  // namespace map

#include "map/dot_friends.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "content/meta_data.h"
#include "frame/key_dispatcher.h"
#include "game/corvane_context.h"
#include "map/shut_hint.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/tweens.h"
#include "screens/ui_gift_icon_base.h"

namespace map {
namespace {

constexpr std::size_t portraits = 3;
constexpr double folded = 6, column = 66;  // from one portrait to the next
constexpr double portraitHeight = 60;      // with the present
constexpr const char *opened = "friends_spread", *giftName = "icon_gift";

}  // namespace

// A present, or the sign that it has been sent.
class DotGiftIcon : public screens::UIGiftIconBase {
public:
    DotGiftIcon(game::CorvaneContext& context, const stage::Container& frame, const base::Value& person)
        : UIGiftIconBase(context, giftName, frame, person), sign_(frame.childByName("icon_checkMark")->shared()) {
        sign_->visible = false;
        update();
    }
    bool isSent() const { return sign_->visible; }

private:
    void togglePortraitGiftIcons(bool sent) override {
        iconGift()->visible = !sent;
        sign_->visible = sent;
    }

    std::shared_ptr<stage::DisplayObject> sign_;
};

std::shared_ptr<DotFriends> DotFriends::make(game::CorvaneContext& context, stage::Clip& dot, std::vector<FriendScore> all) {
    const std::shared_ptr<DotFriends> friends(new DotFriends(context, std::move(all)));
    const std::vector<FriendScore>& people = friends->people;
    auto* const stack = dot.child<stage::Container>("component_friend_progress");
    if (!stack) return friends;
    stack->visible = !people.empty();
    if (people.empty()) return friends;
    friends->stack_ = std::static_pointer_cast<stage::Container>(stack->shared());
    for (std::size_t i = 0; i < portraits; ++i) {
        const auto frame =
            std::static_pointer_cast<stage::Container>(stack->childByName("component_map_friend" + std::to_string(i + 1))->shared());
        frame->mouseChildren = false;
        if (i >= people.size()) {
            frame->visible = false;
            continue;
        }
        friends->portraits_.push_back({frame, screens::UIPortraitLoaderBase::make(context, frame, people[i].person),
                                       std::make_shared<DotGiftIcon>(context, *frame, people[i].person)});
        constexpr std::int64_t toAppear = 500;
        reel::Fade::make(*context.animControl->attachAnimList(friends.get(), frame), 0, 1, {.dur = toAppear});
    }
    dot.mouseChildren = true;
    stack->knowsPlaces = true;  // who taps beside a portrait sends no gift: it can't be taken back
    for (const char* const event : {stage::events::mouseDown, stage::events::mouseUp})
        stack->addEventListener(event, base::on<&DotFriends::pressed>(friends));
    stack->addEventListener(stage::events::click, base::on<&DotFriends::tapped>(friends));
    context.dispatcher->addKeyListener(opened, base::on<&DotFriends::otherOpened>(friends));
    context.dispatcher->addKeyListener("gifts_sent", base::on<&DotFriends::giftsSent>(friends));
    friends->spread(people.size() == 1);
    return friends;
}

DotFriends::~DotFriends() = default;

// The map below hears nothing of these taps. Only where nobody can be given anything does a friend alone mean his level.
void DotFriends::pressed(stage::Event& event) {
    const DotGiftIcon& first = *portraits_.front().gift;
    if (portraits_.size() > 1 || first.iconGift()->visible || first.isSent()) event.stopPropagation();
}

void DotFriends::tapped(stage::Event& event) {
    event.stopPropagation();
    const auto portrait =
        std::find_if(portraits_.begin(), portraits_.end(), [&](const Portrait& each) { return each.frame.get() == event.target; });
    if (open_ && portrait != portraits_.end()) {
        if (portrait->gift->iconGift()->visible) return portrait->gift->sendingGift();
        if (portrait->gift->isSent()) sayItIsSent(people[static_cast<std::size_t>(portrait - portraits_.begin())].person);
    }
    if (portraits_.size() > 1) spread(!open_);
}

void DotFriends::sayItIsSent(const base::Value& person) const {
    const std::string words = context_.metaData->getStringValue("s_map_has_gift");
    showHint(context_, *stack_->parent(), "gift", base::replaceFirst(words, "{*name*}", person["name"].text()));
}

void DotFriends::spread(bool open) {
    open_ = open;
    const double step = open ? column : folded, up = hiddenPart(step * static_cast<double>(portraits_.size() - 1) + portraitHeight);
    for (std::size_t i = 0; i < portraits_.size(); ++i) {
        const double place = static_cast<double>(i);
        const stage::Point to{open ? 0 : folded * place, step * place - up};
        reel::Path::make(*context_.animControl->attachAnimList(this, portraits_[i].frame), to, {.dur = 250});
    }
    if (!open || portraits_.size() < 2) return;
    stage::Container& dot = *stack_->parent();
    dot.parent()->addChild(dot.shared());  // above its neighbours
    context_.dispatcher->dispatchKeyEvent(opened, dot.name);
}

// Of a stack that is so long: what the buttons of the map would cover.
double DotFriends::hiddenPart(double length) const {
    constexpr double buttons = 225;  // from the lower edge of the stage
    return std::max(0.0, length - stack_->toLocal({0, context_.stage->stageHeight() - buttons}).y);
}

// One at a time.
void DotFriends::otherOpened(const std::string&, const base::Value& dot) {
    if (open_ && portraits_.size() > 1 && dot.text() != stack_->parent()->name) spread(false);
}

void DotFriends::giftsSent() {
    for (const Portrait& portrait : portraits_)
        if (!portrait.gift->canSendGift()) portrait.gift->update();  // others may be on their way still
}

}  // namespace map

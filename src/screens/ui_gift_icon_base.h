#pragma once
#include <memory>
#include <string_view>

#include "base/object.h"
#include "base/value.h"
#include "stage/clip.h"

namespace game {
class CorvaneContext;
}

namespace screens {

// The gift beside a friend: some energy, once a day. Its kinds say how it looks, and who hears the taps on it.
class UIGiftIconBase : public base::Object {
public:
    // The frames of its clip
    static constexpr const char *UI_ICON_GIFT_FRAME_SELECTED = "selected", *UI_ICON_GIFT_FRAME_UNSELECTED = "unselected",
                                *UI_ICON_GIFT_FRAME_OVER = "over", *UI_ICON_GIFT_FRAME_OUT = "out", *UI_ICON_GIFT_FRAME_CLICK = "click",
                                *UI_ICON_GIFT_FRAME_IDLE = "idle";

    UIGiftIconBase(game::CorvaneContext& context, std::string_view iconName, const stage::Container& parent, const base::Value& friendData);

    stage::Clip* iconGift() const { return icon_.get(); }
    bool canSendGift() const;
    void update();  // shows whether it can be sent
    void sendingGift() { processUserSelection(); }
    void destroy() { removeListeners(); }

protected:
    virtual void addListeners() {}
    virtual void removeListeners() {}  // nobody needs them once the gift is on its way
    virtual void togglePortraitGiftIcons(bool sent) = 0;
    virtual void processUserSelection();

private:
    game::CorvaneContext& context_;
    std::shared_ptr<stage::Clip> icon_;
    const base::Value friendData_;  // none where nobody can be given anything
};

}  // namespace screens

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

// The gift beside a friend: some energy, once a day. Its kinds say how it looks.
class UIGiftIconBase : public base::Object {
public:
    UIGiftIconBase(game::CorvaneContext& context, std::string_view iconName, const stage::Container& parent, base::Value friendData);

    stage::Clip* iconGift() const { return icon_.get(); }
    bool canSendGift() const;
    void update();  // shows whether it can be sent
    void sendingGift();

protected:
    virtual void togglePortraitGiftIcons(bool sent) = 0;

private:
    game::CorvaneContext& context_;
    std::shared_ptr<stage::Clip> icon_;
    const base::Value friendData_;
};

}  // namespace screens

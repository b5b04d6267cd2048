#pragma once
#include "screens/popup.h"

namespace social {

// The player has beaten a friend's score, and may tell him.
class PopupPassedFriend : public screens::Popup<PopupPassedFriend> {
public:
    explicit PopupPassedFriend(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void leave();
    void tell() const;
    std::string landName() const;

    bool shares_ = true;  // remembered for the next friend
    std::string friend_;
};

}  // namespace social

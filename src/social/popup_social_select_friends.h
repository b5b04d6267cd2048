#pragma once
#include <set>
#include <vector>

#include "screens/popup.h"
#include "screens/scroll_list.h"
#include "social/soma/soma_request.h"

namespace social {

// The one list where the player chooses friends, whatever for. It sends nothing itself.
class PopupSocialSelectFriends : public screens::Popup<PopupSocialSelectFriends> {
public:
    using Chosen = base::Callback<void(const SOMAUsers& friends)>;

    explicit PopupSocialSelectFriends(game::CorvaneContext& context);
    // Invitations go to friends who don't play yet, all else to those who can still get something today. `chosen` hears of them once, when
    // the player sends: all who are listed if he has ticked nobody, and 50 at most.
    static void show(game::CorvaneContext& context, SOMARequestType type, Chosen chosen);

private:
    void initEveryTime() override;
    void removeConnections() override;
    void selectItemObj(stage::DisplayObject& row) override;

    struct Row {
        std::shared_ptr<stage::Clip> clip;
        std::shared_ptr<SOMAUser> user;
        bool ticked = false;
    };
    SOMAUsers candidates() const;
    void tick(Row& row, bool on);
    void tickAll(bool on);
    void send();

    SOMARequestType type_ = SOMARequestType::MATERIALS;
    Chosen chosen_;
    std::vector<Row> rows_;
    bool all_ = false;
    screens::ScrollList list_;
};

}  // namespace social

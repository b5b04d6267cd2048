#pragma once
#include <vector>

#include "screens/popup.h"
#include "screens/scroll_list.h"

namespace social {

// On the web: energy for friends. All of them get some, unless the player says otherwise.
class SendGiftsEventHandler : public screens::Popup<SendGiftsEventHandler> {
public:
    explicit SendGiftsEventHandler(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void removeConnections() override;
    void selectItemObj(stage::DisplayObject& item) override;
    void send();

    struct Item {
        std::string id;
        std::shared_ptr<stage::Clip> clip;
        bool chosen = true;
    };
    std::vector<Item> items_;
    screens::ScrollList list_;
};

}  // namespace social

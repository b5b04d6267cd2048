#pragma once
#include <map>
#include <memory>

#include "screens/scroll_list.h"
#include "social/message_center_requests_controller.h"
#include "social/popup_message_center.h"

namespace social {

// What has come for the player: gifts, wishes for gifts, and cries for help in a kitchen. Each can be answered, or thrown away.
class MessagesTabComponent : public MessageCenterTab {
public:
    using MessageCenterTab::MessageCenterTab;

private:
    void initEveryTime() override;
    void removeConnections() override;
    void selectItemObj(stage::DisplayObject& button) override;

    struct Row {
        std::shared_ptr<stage::Clip> clip;
        std::shared_ptr<SOMARequest> request;
    };
    void showMessages() { showRows(false); }
    void showRows(bool slide);
    std::shared_ptr<stage::Clip> makeTop() const;
    std::shared_ptr<stage::Clip> makeBottom();
    std::shared_ptr<stage::Clip> makeRow(const std::shared_ptr<SOMARequest>& request);
    std::string textOf(const SOMARequest& request) const;
    void showEmpty(bool show);
    void deleteMode(bool on);
    void arrange(const Row& row, bool slide) const;

    std::shared_ptr<MessageCenterRequestsController> requests_;
    std::vector<Row> rows_;
    screens::ScrollList list_;
    std::shared_ptr<stage::Clip> empty_;
    bool deleting_ = false;
};

}  // namespace social

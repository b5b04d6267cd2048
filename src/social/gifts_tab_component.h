#pragma once
#include <vector>

#include "social/popup_message_center.h"

namespace content {
struct GiftsVO;
struct LandVO;
}  // namespace content

namespace social {

// Gifts for friends, or to ask them for. A tap on one lets the player choose who gets it.
class GiftsTabComponent : public MessageCenterTab {
public:
    using MessageCenterTab::MessageCenterTab;

private:
    void initEveryTime() override;
    void removeConnections() override;
    void selectItemObj(stage::DisplayObject& cell) override;
    void showGifts(bool requesting);
    std::vector<const content::GiftsVO*> giftsOf(const content::LandVO* land) const;
    std::shared_ptr<stage::Clip> makeCell(const content::GiftsVO& gift);

    std::vector<std::shared_ptr<stage::Clip>> cells_;
    bool requesting_ = false;
};

}  // namespace social

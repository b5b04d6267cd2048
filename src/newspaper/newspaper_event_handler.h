#pragma once
#include <string_view>
#include <vector>

#include "screens/popup.h"

namespace content {
struct BulletinBoardVO;
}

namespace newspaper {

// The bulletin board: what there is to announce, and what is on offer. On the web one can leaf through both.
class NewspaperEventHandler : public screens::Popup<NewspaperEventHandler> {
public:
    explicit NewspaperEventHandler(game::CorvaneContext& context);
    std::vector<std::string> getAssetList() override;

private:
    using Notes = std::vector<const content::BulletinBoardVO*>;

    void initFirstTime() override;
    void initEveryTime() override;
    bool pressOwnButton(std::string_view name) override;
    Notes find(std::string_view type) const;
    void pin(const char* picture, const char* dots, const Notes& notes);
    void turnTo(const char* picture, const char* dots, const Notes& notes, std::size_t number);
    void showDownloads(const content::BulletinBoardVO& note);
    void followAnnouncement();

    Notes announcements_, promotions_;
    std::size_t announcement_ = 0;  // that shows
};

}  // namespace newspaper

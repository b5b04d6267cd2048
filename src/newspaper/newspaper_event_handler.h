#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "screens/popup.h"

namespace content {
struct BulletinBoardVO;
struct PowerUpsVO;
}  // namespace content

namespace newspaper {

// The bulletin board: what there is to announce, what is on offer, and a shelf. On the web one can leaf through the pictures.
class NewspaperEventHandler : public screens::Popup<NewspaperEventHandler> {
public:
    explicit NewspaperEventHandler(game::CorvaneContext& context);
    std::vector<std::string> getAssetList() override;
    void selectRowData(const content::BaseVO& item, stage::DisplayObject& source) override;  // it is sold from the picture or the card

private:
    using Notes = std::vector<const content::BulletinBoardVO*>;

    void initFirstTime() override;
    void initEveryTime() override;
    bool pressOwnButton(std::string_view name) override;
    Notes find(std::string_view type) const;

    void pin(const char* picture, const char* dots, const Notes& notes);
    void turnTo(const char* picture, const char* dots, const Notes& notes, std::size_t number);
    void connectPicture(const char* picture, const content::BulletinBoardVO& note);
    const content::PowerUpsVO* itemOf(const content::BulletinBoardVO& note) const;  // that it sells; null: none
    void followAnnouncement();

    void showDownloads();
    void fillShelf();
    void panShelf(double way);
    void removeCard(stage::DisplayObject& card);

    Notes announcements_, promotions_;
    std::size_t announcement_ = 0, promotion_ = 0;  // that show
    std::string appleUrl_, androidUrl_;             // the newest that any note has named
    std::shared_ptr<stage::Container> shelf_;
    int slots_ = 0;  // places on the shelf that are taken
};

}  // namespace newspaper

#pragma once
#include <memory>
#include <string>
#include <vector>

#include "screens/popup.h"

namespace content {
struct SocialGiftingVO;
}

namespace social {

// On the web: a present for each day, asked of friends or bought, and a large one for whoever has them all.
class PopupSocialGifting : public screens::Popup<PopupSocialGifting> {
public:
    explicit PopupSocialGifting(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);  // nothing without a calendar

private:
    using Day = const content::SocialGiftingVO;
    enum class When { past, present, future };

    void initEveryTime() override;
    void removeConnections() override;
    void selectRowData(const content::BaseVO& row, stage::DisplayObject& button) override;
    std::vector<Day*> days() const;  // the last one is the large present
    When whenIs(const Day& day) const;
    bool owns(const Day& day) const;
    void showDays();
    std::shared_ptr<stage::Clip> makeCard(const Day& day, When when);
    void showProgress();
    void countDown();
    std::string timeUntil(const std::string& moment) const;
    void buy(const Day& day, stage::DisplayObject& button);
    void collect();

    std::vector<std::shared_ptr<stage::Clip>> cards_;
    std::vector<When> shown_;
    std::shared_ptr<reel::AnimList> clock_;
};

}  // namespace social

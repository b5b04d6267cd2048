#pragma once
#include <memory>
#include <string>
#include <vector>

#include "screens/popup.h"

namespace content {
struct SocialGiftingVO;
}

namespace social {

// On the web: a present for each day, asked of friends or bought, and a large one for whoever has them all. Days begin at the player's
// midnight. When the last date of the calendar says " every 14 days", it comes back, and all begins anew.
class PopupSocialGifting : public screens::Popup<PopupSocialGifting> {
public:
    explicit PopupSocialGifting(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);  // nothing without a calendar

private:
    struct Day {
        const content::SocialGiftingVO* row;
        std::int64_t start, end;  // on the player's clock, as `now` gives it
        bool isYearly;            // without a year: it comes each year
    };
    enum class When { past, present, future };

    std::vector<std::string> getAssetList() override;
    void initEveryTime() override;
    void removeConnections() override;
    void selectRowData(const content::BaseVO& row, stage::DisplayObject& button) override;
    std::int64_t now() const;
    std::vector<Day> days() const;  // the last one is the large present
    void beginAnew();
    When whenIs(const Day& day) const;
    bool owns(const Day& day) const;
    std::ptrdiff_t countOwned(const std::vector<Day>& all) const;
    void showDays();
    std::shared_ptr<stage::Clip> makeCard(const Day& day, When when);
    void connect(stage::Clip& button, const content::SocialGiftingVO& day);
    void showProgress();
    void countDown();
    std::string timeUntil(std::int64_t moment) const;
    void buy(const content::SocialGiftingVO& day);
    void collect();

    std::vector<std::shared_ptr<stage::Clip>> cards_;
    std::vector<When> shown_;
    std::int64_t round_ = 0;    // when the calendar began that shows,
    std::ptrdiff_t owned_ = 0;  // and how many presents were there
    std::shared_ptr<reel::AnimList> clock_;
};

}  // namespace social

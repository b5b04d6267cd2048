#pragma once
#include <string>
#include <string_view>

#include "screens/popup.h"

namespace content {
struct IncentiveAdPrizeTableVO;
}

namespace store {

// A film for a small reward of the present land. Who shows films tells how it went; the reward is his business, too.
class PopupWatchAndEarn : public screens::Popup<PopupWatchAndEarn> {
public:
    explicit PopupWatchAndEarn(game::CorvaneContext& context);

    static bool isOffered(const game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, std::string_view caller);  // for the analytics
    // Opens it again, or changes what it says. `failureString` is the key of the reason.
    static void adFinished(game::CorvaneContext& context, bool success, std::string_view failureString = "s_watchandearn_fail_desc");
    static void close(game::CorvaneContext& context);  // the film begins

private:
    void initEveryTime() override;
    void showReward();
    void watch();
    void leave();
    void log(const char* action, const std::string& message) const;

    std::string caller_;
    bool asked_ = false;  // for a film, and it hasn't told yet how it went
};

}  // namespace store

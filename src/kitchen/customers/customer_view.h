#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kitchen/customers/customer_state.h"
#include "kitchen/customers/order_bubble_view.h"
#include "reel/anim_base.h"
#include "stage/bitmap.h"

namespace content {
struct CustomerVO;
}
namespace reel {
class AnimList;
}

namespace kitchen {

class Kitchen;

// A guest as he sits there: his face tells how long he will still wait.
class CustomerView : public reel::AnimBase {
public:
    CustomerView(Kitchen& kitchen, const content::CustomerVO& customerVO, stage::Container& customerLayer,
                 std::shared_ptr<OrderBubbleView> orderBubble, int slot);
    ~CustomerView() override;

    static std::vector<std::string> pictures(const game::CorvaneContext& context,
                                             const content::CustomerVO& customerVO);  // of all his moods

    const std::shared_ptr<OrderBubbleView> orderBubble;
    const std::shared_ptr<stage::Container>& displayObj() const { return topLayer_; }
    stage::Point globalDooberPos() const;  // on the stage: where his drops fall

    void setState(CustomerState state, const std::string& heartStatus);
    void renderCustomerHearts(double hearts, const std::string& colour);
    void showTip(int coins) const;
    void disconnectElement();  // he takes no more taps

private:
    bool step() override;
    void showMood();
    void startMovement();
    void alignBottom();
    void fade(double from, double to, const char* duration);
    void endFade();
    void connectElement();

    Kitchen& kitchen_;
    game::CorvaneContext& context_;
    const content::CustomerVO& customerVO_;
    const std::shared_ptr<stage::Container> topLayer_;
    const std::shared_ptr<stage::Bitmap> character_;
    std::shared_ptr<reel::AnimList> fade_;
    const TouchData touch_;
    std::vector<int> tapElements_;

    CustomerState state_ = STATE_IDLE;
    double hearts_ = 0;
    std::string mood_;
    std::vector<std::vector<stage::Picture>> movements_;  // of this mood; one of them plays
    std::size_t movement_ = 0;
    std::int64_t begun_ = 0, next_ = 0;
};

}  // namespace kitchen

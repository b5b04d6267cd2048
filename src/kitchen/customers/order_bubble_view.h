#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/object.h"
#include "kitchen/customers/customer_state.h"
#include "reel/movie_clip_anim.h"
#include "stage/bitmap.h"

namespace content {
struct PowerUpsVO;
}
namespace game {
class CorvaneContext;
}

namespace kitchen {

class CustomerOrder;
class Product;

// The bubble beside a guest: what he wants, how many orders there are, and his hearts. There is one for each seat, and the next guest
// gets it from the last one.
class OrderBubbleView : public base::Object {
public:
    OrderBubbleView(game::CorvaneContext& context, int slot);

    const std::shared_ptr<stage::Container>& displayObj() const { return displayObj_; }
    double maxWidth() const { return maxWidth_; }  // with the room for the guest
    stage::Point middle() const;                   // on the stage: where the dish shows

    void reset(int orders);  // for a new guest with so many orders
    void showBubble(bool show);
    void setState(CustomerState state, const std::string& heartStatus);
    void updateCustomerOrder(CustomerOrder& order);  // which must stay as long as it shows
    void nextOrder(CustomerOrder& order);            // the served one flies off
    void setHeartsShown(double hearts, const std::string& colour);
    void selectElement();  // it was tapped
    void refuse();         // that isn't what he wants

    // Power-ups belong to the seat, whoever comes next.
    void activatePowerUp(const content::PowerUpsVO& powerUp);
    void deactivatePowerUp(const content::PowerUpsVO& powerUp);
    void changeOrderBubbleBorder(bool enable);
    bool getOrderBubbleBorderVisibility() const;
    // Plays a clip on the bubble, once; its last frame stays.
    void showOrderBubbleAnim(const std::string& clip);
    void hideOrderBubbleAnim();

private:
    stage::Container* part(std::string_view name) const;
    void drawOrder();
    void drawProduct(const char* holder, Product* product, bool served) const;
    void transitionOldOrder();
    std::shared_ptr<stage::Bitmap> leaveStill(bool withHearts) const;
    void scale(const char* part, double from, double to, const reel::StepOptions& options) const;
    void pulse(const char* part, double factor, int milliseconds) const;
    void grow();
    void rest();
    void showPowerUps();
    void burn(bool on);

    game::CorvaneContext& context_;
    const std::shared_ptr<stage::Container> displayObj_;
    const std::shared_ptr<stage::Clip> clip_;
    double maxWidth_ = 0;
    CustomerState state_ = STATE_IDLE;
    CustomerOrder* order_ = nullptr;
    int totalOrders_ = 1, currentOrder_ = 1;
    bool goldHearts_ = false;
    std::vector<const content::PowerUpsVO*> powerUps_;
    std::shared_ptr<stage::Clip> effect_;
    reel::ComplexMovieClipAnimManager players_;
    std::shared_ptr<reel::AnimList> movement_;  // of the whole bubble
    stage::Point place_;                        // where it rests meanwhile
};

}  // namespace kitchen

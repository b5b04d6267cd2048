#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/hold.h"
#include "screens/countdown.h"
#include "screens/ui_tab_window_base.h"

namespace content {
struct InAppPurchaseVO;
}

namespace store {

class PopupBank;

// A panel of the bank. It waits until the store has said what it sells, and tells how long an offer lasts.
class BankTabBase : public screens::UITabWindowBase {
public:
    explicit BankTabBase(PopupBank& bank);
    BankTabBase(screens::ClipEventHandler& popup, const std::string& location);  // another one that sells for money

protected:
    virtual void setupProducts() = 0;  // the store has answered, or has been silent for too long

    // A line below the goods, red and with a clock. `header`: the part of the clip that says what is on offer; empty: there is nothing.
    void showSaleDisplay(std::string_view header, std::string_view timerCaption = {}, std::int64_t end = 0);
    void say(std::string_view text) const;  // in the place of the goods; nothing says that there are some
    void handlePurchaseClicked(const content::InAppPurchaseVO& row, bool showsSale = false, base::Callback<void()> unsold = {}) const;

    void initEveryTime() override;
    void removeConnections() override;

private:
    void productsReceived();
    void updateTimer(const std::string& remaining) const { setTextField("txt_sale_timer", remaining); }

    const std::string& location_;  // what is bought here carries this name
    screens::Countdown countdown_;
    base::Hold spinner_;
};

}  // namespace store

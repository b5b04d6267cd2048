#pragma once
#include <set>
#include <string>

#include "base/object.h"

namespace screens {
struct IPopup;
}

namespace game {

class CorvaneContext;

// Greets the player with offers and news when the map shows for the first time in a run: those that are due now, in the order that the
// content gives them; what it doesn't mention comes last. Each waits until the one before it has closed. Who is new sees only the first.
class PopupDisplayer : public base::Object {
public:
    explicit PopupDisplayer(CorvaneContext& context) : context_(context) {}
    void connect();

    void showNextPopup();     // all of them, once, with "show_initial_popups"
    void checkNewsAdPopup();  // an advertisement for the sale; also once

private:
    bool saleIsNews() const;
    void showSalePopup();
    void friendsCame();
    bool showWebSale();
    bool hasShown(const screens::IPopup& popup) const;
    bool offerAfterWin();  // one thing that hasn't shown in this run

    CorvaneContext& context_;
    std::set<std::string> shown_;  // views that have closed in this run
    bool salePopupShown_ = false, newsAdChecked_ = false;
};

}  // namespace game

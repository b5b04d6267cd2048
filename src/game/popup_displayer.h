#pragma once
#include <set>
#include <string>

#include "base/object.h"

namespace screens {
struct IPopup;
}

namespace game {

class CorvaneContext;
struct Offer;

// Offers and news that come by themselves: when the map shows for the first time in a run, in the order that the content gives them, and
// some after each win. All that are due come one after another, each once in a run.
class PopupDisplayer : public base::Object {
public:
    explicit PopupDisplayer(CorvaneContext& context) : context_(context) {}
    void connect();

    void checkNewsAdPopup();  // an advertisement for the sale; once

private:
    void begin();  // with "show_initial_popups"
    void offerAfterWin();
    void queue(const Offer& offer);
    bool saleIsNews() const;
    void showSalePopup();
    void friendsCame();
    bool webSaleIsDue() const;
    void showWebSale();
    bool hasShown(const screens::IPopup& popup) const;

    CorvaneContext& context_;
    std::set<std::string> shown_;  // views that have closed in this run
    bool hasBegun_ = false, salePopupShown_ = false, newsAdChecked_ = false;
};

}  // namespace game

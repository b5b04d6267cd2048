#pragma once
#include <set>
#include <string>

#include "base/object.h"

namespace screens {
struct IPopup;
}

namespace game {

class CorvaneContext;

// Greets the player with offers and news, when the map shows for the first time in a run and after each win: with one that is due and
// hasn't shown in this run. They take turns, in the order that the content gives them; what it doesn't mention comes last.
class PopupDisplayer : public base::Object {
public:
    explicit PopupDisplayer(CorvaneContext& context) : context_(context) {}
    void connect();

    void checkNewsAdPopup();  // an advertisement for the sale; once

private:
    void begin();  // with "show_initial_popups"
    bool greet();
    bool saleIsNews() const;
    void showSalePopup();
    void friendsCame();
    bool showWebSale();
    bool hasShown(const screens::IPopup& popup) const;

    CorvaneContext& context_;
    std::set<std::string> shown_;  // views that have closed in this run
    bool salePopupShown_ = false, newsAdChecked_ = false;
};

}  // namespace game

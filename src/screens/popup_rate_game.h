#pragma once
#include "screens/popup.h"

namespace screens {

// Asks whether the player likes the game. Who does is led to the store's rating page, who doesn't to the support. It comes back each
// week, until it is put off for the fifth time.
class PopupRateGame : public Popup<PopupRateGame> {
public:
    explicit PopupRateGame(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context);       // if it is due
    static void showDebug(game::CorvaneContext& context);  // the same, but due after a minute from now on

private:
    void initEveryTime() override;
    void ask(const char* frame);
    void report(std::string_view choice, int timesPutOff = 0) const;
    void putOff();
    void openSupport() const;
    int timesPutOff() const;

    bool debug_ = false;
};

}  // namespace screens

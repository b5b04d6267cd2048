#pragma once
#include "screens/popup.h"

namespace screens {

// The terms of service. The only way on is to accept them; the other buttons lead out of the game.
class PopupTamberlyTOS : public Popup<PopupTamberlyTOS> {
public:
    explicit PopupTamberlyTOS(game::CorvaneContext& context);

    // `goOn` is called at once and the answer is false when this player needn't accept anything (any more); else after the popup.
    static bool tryShow(game::CorvaneContext& context, base::Callback<void()> goOn = {});
    // Tells the server what was accepted in this run, if it doesn't know: another account may have logged in since.
    static void makeServerCall(game::CorvaneContext& context);

private:
    void initEveryTime() override;
    void accept();
    void leaveTo(const char* pageConstant) const;

    bool accepted_ = false;  // in this run, or found so
    base::Callback<void()> goOn_;
};

}  // namespace screens

#pragma once
#include "screens/popup.h"

namespace screens {

// A title, a few sentences and a button, above everything else.
class PopupNotice : public Popup<PopupNotice> {
public:
    struct Notice {
        std::string title, body;                             // texts or their keys
        std::string button = {};                             // its words; without any there is no button
        std::string address = {};                            // the button opens it, and the notice stays
        bool canClose = true;                                // there is a cross
        bool isForcedUpdate = false;                         // there is no way around it
        base::Callback<void()> continued = {}, closed = {};  // by the button or the cross, once it has closed
    };

    explicit PopupNotice(game::CorvaneContext& context);
    static void show(game::CorvaneContext& context, Notice notice);

    bool isForcedUpdate() const { return isOpen() && notice_.isForcedUpdate; }

private:
    void initEveryTime() override;
    void press();
    void dismiss();

    Notice notice_;
};

}  // namespace screens

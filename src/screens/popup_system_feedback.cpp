#include "screens/popup_system_feedback.h"

#include <algorithm>

#include "clips/control_harness.h"

namespace screens {

PopupSystemFeedback::PopupSystemFeedback(game::CorvaneContext& context)
    : Popup(context, {.id = "systemFeedbackPopup", .clip = "popup_system_feedback", .uncalled = true}) {
    buttons_ = {{"btn_close", [] {}, [] { return false; }}};  // the back key doesn't close it
}

void PopupSystemFeedback::show(game::CorvaneContext& context, std::string_view message, std::string_view imageKey, double seconds) {
    PopupSystemFeedback& popup = getInstance(context);
    if (popup.isOpen()) return;
    popup.message_ = message;
    popup.imageKey_ = imageKey;
    popup.seconds_ = seconds;
    popup.open();
}

void PopupSystemFeedback::showInTurn(game::CorvaneContext& context, std::string_view message, std::string_view imageKey, double seconds) {
    PopupSystemFeedback& popup = getInstance(context);
    if (!popup.isOpen()) return show(context, message, imageKey, seconds);
    popup.afterClose([&context, message = std::string(message), image = std::string(imageKey), seconds] {
        showInTurn(context, message, image, seconds);
    });
}

void PopupSystemFeedback::initEveryTime() {
    if (!fetchImgCont()) context_.log->info("img sprite holder missing", this);
    initButton(clip(), {.label = message_, .icon = imageKey_, .iconFirst = true});
    const double seconds = std::max(seconds_, context_.metaData->getConstantsNumber("c_system_feedback_dur", 2.5));
    end_ = context_.platform->timers->after(base::toInt64(seconds * 1000), [this] { slideOutThenClose(); });
    context_.platform->application->activated.add(base::on<&ClipEventHandler::close>(this));  // nobody was there to read it
    context_.systemContext.viewHarness->topLayer->addEventListener(stage::events::click, [this] { slideOutThenClose(); });
}

void PopupSystemFeedback::removeConnections() {
    end_.stop();
    context_.platform->application->activated.remove(base::on<&ClipEventHandler::close>(this));
}

}  // namespace screens

#include "screens/popup_tamberly_tos.h"

#include "commands/player_data_shared_object.h"
#include "commands/server_communication_manager.h"
#include "screens/leave_app.h"

namespace screens {
namespace {

constexpr const char* acceptedKey = "TOSAccepted";

}  // namespace

PopupTamberlyTOS::PopupTamberlyTOS(game::CorvaneContext& context) : Popup(context, {.id = "popup_system_tamberly"}) {
    buttons_ = {
        {"s_tamberly_continue", [this] { accept(); }},
        {"s_tamberly_terms", [this] { leaveTo("c_tamberly_terms_of_service_url"); }},
        {"s_tamberly_privacy_policy", [this] { leaveTo("c_tamberly_privacy_policy_url"); }},
        {"s_tamberly_no_thanks", [this] { leaveTo("c_tamberly_blog_url"); }},
    };
}

bool PopupTamberlyTOS::tryShow(game::CorvaneContext& context, base::Callback<void()> goOn) {
    PopupTamberlyTOS& popup = getInstance(context);
    const bool accepted = context.playerDataPersistence->getPlayerScalar(acceptedKey) != 0;
    popup.accepted_ |= accepted;
    if (accepted || !context.metaData->getConstantsBoolean("c_show_tamberly_tos_popup", true)) {
        if (goOn) goOn();
        return false;
    }
    popup.goOn_ = std::move(goOn);
    popup.open();
    return true;
}

void PopupTamberlyTOS::initEveryTime() { addToContainer(*context_.introLayer); }

void PopupTamberlyTOS::accept() {
    accepted_ = true;
    makeServerCall(context_);
    slideOutThenClose(goOn_);
}

void PopupTamberlyTOS::makeServerCall(game::CorvaneContext& context) {
    commands::IPlayerDataPersistence& values = *context.playerDataPersistence;
    if (!getInstance(context).accepted_ || values.getPlayerScalar(acceptedKey) != 0) return;
    context.serverCommunicationManager->playerCommandManager.send<commands::PLAYER_TOS_RESPOND>(true);
    // A server tells it back with the player's other values.
    if (dynamic_cast<commands::PlayerDataSharedObject*>(&values)) values.setPlayerScalar(acceptedKey, 1, true);
}

void PopupTamberlyTOS::leaveTo(const char* pageConstant) const {
    confirmAndOpen(context_, context_.metaData->getConstantsString(pageConstant));
}

}  // namespace screens

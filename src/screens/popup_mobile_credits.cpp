/*
 * Shows the credits with links to the terms, the privacy page and the support. The constructor
 * ties each button to its action, and initEveryTime fills the text, lines up the links and greys
 * them for restricted accounts. Each link goes through confirmAndOpen; the one for support opens a
 * mail that supportMail puts together at the tap, so its times are those of that moment.
 */
#include "screens/popup_mobile_credits.h"

#include <fmt/format.h>

#include <ctime>

#include "base/encoding.h"
#include "commands/server_clock.h"
#include "frame/mobile_context.h"
#include "screens/leave_app.h"
#include "screens/popup_mobile_settings.h"

namespace screens {

PopupMobileCredits::PopupMobileCredits(game::CorvaneContext& context)
    : Popup(context, {.id = "popupMobileCredits", .clip = "popup_system_credits"}) {
    // The buttons copy this helper, because it is a local that ends with the constructor while
    // they live on. The content's constant comes first, and `usual` steps in when there is none.
    const auto page = [this](const char* constant, const std::string& usual) {
        confirmAndOpen(context_, context_.metaData->getConstantsString(constant, usual));
    };
    const frame::MobileContext& config = *context.systemContext.mobileContext;
    buttons_ = {
        {"btn_close", [this] { closeWithSettings(); }, {}, "credits_close_click"},
        {"s_credits_terms_button", [&, page] { page("c_terms_url", config.systemConfiguration("TERMS_URL")); }, {}, "credits_show_terms"},
        {"s_credits_privacy_button",
         [this, page] { page("c_privacy_url", context_.systemContext.privacyURL); },
         {},
         "credits_show_privacy"},
        {"s_credits_support_button",
         [this] { confirmAndOpen(context_, supportMail()); },
         [this] { return !supportAddress(context_).empty(); },
         "credits_show_support"},
    };
}

void PopupMobileCredits::initEveryTime() {
    setTextField("txt", context_.viewMaster->formatString(context_.metaData->getStringValue("s_credits_body_text", "value")));
    // Without a support address that button is hidden, and the other two are centred alone.
    centerButtons({"s_credits_terms_button", "s_credits_privacy_button", "s_credits_support_button"}, 17);
    if (!context_.nativeShell->isAccountRestricted()) return;
    // The links stay visible, but grey and dead. This has to come after the buttons are connected,
    // which would light them up again.
    for (const char* link : {"s_credits_terms_button", "s_credits_privacy_button", "s_credits_support_button"}) disableButton(link);
}

void PopupMobileCredits::closeWithSettings() {
    slideOutThenClose();
    // The settings go as well, so the player doesn't land back in them.
    PopupMobileSettings::getInstance(context_).slideOutThenClose();
}

// A mail with what the support needs to know, and room for what the player has to say.
std::string PopupMobileCredits::supportMail() const {
    const frame::SystemContext& system = context_.systemContext;
    const platform::DeviceProfile& device = system.platform->device;
    const frame::MobileContext& mobile = *system.mobileContext;
    // Takes seconds, which is why the client's clock, in milliseconds, is divided by 1000 below.
    // The text is in the time zone of the device, with its offset after GMT.
    const auto date = [](std::int64_t seconds) {
        const std::time_t time = seconds;
        char text[64];
        std::strftime(text, sizeof text, "%a %b %e %H:%M:%S GMT%z %Y", std::localtime(&time));
        return std::string(text);
    };
    const std::string rule(54, '-');
    // Ten placeholders for ten arguments, in the same order, with the rule first and last; a new
    // line needs both. Model and system come from the device profile when the mobile context has
    // none.
    const std::string body = fmt::format(
        "\n\n{}\nServer Timestamp: {}\nClient Timestamp: {}\nUser ID: {}\nDevice ID: {}\nLanguage: {}\nClient Version: {}\n"
        "Device Model: {}\nDevice OS: {}\n{}\nEnter your message here:\n",
        rule, date(system.serverClock->curServerTime()), date(system.platform->time->sinceEpoch() / 1000), system.playerId, system.deviceId,
        system.language, system.appVersion, mobile.mobileModel.empty() ? device.manufacturer : mobile.mobileModel,
        mobile.mobileOSVersion.empty() ? device.operatingSystem : mobile.mobileOSVersion, rule);
    const std::string subject =
        context_.metaData->getConstantsString("c_support_subject", mobile.systemConfiguration("SUPPORT_EMAIL_SUBJECT"));
    // Encoded, because a line break, a space or an `&` in the subject or body would otherwise cut
    // the link short or start another field.
    return fmt::format("mailto:{}?subject={}&body={}", supportAddress(context_), base::uriEncode(subject), base::uriEncode(body));
}

}  // namespace screens

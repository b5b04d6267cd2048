#pragma once
#include "screens/popup.h"

namespace screens {

// A short message, with a picture or without. It goes by itself, or when somebody taps who has seen it.
class PopupSystemFeedback : public Popup<PopupSystemFeedback> {
public:
    // What is usually said
    static constexpr const char *MSG_GIFT_SENT = "s_msg_gift_sent", *MSG_GIFT_REQUESTED = "s_msg_gift_requested",
                                *MSG_GIFT_REQUEST_LIMIT_REACHED = "s_msg_gift_request_limit_reached",
                                *MSG_GIFT_REQUEST_GAME_COMMUNITY = "s_msg_gift_request_game_community",
                                *MSG_INVITE_SENT = "s_msg_invite_requested", *MSG_GIFT_SENT_LIMIT_REACHED = "s_msg_gift_sent_limit_reached",
                                *MSG_GIFT_RECEIVED_LIMIT_REACHED = "s_msg_gift_received_limit_reached",
                                *MSG_GIFT_ERROR = "s_msg_soma_problem", *PBC_CASH_RECEIVED = "s_payment_screen_cash_received",
                                *PBC_COINS_RECEIVED = "s_payment_screen_coins_received",
                                *PBC_BUNDLE_RECEIVED = "s_payment_screen_bundle_received",
                                *PBC_PURCHASE_FAILED = "s_payment_screen_purchase_failed",
                                *PBC_PURCHASE_REFUSED = "s_payment_screen_purchase_refused",
                                *PBC_PURCHASE_DENIED = "s_payment_screen_purchase_denied", *AD_NONE_AVAILABLE = "s_noAdsAvailable",
                                *AD_REWARD_FAIL = "s_iaRewardFail", *AD_NO_VIDEO = "s_iaNoVideos";

    explicit PopupSystemFeedback(game::CorvaneContext& context);
    // `seconds`: at least so long.
    static void show(game::CorvaneContext& context, std::string_view message, std::string_view imageKey = {}, double seconds = 0);
    // Nobody should miss it: while another message shows, it waits until that one has gone.
    static void showInTurn(game::CorvaneContext& context, std::string_view message, std::string_view imageKey = {}, double seconds = 0);

private:
    void initEveryTime() override;
    void removeConnections() override;

    std::string message_, imageKey_;
    double seconds_ = 0;
    platform::Timers::Timer end_;
};

}  // namespace screens

#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/object.h"
#include "base/value.h"

namespace game {
class CorvaneContext;
}

namespace social {

// The page around the web version. It knows the player and the friends, and has dialogs of its own for gifts, invitations and payments.
// Everywhere else there is none, and nothing happens here: what goes wrong in the page, the log tells.
//
// The page answers by calling back, at any time or never. It can call only what is waited for.
class KLVServices : public base::Object {
public:
    static constexpr const char* STATUS_OK = "ok";
    using Answer = base::Callback<void(const base::Value& answer)>;

    explicit KLVServices(game::CorvaneContext& context) : context_(context) {}

    bool init(std::string_view game);  // whether a page answers. It has the bank then, and maybe an offer for who has never paid

    // The friends who play, too, as records by their ids: {"first_name", "pic_square"}. They come with the event "friends.data".
    void getAppFriends();

    // Its dialogs. `type`: "send" or "request"; with "" the player chooses there. Gives "ok", or what is wrong with the type.
    std::string startGifting(std::string_view type, std::string_view gift, const std::vector<std::string>& recipients = {});
    void startInvite(Answer invited, Answer cancelled);
    void openPaymentDialog(std::int32_t id, const base::Value& payment, Answer answered);

    void publishTollGateViral(bool isSpecialLocation, bool isEnd);
    void sendScore(std::int32_t score);

private:
    bool call(const char* function, const base::Value::List& arguments);
    void offer(const char* name, Answer answer);
    void leadToOffer();

    game::CorvaneContext& context_;
    bool hasOffer_ = false;
};

}  // namespace social

#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <utility>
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

    // People, as records by their ids: {"first_name", "pic_square"}. They come with an event.
    void getAppFriends();                                               // who play, too: "friends.data"
    void getNonAppFriends();                                            // who don't: "non.app.friends.data"
    void getUsers(const std::vector<std::string>& ids);                 // also strangers: "user.data",
    void getUsers(const std::vector<std::string>& ids, Answer people);  // or for nobody else to hear
    void getFriends(Answer friends);                                    // all of them, with nothing but their names
    void getViewerData(Answer viewer = {});                             // {"profile_pic"} of who plays here

    std::string getSocialNetwork() { return read("KLV.getSocialNetwork"); }
    std::string getSession() { return read("KLV.getSession"); }
    std::string getLocale() { return read("KLV.getLocale"); }
    std::string getUserId() { return read("KLV.data.getUserId"); }

    // Its dialogs. What they can't do without comes first; they give "ok", or what is wrong with what they were given.
    // `type`: "send" or "request"; with "" the player chooses there. So he does without `recipients`; an empty list is nobody. `choice`:
    // "req1" or "req2", how friends are chosen.
    std::string startGifting(std::string_view type, std::string_view gift, const std::optional<std::vector<std::string>>& recipients = {},
                             std::string_view choice = {});
    std::string transferItem(const base::Value& item);      // {"itemName", "recipientId", "itemId"}
    std::string startStaffing(const base::Value& request);  // {"templateId", "staffingUId"}
    void startInvite(Answer invited, Answer cancelled);
    void startInvitesWithRecipients(const std::vector<std::string>& recipients = {});
    void showGiftList() { call("PAGE.showGiftList", {}); }
    void showAllies() { call("PAGE.showAllies", {}); }

    // What it sells. A payment that went through is a record with a "payment_id"; the game server knows what it has brought. False: it
    // sells nothing now, and the player has been told so.
    bool showMonetization(std::string_view type = "hard") { return sell("PAGE.showMonetization", {type}); }
    bool showNPPModal() { return sell("PAGE.launchNPPModal", {}); }
    void showSalePopup(Answer finished, Answer cancelled);
    void showSaleModal(std::string_view zone, Answer closed);
    bool openPaymentDialog(std::int32_t id, const base::Value& payment, Answer answered);

    // What others should hear
    void publishTollGateViral(bool isSpecialLocation, bool isEnd);
    void publishSpecialLocationStarGateViral(std::string_view name) { call("PAGE.publishNewsfeed", {name}); }
    void publishNewsfeed(std::string_view name, std::string_view level, std::string_view score);
    void publishOpenGraphAction(std::string_view event, const base::Value& options);
    void publishActivity(const base::Value& activity);  // {"eventType", "eventParams", …}
    void sendScore(std::int32_t score);
    void tutorialCompleteTracking() { call("KLV.adNetwork.tutorialCompleteTracking", {}); }

    void bind(std::string_view event, Answer happened);  // each time that it happens in the page
    // What the page may call, as long as this game runs: it outlives a game that it loads anew.
    void offer(const std::string& name, Answer called);

private:
    using Arguments = base::Value::List;

    bool call(const char* function, const Arguments& arguments) const;  // whether the page has done it
    std::string read(const char* function) const;
    std::string start(const char* function, const base::Value& options, std::string errors);
    bool sell(const char* function, const Arguments& arguments);

    void offerOnce(const std::vector<std::pair<std::string, Answer>>& ends);
    void getPeople(const char* function, const char* callback, const char* event, const Arguments& arguments);
    void leadToOffer();

    game::CorvaneContext& context_;
    bool hasOffer_ = false;
    int questions_ = 0;  // each has a callback of its own
};

}  // namespace social

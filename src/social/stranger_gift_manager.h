#pragma once
#include <string>
#include <string_view>

#include "base/has.h"
#include "social/istranger_gift_manager.h"
#include "social/soma/soma_request.h"

namespace game {
class CorvaneContext;
}

namespace social {

// Gifts of people who don't know each other, for players without friends. The player asks the game's community; the game server sends
// what comes, some of it with a time from which on it counts.
class StrangerGiftManager : public IStrangerGiftManager, public base::Object {
public:
    explicit StrangerGiftManager(game::CorvaneContext& context) : context_(context) {}
    void connect();

    // Asks for one; says so, or that it is enough for today.
    void giftRequest(std::string_view gift, bool displayMaxLimitMessage = true, bool displayGiftSentMessage = true);
    const SOMARequests& currentRequests() const { return current_; }
    bool has(const std::shared_ptr<SOMARequest>& request) const { return base::has(current_, request); }
    void acceptGiftOrRequest(const SOMARequest& request);  // the player has it at once
    void declineGiftOrRequest(const SOMARequest& request);
    void acceptAndSendAllRequests();

    void setCurrentRequests(const base::Value& requests) override;
    void setPendingRequests(const base::Value& requests) override;
    void addCurrentRequest(const base::Value& request) override { add(current_, request); }
    void addPendingRequest(const base::Value& request) override { add(pending_, request); }
    void removeCurrentRequest(const base::Value& request) override { remove(current_, request["requestId"].text()); }
    void removePendingRequest(const base::Value& request) override { remove(pending_, request["requestId"].text()); }
    void awardPendingRequestComplete() override;

private:
    void add(SOMARequests& requests, const base::Value& record) const;
    static void remove(SOMARequests& requests, const std::string& id);
    void awardWhatIsDue();

    game::CorvaneContext& context_;
    SOMARequests current_, pending_;
};

}  // namespace social

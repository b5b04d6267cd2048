#pragma once
#include <vector>

#include "assets/spinner_hold.h"
#include "social/isocial_networks.h"

namespace game {
class CorvaneContext;
}

namespace social {

// The requests that wait for the player, and what becomes of them. Make one for each opening of the list, hold it by a shared pointer,
// and draw a row for each of `validRequests`.
//
// Accepting a gift, or the wish for one, brings the player that gift and sends one back. A day has its limits for both.
class MessageCenterRequestsController : public base::Object {
public:
    using Done = ISocialNetworks::Done;

    explicit MessageCenterRequestsController(game::CorvaneContext& context) : context_(context) {}

    // `ready`: they are there, as far as they could be had. `changed`: an accept or decline has ended, whatever came of it.
    void initialize(Done ready, Done changed);

    void listClosed();  // what is under way goes on, and nobody waits for it any more

    SOMARequests validRequests() const;  // the newest first
    std::size_t numValidRequests() const { return requests_.size(); }
    std::size_t giftCount() const { return count(SOMARequestType::GIFT); }
    std::size_t giftRequestCount() const { return count(SOMARequestType::MATERIALS); }
    std::size_t staffingRequestCount() const { return count(SOMARequestType::STAFFING); }

    // While one of these is under way, the others do nothing.
    void onAcceptRequest(const std::shared_ptr<SOMARequest>& request);
    void onDeleteRequest(const std::shared_ptr<SOMARequest>& request);
    void selectItemMsgAcceptAndSendAll();

private:
    std::size_t count(SOMARequestType type) const;
    void load();
    void file(SOMAStatus status);
    bool mayAccept(const SOMARequest& request) const;
    SOMARequests choose(SOMARequestType type, int& giftsLeft) const;
    void begin();
    void showSpinner();
    void acceptStrangers(SOMARequestType type);
    void answerNext();
    void take(const SOMARequests& accepted);
    void returnNext();
    void remove(const SOMARequest& request);  // the map hears of it, also when the list has closed
    void end();
    void say(const char* message, const char* icon = "") const;

    game::CorvaneContext& context_;
    Done ready_, changed_;
    SOMARequests requests_;
    std::vector<SOMARequests> toAnswer_;  // one kind after the other
    SOMARequests toReturn_;               // gifts that are answered with one
    bool busy_ = false, closed_ = false;
    assets::SpinnerHold spinner_;
    platform::Timers::Timer late_;  // the network takes its time
};

}  // namespace social

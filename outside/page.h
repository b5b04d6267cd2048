#pragma once
#include <map>
#include <string>

#include "outside/payments.h"
#include "outside/world.h"

namespace outside {

// The web page around the game: who plays, who the friends are, and dialogs of its own for what they send each other. It answers by
// calling the game back, by the name that the game has given it.
class Page : public platform::HostPage {
public:
    explicit Page(World& world) : world_(world), payments_(world) {}

    bool available() const override { return true; }
    base::Value call(std::string_view function, const base::Value::List& arguments) override;

protected:
    void forgetPeople();  // who is pretended: where there are accounts, nobody knows them
    World& world_;
    Payments payments_;

private:
    using Arguments = base::Value::List;
    using Handler = base::Value (Page::*)(const Arguments& arguments);
    static const std::map<std::string, Handler, std::less<>> functions;

    base::Value meet(const Arguments& arguments);  // the game says which one it is, where its server is, and whom that knows as the player
    base::Value startOver(const Arguments&);
    base::Value friendsWhoPlay(const Arguments& arguments);
    base::Value otherFriends(const Arguments& arguments) { return people(friends(false), arguments[0], arguments.back()); }
    base::Value allFriends(const Arguments& arguments);
    base::Value users(const Arguments& arguments);
    base::Value viewer(const Arguments& arguments);
    base::Value gifting(const Arguments& arguments);
    base::Value staffing(const Arguments& arguments);
    base::Value invite(const Arguments& arguments);
    base::Value transfer(const Arguments& arguments);
    base::Value allies(const Arguments& arguments);
    base::Value giftList(const Arguments& arguments);
    base::Value bank(const Arguments& arguments);
    base::Value sale(const Arguments& arguments);
    base::Value saleModal(const Arguments& arguments);
    base::Value pay(const Arguments& arguments);
    base::Value socialAction(const Arguments& arguments);
    base::Value network(const Arguments&) { return "mock"; }
    base::Value session(const Arguments&) { return "test session"; }
    base::Value locale(const Arguments&) { return world_.platform.device.language; }
    base::Value userId(const Arguments&) { return player()["id"]; }
    base::Value browser(const Arguments&) { return "Test browser"; }
    base::Value address(const Arguments&) { return "https://page.invalid/zestoria"; }
    base::Value noted(const Arguments&) { return {}; }  // it is told, and has nothing to say

    const base::Value& player() const { return world_.people["player"]["facebook"]; }
    void askForGuests(std::function<void()> then);
    base::Value personOf(const std::string& id) const;
    base::Value::List friends(bool playing) const;
    base::Value people(const base::Value::List& people, const base::Value& callback, const base::Value& options);
    void answer(const base::Value& callback, base::Value value);
    void ask(const std::string& title, const std::string& question, const std::string& yes, std::function<void(bool agreed)> answered);
    std::string nameOf(const base::Value& gift) const;
    std::string askWhetherToSend(const base::Value& recipients) const;
    void tell(const std::string& text);
    void tellNews();
    void send(int type, const base::Value& item, const base::Value& recipients);

    std::string server_, playerId_;
    base::Value guests_;  // who else plays in a page of this server, and the player
};

}  // namespace outside

#pragma once
#include <string>

#include "base/object.h"
#include "base/value.h"
#include "social/soma/soma_enums.h"
#include "social/soma/soma_user.h"

namespace game {
class CorvaneContext;
}
namespace screens {
class Page;
}

namespace social {

// Opens the popups about friends where the rest of the game asks for them: from the map's bars, from the shell, and by themselves.
class SocialScreens : public base::Object {
public:
    explicit SocialScreens(game::CorvaneContext& context) : context_(context) {}
    void connect();

    bool hasNetworks() const;            // the player may have friends here
    bool hasFriends() const;             // or the page around the game knows them
    bool showMessageCenterOncePerDay();  // true: today it was seen to

    // The player chooses friends, who get some of this value or, with MATERIALS, are asked for it; with STAFFING for help at this gate.
    // Whoever has signed in nowhere yet may do so first; `popup` then stays open, else it makes room.
    void sendToFriends(SOMARequestType type, const std::string& value, screens::Page& popup) const;

private:
    void connectShell();
    void connectMap();
    void messagesCame(const std::string& key, const base::Value& count);
    void friendsCame();
    void greetOnPage();
    void mapShown();
    void offerToComeBack();

    bool sendGift(const std::string& id, const std::string& gift) const;

    game::CorvaneContext& context_;
    bool greeted_ = false;  // in this run, with the mailbox or the calendar
    int messages_ = 0;      // that wait in the mailbox
};

}  // namespace social

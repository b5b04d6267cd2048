#pragma once
#include <string>

#include "base/object.h"
#include "base/value.h"
#include "social/soma/soma_user.h"

namespace game {
class CorvaneContext;
}

namespace social {

// Opens the popups about friends where the rest of the game asks for them: from the map's bars, from the shell, and by themselves.
class SocialScreens : public base::Object {
public:
    explicit SocialScreens(game::CorvaneContext& context) : context_(context) {}
    void connect();

    bool hasNetworks() const;                       // the player may have friends here
    bool showMessageCenterOncePerDay();             // true: today it was seen to
    void giftSent(const SOMAUsers& friends) const;  // the map shows whom the player has thought of

private:
    void connectShell();
    void connectMap();
    void messagesCame(const std::string& key, const base::Value& count);
    void friendsCame();
    void greetOnPage();
    void mapShown();

    bool sendGift(const std::string& id, const std::string& gift) const;

    game::CorvaneContext& context_;
    bool greeted_ = false;  // in this run, with the mailbox or the calendar
};

}  // namespace social

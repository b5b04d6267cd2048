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

private:
    using Arguments = base::Value::List;
    using Handler = base::Value (Page::*)(const Arguments& arguments);
    static const std::map<std::string, Handler, std::less<>> functions;

    base::Value meet(const Arguments& arguments);  // the game says which one it is, and where its server is
    base::Value startOver(const Arguments&);
    base::Value friends(const Arguments& arguments);  // who play, too
    base::Value gifting(const Arguments& arguments);
    base::Value staffing(const Arguments& arguments);
    base::Value invite(const Arguments& arguments);
    base::Value bank(const Arguments& arguments);
    base::Value payment(const Arguments& arguments);
    base::Value socialAction(const Arguments& arguments);
    base::Value browser(const Arguments&) { return "Test browser"; }
    base::Value address(const Arguments&) { return "https://page.invalid/zestoria"; }
    base::Value noted(const Arguments&) { return {}; }  // it is told, and has nothing to say

    void answer(const base::Value& callback, base::Value value);
    void ask(const std::string& question, const std::string& yes, std::function<void(bool agreed)> answered);
    void send(int type, const base::Value& item, const base::Value& recipients);

    World& world_;
    Payments payments_;
    std::string server_;
};

}  // namespace outside

#pragma once
#include "outside/phone.h"

namespace outside {

// The native half of "com.valtara.extensions.device": what phone this is, its clipboard, boxes and sound.
class Device : public Half {
public:
    Device(World& world, Phone& phone) : world_(world), phone_(phone) {}
    ~Device() override;

    base::Value call(std::string_view function, const base::Value::List& arguments) override;

private:
    base::Value usual(std::string_view function, const base::Value::List& arguments);
    base::Value info() const;
    void showBox(const base::Value::List& arguments);

    World& world_;
    Phone& phone_;
    std::vector<base::Callback<void(int)>> shown_;  // boxes
};

// What a program can ask of the phone's system for itself: "letTurn", whether its picture turns with the phone, and "playAmbient": music of
// others goes on beside its own, which obeys the switch at the side of the phone.
class System : public Half {
public:
    explicit System(Phone& phone) : phone_(phone) {}
    base::Value call(std::string_view function, const base::Value::List& arguments) override {
        if (function == "letTurn") phone_.letTurn(arguments.at(0).truthy());
        if (function == "playAmbient") phone_.playAmbient();
        return {};
    }

private:
    Phone& phone_;
};

}  // namespace outside

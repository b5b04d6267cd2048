#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "base/object.h"
#include "stage/geometry.h"

namespace content {
struct MachineVO;
}

namespace kitchen {

// What a tappable thing of the kitchen hands on when it is tapped. Made once, when the thing is registered with the input; the
// chef's actions carry it to the one who acts when the chef arrives. Never changed by them, except where a field says so.
struct AbstractTouchData : base::Object {};
using TouchData = std::shared_ptr<AbstractTouchData>;

// A machine. Its buttons and finished dishes have their own kinds, see `machines/machine_touch.h`.
struct MachineTouchData : AbstractTouchData {
    explicit MachineTouchData(const content::MachineVO& appVO) : appVO(appVO) {}
    const content::MachineVO& appVO;
};

// The order bubble of whoever sits in this seat, counted from 0.
struct CustomerTouchData : AbstractTouchData {
    explicit CustomerTouchData(int slot) : slot(slot) {}
    const int slot;
};

// Something that a guest has left: coins, hearts, a fortune cookie.
struct DooberTouchData : AbstractTouchData {
    DooberTouchData(std::string type, int slot, std::int32_t amount) : type(std::move(type)), slot(slot), amount(amount) {}
    std::string type;  // the player's value that it carries, "ps_softCash"
    const int slot;    // the seat whose reward it is
    std::int32_t amount;
};

struct AvatarTouchData : AbstractTouchData {};

// A button of the kitchen's display: "btn_pause", "btn_powerup", "btn_powerup1" and on, "in_game_powerup" with its place.
inline constexpr const char* pauseButton = "btn_pause";
struct HudTouchData : AbstractTouchData {
    explicit HudTouchData(std::string button, int index = 0) : button(std::move(button)), index(index) {}
    const std::string button;
    const int index;  // of an icon among others with the same name, from 0
};

// The kinds of tappable things. Where several lie under a finger, see `kitchen_input.h`.
inline constexpr const char* ctMachine = "ctMachine";
inline constexpr const char* ctMachineButton = "ctMachineButton";
inline constexpr const char* ctCustomerBubble = "ctCustomerBubble";
inline constexpr const char* ctDoober = "ctDoober";
inline constexpr const char* ctAvatar = "ctAvatar";
inline constexpr const char* ctHUD = "ctHUD";

// What the chef has been told to do: go there, and then whoever was tapped acts.
struct ActionData {
    TouchData touchData;
    stage::Point loc;                      // where the chef walks to, in the chef's layer
    stage::Point checkGlobalPos;           // where the check mark shows, on the stage
    std::optional<stage::Point> finger{};  // on the stage. Of machines it means what lies there when the chef arrives
    TouchData done{};                      // what it has meant. He may be told again before anybody can have seen what came of it
    std::int64_t doneThen = 0;
    bool isDoubleTap = false;  // so quickly that he waits for nothing
};
using Errand = std::shared_ptr<ActionData>;

}  // namespace kitchen

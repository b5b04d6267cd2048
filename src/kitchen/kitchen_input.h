#pragma once
#include <memory>
#include <string>

#include "kitchen/touch_data.h"

namespace stage {
class DisplayObject;
}

namespace kitchen {

class Kitchen;

// Who gets a tap. Everything that can be tapped in a level registers here.
//
// Where several things lie under the finger, buttons of the display come before drops, drops before machine buttons, and those before
// all else. Among things in one container it is the one on top, and otherwise the one that has registered last.
//
// The chef is never in the way. A finger that meets nothing means what it nearly meets. Who taps a place again before he can have seen
// what has come of it means it once.
class IKitchenUserControl : public base::Object {
public:
    bool GameActive = false;  // a lost connection pauses the level only while this is set

    // Gives the number under which it can be taken out again. `listenForMouseOver`: the mouse only has to pass over it.
    virtual int ConnectElement(const std::shared_ptr<stage::DisplayObject>& dob, std::string elementType, TouchData relatedObject,
                               bool listenForMouseOver = false) = 0;
    virtual void DisconnectElement(int id) = 0;
    virtual void DisconnectElementByDob(const stage::DisplayObject& dob) = 0;  // the first that has registered with it
    virtual void Reset() = 0;                                                  // begins to listen
    virtual void ClearUserControl() = 0;                                       // hears nothing more and forgets everything
    virtual TouchData machineAt(stage::Point finger) const = 0;                // what of it a tap there means now; null for none
    virtual const stage::DisplayObject* objectAt(stage::Point tap) const = 0;  // that a tap there would mean; null for none
};

std::shared_ptr<IKitchenUserControl> makeUserControl(Kitchen& kitchen);  // for fingers or for a mouse

}  // namespace kitchen

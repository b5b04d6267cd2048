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
class IKitchenUserControl : public base::Object {
public:
    bool GameActive = false;  // a lost connection pauses the level only while this is set

    // Gives the number under which it can be taken out again. `listenForMouseOver`: hovering over it is enough, with a mouse.
    virtual int ConnectElement(const std::shared_ptr<stage::DisplayObject>& dob, std::string elementType, TouchData relatedObject,
                               std::string name = {}, bool listenForMouseOver = false) = 0;
    virtual void DisconnectElement(int id) = 0;
    virtual void DisconnectElementByDob(const stage::DisplayObject& dob) = 0;
    virtual void Reset(bool watchMouse = true) = 0;  // begins to listen
    virtual void ClearUserControl() = 0;             // hears nothing more and forgets everything
};

std::shared_ptr<IKitchenUserControl> makeUserControl(Kitchen& kitchen);  // for fingers or for a mouse

}  // namespace kitchen

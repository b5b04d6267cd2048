#pragma once
#include <string>

#include "frame/ilog.h"

namespace services {

// The offer wall, where players earn something with other programs. No such service is connected: these only say so in the log.
class ITapJoyManager : public base::Object {
public:
    explicit ITapJoyManager(frame::ILog& log) : log_(log) {}
    virtual void showOfferWall() = 0;

protected:
    frame::ILog& log_;
};

class TapJoyManagerMobile : public ITapJoyManager {
public:
    using ITapJoyManager::ITapJoyManager;
    void showOfferWall() override { log_.error("Tapjoy is null"); }
};

// Where the offer wall is switched off.
class TapJoyManagerDesktop : public ITapJoyManager {
public:
    using ITapJoyManager::ITapJoyManager;
    void showOfferWall() override { log_.info(":showOfferWall", this); }
};

}  // namespace services

#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "outside/world.h"
#include "stage/bitmap.h"

namespace outside {

// The phone that the game runs on, and what befalls it: a call, the lock, another program in front. Each happening has a word for scripts,
// and F12 shows them all. The device extension reports them to the game.
class Phone {
public:
    explicit Phone(World& world);

    bool isAndroid() const { return world_.platform.device.name == "android"; }
    bool headsetIn() const { return headset_; }
    bool otherMusicPlays() const { return otherMusic_; }
    void stopOtherMusic() { otherMusic_ = false; }

    // The latest opening of the device extension, which hears what happens. Reports come between frames.
    std::weak_ptr<platform::Extension> listener;
    void report(const std::string& code, const std::string& level = {});

    void showMenu();
    void returnToGame() { home_ = tasks_ = lock_ = settings_ = {}; }
    void openSettings() { cover(settings_, &Phone::drawSettings); }
    void letTurn(bool turns) { turns_ = turns; }  // the game's picture, with the phone
    void playAmbient() {
        ambient_ = true;
        obeySwitch();
    }
    bool mayNotify() const { return world_.kept().get("notifications").text() == "granted"; }

private:
    // What covers the game and keeps it in the background.
    struct Cover {
        base::Hold screen, away;
        explicit operator bool() const { return screen != nullptr; }
    };
    using Draw = void (Phone::*)(stage::Stage&);
    void cover(Cover& cover, Draw draw);
    void uncover(Cover& cover) { cover = {}; }

    void call();
    void hangUp();
    void home() { cover(home_, &Phone::drawHome); }
    void tasks() { cover(tasks_, &Phone::drawTasks); }
    void lock() { cover(lock_, &Phone::drawLock); }
    void headset();
    void battery();
    void otherMusic() { otherMusic_ = !otherMusic_; }
    void turn();
    void silent();
    void obeySwitch() const;

    void drawCall(stage::Stage& stage);
    void drawHome(stage::Stage& stage);
    void drawTasks(stage::Stage& stage);
    void drawLock(stage::Stage& stage);
    void drawSettings(stage::Stage& stage);
    std::shared_ptr<stage::Bitmap> photograph(bool all) const;    // the game as it is to be seen now, or all that lies above it, too
    void drawBar(stage::Stage& stage, stage::Argb colour) const;  // the clock and the battery, at the upper edge

    World& world_;
    bool headset_ = true, otherMusic_ = false, lowBattery_ = false, turns_ = !isAndroid(), silent_ = false, ambient_ = false;
    Cover call_, home_, tasks_, lock_, settings_;
    base::Hold menu_, turning_;
    platform::Timers::Timer upright_;
    int calls_ = 0;
};

}  // namespace outside

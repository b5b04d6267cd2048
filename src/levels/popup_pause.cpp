#include "levels/popup_pause.h"

#include "base/has.h"
#include "clips/control_harness.h"
#include "content/power_ups.h"
#include "content/rows/rule_rows.h"
#include "kitchen/rules/power_up_controller.h"
#include "levels/popup_game_quit.h"
#include "map/worlds.h"
#include "screens/sound_switches.h"

namespace levels {

PopupPause::PopupPause(game::CorvaneContext& context)
    : Popup(context, {.id = "PopupLvlPause", .clip = "popup_lvl_pause"}),
      powerUps_(*this, context,
                {.button = "btn_powerup",
                 .type = "powerup",
                 .all = [this] { return offer(); },
                 .isChosen = [this](const content::PowerUpsVO& one) { return isChosen(one); },
                 .toggle = [this](const content::PowerUpsVO& one) { toggle(one); },
                 // One for each pause
                 .mayToggle = [this](const content::PowerUpsVO& one) { return !toFire_ || isChosen(one); }}) {
    buttons_ = {
        {"btn_audio", [this] { screens::switchSounds(context_, !screens::soundsAreOn(context_)); }},
        {"btn_music", [this] { screens::switchMusic(context_, !screens::musicIsOn(context_)); }},
        {"s_pause_quit", [this] { PopupGameQuit::show(context_); }},
        {"s_pause_resume", [this] { resume(); }},
    };
}

bool PopupPause::selectItem(std::string_view name) {
    if (!Popup::selectItem(name)) return false;
    const bool isBackKey = name == "btn_close";
    isBackKey ? resume() : powerUps_.selectItem(name);
    return true;
}

void PopupPause::initEveryTime() {
    pause_ = context_.kitchenController->pause(kitchen::KitchenController::Shows::noDisplay);
    toFire_ = nullptr;
    context_.kitchenController->kitchen()->powerUps->stopAskingForCustomer();
    setTextField("txt_lvl_num", levelTitle());
    showSounds();
    context_.systemContext.viewHarness->addKeyListener(screens::soundSwitched, base::on<&PopupPause::showSounds>(this));
    const bool feast = context_.worlds->isSpecialWorld();
    clips::ViewUtils::showChild(clip(), "component_powerup", !feast);
    clips::ViewUtils::showChild(clip(), "component_pause_rounds", feast);
    setNextButton("s_pause_resume");
    if (feast) {
        setTextField("s_powerups", "s_special_land_rounds");
        return setupRounds("component_pause_rounds", level().roundSeq);
    }
    powerUps_.show(clip());
}

void PopupPause::showSounds() {
    setFrame("btn_audio", screens::soundsAreOn(context_) ? "up" : "off");
    setFrame("btn_music", screens::musicIsOn(context_) ? "up" : "off");
}

PowerUpRow::PowerUps PopupPause::offer() {
    const int before = std::exchange(chosenFor_, level().levelSeq);
    if (before != chosenFor_ && before != chosenFor_ - 1) chosen_.clear();
    const PowerUpRow::PowerUps offered = content::powerUpsFor(context_, level(), "powerup");
    std::erase_if(chosen_, [this](const std::string& uid) { return context_.scalarUtil->getScalar(uid) <= 0; });  // used up
    if (!flag) forgetUnusedWand(offered);
    return offered;
}

// It was chosen for a guest, and the player has tapped none: he may want it now.
void PopupPause::forgetUnusedWand(const PowerUpRow::PowerUps& offered) {
    const auto unused = std::find_if(offered.begin(), offered.end(), [this](const content::PowerUpsVO* one) {
        return kitchen::PowerUpController::needsCustomer(*one) && isChosen(*one);
    });
    if (unused == offered.end()) return;
    std::erase(chosen_, (*unused)->uid);
    flag = true;
}

bool PopupPause::isChosen(const content::PowerUpsVO& powerUp) const { return base::has(chosen_, powerUp.uid); }

void PopupPause::toggle(const content::PowerUpsVO& powerUp) {
    if (std::erase(chosen_, powerUp.uid) > 0) {
        if (toFire_ == &powerUp) toFire_ = nullptr;
    } else {
        toFire_ = &powerUp;
        chosen_.push_back(powerUp.uid);
        context_.audio->play("snd_powerup_activated");
    }
}

void PopupPause::resume() {
    if (toFire_) context_.kitchenController->kitchen()->powerUps->usePowerup(*std::exchange(toFire_, nullptr));
    slideOutThenClose();
}

}  // namespace levels

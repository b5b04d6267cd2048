#include "screens/sound_switches.h"

#include "commands/player_values.h"
#include "game/corvane_context.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"

namespace screens {
namespace {

bool maySwitch(const game::CorvaneContext& context, bool on) { return !on || !context.nativeShell->audioManager->isExternalSoundPlaying(); }

}  // namespace

bool soundsAreOn(const game::CorvaneContext& context) {
    return !context.nativeShell->audioManager->storedSoundMutedState() && maySwitch(context, true);
}

bool musicIsOn(const game::CorvaneContext& context) {
    return !context.nativeShell->audioManager->storedMusicMutedState() && maySwitch(context, true);
}

void switchSounds(game::CorvaneContext& context, bool on) {
    if (!maySwitch(context, on)) return;
    context.nativeShell->audioManager->setStoredSoundMutedState(!on);
    context.nativeShell->game.muteSounds(!on);
    context.playerDataPersistence->setPlayerScalar("ps_sounds_muted", !on, true);
}

void switchMusic(game::CorvaneContext& context, bool on) {
    if (!maySwitch(context, on)) return;
    context.nativeShell->audioManager->setStoredMusicMutedState(!on);
    if (context.systemContext.musicMuted == on) context.nativeShell->game.muteMusic(!on);  // it would begin anew
    context.playerDataPersistence->setPlayerScalar("ps_music_muted", !on, true);
}

}  // namespace screens

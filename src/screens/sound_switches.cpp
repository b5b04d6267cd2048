#include "screens/sound_switches.h"

#include "commands/player_values.h"
#include "game/corvane_context.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"

namespace screens {
namespace {

bool maySwitch(const game::CorvaneContext& context, bool on) { return !on || !context.nativeShell->audioManager->isExternalSoundPlaying(); }

}  // namespace

void switchSounds(game::CorvaneContext& context, bool on) {
    if (!maySwitch(context, on)) return;
    context.nativeShell->game.muteSounds(!on);
    context.playerDataPersistence->setPlayerScalar("ps_sounds_muted", !on, true);
    context.nativeShell->audioManager->setStoredSoundMutedState(!on);
}

void switchMusic(game::CorvaneContext& context, bool on) {
    if (!maySwitch(context, on)) return;
    if (context.systemContext.musicMuted == on) context.nativeShell->game.muteMusic(!on);  // it would begin anew
    context.playerDataPersistence->setPlayerScalar("ps_music_muted", !on, true);
    context.nativeShell->audioManager->setStoredMusicMutedState(!on);
}

}  // namespace screens

#include "screens/sound_switches.h"

#include "commands/player_values.h"
#include "game/corvane_context.h"
#include "shell/audio_managers.h"
#include "shell/inative_shell.h"

namespace screens {
namespace {

bool mayTurn(const game::CorvaneContext& context, bool mute) {
    return mute || !context.nativeShell->audioManager->isExternalSoundPlaying();
}

}  // namespace

void toggleSounds(game::CorvaneContext& context) {
    const bool mute = !context.systemContext.soundsMuted;
    if (!mayTurn(context, mute)) return;
    context.nativeShell->game.muteSounds(mute);
    context.playerDataPersistence->setPlayerScalar("ps_sounds_muted", mute, true);
    context.nativeShell->audioManager->setStoredSoundMutedState(mute);
}

void toggleMusic(game::CorvaneContext& context) {
    const bool mute = !context.systemContext.musicMuted;
    if (!mayTurn(context, mute)) return;
    context.nativeShell->game.muteMusic(mute);
    context.playerDataPersistence->setPlayerScalar("ps_music_muted", mute, true);
    context.nativeShell->audioManager->setStoredMusicMutedState(mute);
}

}  // namespace screens

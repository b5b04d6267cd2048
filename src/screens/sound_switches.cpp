#include "screens/sound_switches.h"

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
    context.nativeShell->audioManager->setStoredSoundMutedState(mute);
}

void toggleMusic(game::CorvaneContext& context) {
    const bool mute = !context.systemContext.musicMuted;
    if (!mayTurn(context, mute)) return;
    context.nativeShell->game.muteMusic(mute);
    context.nativeShell->audioManager->setStoredMusicMutedState(mute);
}

}  // namespace screens

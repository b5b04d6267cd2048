/*
 * Keeps the player's choices apart from the mute state of the game while something else takes the
 * audio. The first hold on quiet_ leads to hush(), which stores the choices and mutes; when the
 * holds are gone, putBack() applies what was stored.
 */
#include "shell/audio_managers.h"

#include <string>

#include "frame/system_context.h"
#include "shell/inative_shell.h"

namespace shell {
namespace {

std::string word(bool flag) { return flag ? "true" : "false"; }

}  // namespace

bool DesktopAudioManager::storedMusicMutedState() const { return context_.musicMuted; }
bool DesktopAudioManager::storedSoundMutedState() const { return context_.soundsMuted; }

void MobileAudioManager::setStoredMusicMutedState(bool muted) {
    context_.log->info("storeMusicMutedState:" + word(muted), this);
    if (context_.isAndroid) context_.nativeShell->setMusicStateChange(!muted);  // other programs may play while this one has no music
    musicMuted_ = muted;
}

bool MobileAudioManager::isExternalSoundPlaying() const { return context_.nativeShell->isDeviceMusicPlaying(); }

void MobileAudioManager::hush() {
    // The choices must be copied before muting, because what is muted below also shows as muted in
    // the context.
    soundsMuted_ = context_.soundsMuted;
    musicMuted_ = context_.musicMuted;
    context_.log->info("MobileAudioManager::muteAll _storedSoundState " + word(soundsMuted_) + " _storedMusicState: " + word(musicMuted_));
    if (!musicMuted_) context_.nativeShell->game.muteMusic(true);
    if (!soundsMuted_) context_.nativeShell->game.muteSounds(true);
}

void MobileAudioManager::restoreAudioSettings() {
    // While another program still plays, taken_ is kept and the game stays quiet.
    if (isExternalSoundPlaying()) return;
    context_.log->info("MobileAudioManager::restoreAudioSettings _storedSoundMutedState " + word(soundsMuted_) +
                       " _storedMusicMutedState: " + word(musicMuted_));
    if (context_.isAndroid) setStoredMusicMutedState(musicMuted_);
    taken_ = nullptr;
    // Covers a call without an earlier muteAll, where clearing taken_ releases nothing. If an
    // advertisement still holds the silence, putting back waits for it.
    if (!quiet_.held()) putBack();
}

void MobileAudioManager::putBack() {
    if (context_.musicMuted != musicMuted_) context_.nativeShell->game.muteMusic(musicMuted_);  // it would begin anew
    if (context_.soundsMuted != soundsMuted_) context_.nativeShell->game.muteSounds(soundsMuted_);
}

}  // namespace shell

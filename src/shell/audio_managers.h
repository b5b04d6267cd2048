#pragma once

#include "base/hold.h"
#include "base/object.h"
#include "base/value.h"

namespace frame {
class SystemContext;
}

namespace shell {

// Remembers whether the player wants to hear music and sounds, while something else takes the audio.
class IAudioManager : public base::Object {
public:
    virtual bool storedMusicMutedState() const = 0;
    virtual void setStoredMusicMutedState(bool muted) = 0;
    virtual bool storedSoundMutedState() const = 0;
    virtual void setStoredSoundMutedState(bool muted) = 0;
    virtual bool isExternalSoundPlaying() const { return false; }  // by another program
    virtual bool isGameActive() const { return true; }
    virtual void setGameActive(bool) {}
    virtual void muteAll() {}                                       // a call comes in, another program plays
    virtual void restoreAudioSettings() {}                          // it is over
    [[nodiscard]] virtual base::Hold silence() { return nullptr; }  // for as long as somebody keeps this: an advertisement
    virtual void choicesChanged() {}                                // those of the context, by another player or a new session
};

// On a computer nothing takes the audio: the player's choices are what the context says.
class DesktopAudioManager : public IAudioManager {
public:
    explicit DesktopAudioManager(const frame::SystemContext& context) : context_(context) {}
    bool storedMusicMutedState() const override;
    void setStoredMusicMutedState(bool) override {}
    bool storedSoundMutedState() const override;
    void setStoredSoundMutedState(bool) override {}
    void nativeStatusEvent(const base::Value& /*event*/) {}  // a computer has nothing to tell

private:
    const frame::SystemContext& context_;
};

// On phones. What it mutes shows as muted, but what the player has chosen stays stored: it counts again when the program was ended
// meanwhile.
class MobileAudioManager : public IAudioManager {
public:
    explicit MobileAudioManager(frame::SystemContext& context) : context_(context) {}
    bool storedMusicMutedState() const override { return musicMuted_; }
    void setStoredMusicMutedState(bool muted) override;
    bool storedSoundMutedState() const override { return soundsMuted_; }
    void setStoredSoundMutedState(bool muted) override { soundsMuted_ = muted; }
    bool isExternalSoundPlaying() const override;
    bool isGameActive() const override { return active_; }
    void setGameActive(bool active) override { active_ = active; }
    void muteAll() override { taken_ = silence(); }
    void restoreAudioSettings() override;
    base::Hold silence() override { return quiet_.hold(); }
    void choicesChanged() override {
        if (quiet_.held()) hush();
    }

private:
    void hush();
    void putBack();

    frame::SystemContext& context_;
    bool musicMuted_ = false, soundsMuted_ = false, active_ = true;
    base::Hold taken_;  // by the device
    base::Holds quiet_{[this](bool quiet) { quiet ? hush() : putBack(); }};
};

}  // namespace shell

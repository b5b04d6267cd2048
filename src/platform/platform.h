#pragma once
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/encoding.h"
#include "base/random.h"
#include "base/time_source.h"
#include "platform/above.h"
#include "platform/application.h"
#include "platform/device.h"
#include "platform/dialog.h"
#include "platform/extensions.h"
#include "platform/files.h"
#include "platform/http.h"
#include "platform/sound.h"
#include "platform/stores.h"
#include "platform/timers.h"
#include "stage/stage.h"

// Everything that touches the operating system, behind small interfaces. Each has a twin that needs no display, no sound device
// and no network.
namespace platform {

class DialogView;
class Window;

struct Platform {
    std::unique_ptr<base::TimeSource> time;
    std::unique_ptr<base::Random> random;
    std::function<std::string(std::size_t)> secureRandomBytes = base::secureRandomBytes;  // for ids and secrets
    std::unique_ptr<Application> application;
    std::unique_ptr<Timers> timers;
    std::unique_ptr<Timers> deviceTimers;  // go on while the game rests in the background: what else happens on the device
    std::unique_ptr<Http> http;
    std::unique_ptr<Files> files;
    std::unique_ptr<Stores> stores;
    std::unique_ptr<Sound> sound;
    std::unique_ptr<Dialogs> dialogs;
    Extensions extensions;
    std::unique_ptr<HostPage> page = std::make_unique<HostPage>();
    DeviceProfile device;
    NetworkInfo network;
    std::shared_ptr<stage::Stage> stage;
    Above above;
    std::shared_ptr<DialogView> dialogView;
    std::shared_ptr<Window> window;  // null in headless runs; each turn it takes the input between answers and frame listeners

    // What can befall this device, by the words that scripts have for it: "call", "hang up". More words may follow.
    using Happening = std::function<void(const std::vector<std::string>& more)>;
    std::map<std::string, Happening, std::less<>> happenings;

    // Who hears of a tap here, or of a key: what lies above, or the game.
    std::shared_ptr<stage::Stage> listener(stage::Point point) const;
    std::shared_ptr<stage::Stage> keyListener() const { return above.keyListener(stage); }

    // Without window, sound device or disk, in stepped time: for tests, and for runs that nobody watches. The same seed gives the
    // same run, with the same ids.
    static std::unique_ptr<Platform> headless(std::uint64_t seed = 1, std::filesystem::path package = packageFolder());
    // The next start of the program that ran on `before`: what it had kept is there, and time has gone on.
    static std::unique_ptr<Platform> headlessAgain(std::unique_ptr<Platform> before, std::uint64_t seed = 2);

    // One turn of the loop, after its clock has moved on by so many milliseconds: timers, answers, input, frame listeners.
    void turn(double milliseconds);
    // Lets stepped time pass, frame by frame as the real loop does. A whole second has 60 turns.
    void step(std::int64_t milliseconds);
};

}  // namespace platform

#include "platform/desktop.h"

#include <SDL.h>
#include <malloc.h>
#include <pwd.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <random>
#include <stdexcept>
#include <thread>
#include <utility>

#include "base/log.h"
#include "platform/dialogs.h"
#include "platform/fonts.h"
#include "platform/window.h"

extern char** environ;

namespace platform {
namespace {

class DesktopApplication final : public Application {
public:
    using Application::Application;
    void setClipboard(std::string_view text) override { SDL_SetClipboardText(std::string(text).c_str()); }
    std::string clipboard() const override {
        const std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), &SDL_free);
        return text ? text.get() : "";
    }

private:
    // As one argument of its opener, never through a shell.
    bool launch(const std::string& address) override {
        std::string program = "xdg-open", argument = address;
        char* const arguments[] = {program.data(), argument.data(), nullptr};
        posix_spawnattr_t ownSession;  // the browser lives on when the game ends
        posix_spawnattr_init(&ownSession);
        posix_spawnattr_setflags(&ownSession, POSIX_SPAWN_SETSID);
        pid_t child = 0;
        const bool started = posix_spawnp(&child, program.c_str(), nullptr, &ownSession, arguments, environ) == 0;
        posix_spawnattr_destroy(&ownSession);
        if (started) std::thread([child] { waitpid(child, nullptr, 0); }).detach();  // it may stay as long as the browser does
        return started;
    }
};

// Where the game keeps what is its own: never in the folder that somebody happens to be in, nor where others could lay something ready.
std::filesystem::path ownFolder() {
    const std::unique_ptr<char, decltype(&SDL_free)> usual(SDL_GetPrefPath("", "zestoria"), &SDL_free);
    if (usual) return usual.get();
    if (const passwd* const user = getpwuid(getuid())) {
        const std::filesystem::path folder = std::filesystem::path(user->pw_dir) / ".local/share/zestoria";
        std::error_code error;
        std::filesystem::create_directories(folder, error);
        if (!error) return folder;
    }
    std::string folder = (std::filesystem::temp_directory_path() / "zestoria-XXXXXX").string();
    if (!mkdtemp(folder.data())) throw std::runtime_error("There is no folder for the game's progress.");
    base::Trace::write(base::LogLevel::warning, "There is no place to keep the game's progress for long; it lies in " + folder);
    return folder;
}

}  // namespace

std::filesystem::path packageFolder() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "package";
}

std::unique_ptr<Platform> open(const DesktopOptions& options) {
    // Pictures that are let go of give their memory back to the system at once, instead of leaving holes.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 8 << 20);  // what comes and goes all the time, such as letters, needs no fresh memory
    const std::filesystem::path own = options.own.empty() ? ownFolder() : options.own;
    auto platform = std::make_unique<Platform>();
    platform->time = std::make_unique<base::RealTime>(options.speed);
    const base::TimeSource& time = *platform->time;
    platform->random = std::make_unique<base::Random>(std::random_device()());
    platform->application = std::make_unique<DesktopApplication>(time);
    platform->timers = std::make_unique<Timers>(time);
    platform->deviceTimers = std::make_unique<Timers>(time, &base::TimeSource::sinceStartWithSleep);
    platform->http = std::make_unique<Http>(time);
    platform->files = std::make_unique<Files>(options.package.empty() ? packageFolder() : options.package, own);
    if (!platform->files->claim()) throw std::runtime_error("The game is running already.");
    if (options.fresh)
        for (const char* folder : {"storage", "cache", "stores"}) std::filesystem::remove_all(own / folder);
    platform->stores = Stores::onDisk(own / "stores");
    platform->dialogs = std::make_unique<DialogQueue>(*platform->timers);
    platform->device = options.device;
    stage::TextField::useFonts(openFonts(*platform->files));
    platform->window = std::make_shared<Window>(*platform, options.width, options.height);
    platform->dialogView = std::make_shared<DialogView>(*platform);
    platform->sound = Sound::device(time);
    return platform;
}

int run(Platform& platform, const std::function<void()>& onFrame) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::nanoseconds turn(1'000'000'000 / 60);
    Clock::time_point next = Clock::now();
    std::int64_t last = platform.time->sinceStart();
    if (platform.window) platform.window->draw();  // the splash: the first turn of a new player takes longest
    while (!platform.application->ended()) {
        const std::int64_t now = platform.time->sinceStart();
        platform.turn(static_cast<double>(now - std::exchange(last, now)));
        if (onFrame) base::guard("frame", onFrame);
        if (platform.window) platform.window->draw();
        next = std::max(next + turn, Clock::now() - turn);  // after a long turn it doesn't hurry to catch up
        std::this_thread::sleep_until(next);
    }
    return platform.application->exitCode();
}

}  // namespace platform

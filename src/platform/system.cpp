#include "platform/system.h"

#include <SDL.h>
#include <malloc.h>
#include <pwd.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>
#include <thread>

#include "base/log.h"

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

}  // namespace

const char* const journalMode = "WAL";

void useMemoryWell() {
    // Pictures that are let go of give their memory back to the system at once, instead of leaving holes.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 8 << 20);  // what comes and goes all the time, such as letters, needs no fresh memory
}

// Never in the folder that somebody happens to be in, nor where others could lay something ready.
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

std::filesystem::path packageFolder() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "package";
}

std::unique_ptr<Files> openFiles(std::filesystem::path package, std::filesystem::path own) {
    return std::make_unique<Files>(std::move(package), std::move(own));
}

std::unique_ptr<Application> joinSystem(const base::TimeSource& time) { return std::make_unique<DesktopApplication>(time); }

}  // namespace platform

#include <SDL.h>
#include <emscripten.h>

#include <random>

#include "platform/browser_package.h"
#include "platform/desktop.h"
#include "platform/dialogs.h"
#include "platform/fonts.h"
#include "platform/window.h"

namespace platform {
namespace {

class PageApplication final : public Application {
public:
    using Application::Application;
    void setClipboard(std::string_view text) override {
        clipboard_ = text;
        EM_ASM({ if (navigator.clipboard) navigator.clipboard.writeText(UTF8ToString($0)).catch((error) => console.warn(String(error))); },
               clipboard_.c_str());
    }
    std::string clipboard() const override { return clipboard_; }

private:
    bool launch(const std::string& address) override {
        EM_ASM({ window.open(UTF8ToString($0), '_blank', 'noopener'); }, address.c_str());
        return true;
    }
    std::string clipboard_;
};

}  // namespace

std::filesystem::path packageFolder() { return "/package"; }

std::unique_ptr<Platform> open(const DesktopOptions& options) {
    const std::filesystem::path own = "/own";  // which the page keeps
    auto platform = std::make_unique<Platform>();
    platform->time = std::make_unique<base::RealTime>(options.speed);
    const base::TimeSource& time = *platform->time;
    platform->random = std::make_unique<base::Random>(std::random_device()());
    platform->application = std::make_unique<PageApplication>(time);
    platform->timers = std::make_unique<Timers>(time);
    platform->deviceTimers = std::make_unique<Timers>(time, &base::TimeSource::sinceStartWithSleep);
    platform->http = std::make_unique<Http>(time);
    platform->files = std::make_unique<PageFiles>(packageFolder(), own);
    platform->stores = Stores::onDisk(own / "stores");
    platform->dialogs = std::make_unique<DialogQueue>(*platform->timers);
    platform->device = options.device;
    stage::TextField::useFonts(openFonts(*platform->files));
    platform->window = std::make_shared<Window>(*platform, options.width, options.height);
    platform->dialogView = std::make_shared<DialogView>(*platform);
    platform->sound = Sound::device(time);
    return platform;
}

}  // namespace platform

#include <emscripten.h>

#include "platform/browser_package.h"
#include "platform/system.h"

namespace platform {
namespace {

// The page does what only a page can, once it hears of it within an event of its own (browser/hands.js).
class PageApplication final : public Application {
public:
    using Application::Application;
    void setClipboard(std::string_view text) override {
        clipboard_ = text;
        EM_ASM({ Hands.copy(UTF8ToString($0)); }, clipboard_.c_str());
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

// The page keeps whole turns only, so nothing needs a log on the disk. With one, a single block that the browser loses would cost all that
// isn't in the database yet: everything, for a young player.
const char* const journalMode = "MEMORY";

void useMemoryWell() {}

std::filesystem::path ownFolder() { return "/own"; }  // which browser/keep.js copies to what the browser keeps

std::filesystem::path packageFolder() { return "/package"; }

std::unique_ptr<Files> openFiles(std::filesystem::path package, std::filesystem::path own) {
    return std::make_unique<PageFiles>(std::move(package), std::move(own));
}

std::unique_ptr<Application> joinSystem(const base::TimeSource& time) { return std::make_unique<PageApplication>(time); }

}  // namespace platform

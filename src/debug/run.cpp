#include "debug/run.h"

#include <fstream>
#include <iterator>

#include "assets/asset_groups.h"
#include "content/scalar_util.h"
#include "debug/debug_console.h"
#include "debug/level_jump.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen_controller.h"
#include "map/map_view.h"
#include "platform/application.h"

namespace debug {
namespace {

std::optional<ScriptDriver> driverFor(const Options& options, platform::Platform& platform) {
    if (!options.script.empty()) {
        std::ifstream file(options.script, std::ios::binary);
        if (!file) throw std::runtime_error("The script " + options.script + " can't be read.");
        return std::make_optional<ScriptDriver>(platform, std::string(std::istreambuf_iterator(file), {}), options.script);
    }
    if (options.shot.empty()) return std::nullopt;
    const std::string first = !options.popup.empty()  ? "popup_preview"
                              : options.level.empty() ? "startup_finished"
                                                      : "kitchen_init_complete";
    const std::string pause = options.popup.empty() ? "7000" : "3000";
    return std::make_optional<ScriptDriver>(
        platform, "wait " + first + " 60000\nwait " + pause + "\nshot " + options.shot + "\nquit", "--shot");
}

}  // namespace

Run::Run(platform::Platform& platform, Options options, start::StartOptions start)
    : driver(driverFor(options, platform)), platform_(platform), options_(std::move(options)), program_(platform, [&] {
          start.server = options_.server;
          if (options_.headless) start.complain = complain;
          start.witness = [this, witness = std::move(start.witness)](std::string_view key) {
              if (driver) driver->heard(key);
              started_ = started_ || key == "startup_finished";
              if (witness) witness(key);
          };
          return start;
      }()) {
    if (driver) connectDriver();
}

void Run::connectDriver() {
    driver->shape = static_cast<double>(options_.width) / options_.height;
    driver->raiseEvent = [this](const std::string& key) { program_.context().dispatcher->dispatchKeyEvent(key); };
    driver->console = [this](const std::string& text) {
        return program_.context().dcon && program_.context().dcon->run(text);
    };
    driver->giveReward = [this](const std::string& reward) {
        const bool ready = program_.context().gameContext && game().metaDataReady;
        if (ready) game().scalarUtil->rewardScalar(reward, true);
        return ready;
    };
}

bool Run::waits() const {
    const assets::AssetGroups* const groups = program_.context().assetGroups;
    return !started_ || !groups || groups->isShowSpinner();
}

const kitchen::KitchenController* Run::kitchens() const {
    return started_ && program_.context().gameContext ? game().kitchenController : nullptr;
}

bool Run::cooks() const { return kitchens() && kitchens()->inKitchen(); }
bool Run::isAtStake() const { return kitchens() && kitchens()->isAtStake(); }

std::optional<int> Run::percentLoaded() const {
    const frame::SystemContext& context = program_.context();
    const bool hasMap = context.gameContext && game().mapView && game().mapView->isShowing();
    const bool loads = !started_ && context.loaderMc && !hasMap && platform_.above.stages().empty();
    return loads ? std::optional(context.loadPercent) : std::nullopt;
}

void Run::frame() {
    if (started_ && !options_.popup.empty())
        preview_ = PopupPreview::open(game(), std::exchange(options_.popup, ""), std::exchange(options_.level, ""));
    if (started_ && !options_.level.empty()) {
        const bool somebodyPlays = options_.shot.empty() && !options_.bot;
        jumpToLevel(game(), std::exchange(options_.level, ""), somebodyPlays);
    }
    if (started_ && options_.bot && !bot_) bot_.emplace(game());
    if (bot_) bot_->frame();
    if (!driver) return;
    driver->frame();
    if (driver->done() && !platform_.window && !platform_.application->quitAsked()) platform_.application->quit();
}

}  // namespace debug

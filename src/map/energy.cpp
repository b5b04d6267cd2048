#include "map/energy.h"

#include <utility>

#include "analytics/zest_bi_events.h"
#include "commands/player_loader.h"
#include "content/energy_regeneration_model.h"
#include "content/timed_resources.h"
#include "frame/gtimer_manager.h"
#include "frame/web_connection_tester.h"
#include "game/corvane_context.h"
#include "screens/view_master.h"

namespace map {

void Energy::start() {
    stop();
    resources_ = std::make_shared<content::TimedResources>(*context_.metaData, *context_.playerDataPersistence, *context_.serverClock,
                                                           *context_.energyRegenerationModel);
    resources_->tellServer = [this](std::int32_t supplies) { context_.playerLoader->updateSupplies(supplies); };
    resources_->regained = [this](std::int32_t gained, std::int32_t supplies) {
        analytics::ZestBIEvents(context_.systemContext)
            .logSuppliesEarned(std::exchange(context_.loggedOfflineTimedResourceRefresh, true) ? "offline" : "online", -gained, supplies);
    };
    resources_->whenConnected = [this](base::Callback<void()> then) { context_.connectionTester->testConnection(std::move(then)); };
    resources_->show = [this] {
        if (const auto field = context_.suppliesText.lock()) context_.viewMaster->setText(field.get(), resources_->countdown());
    };
    context_.energyRegenerationModel->updateEnergyRegenTimer();
    timer_ = resources_->init(*context_.gtimerManager, *context_.dispatcher);
    context_.timedResources = resources_.get();
}

void Energy::stop() { context_.gtimerManager->timerDestroy(timer_); }

}  // namespace map

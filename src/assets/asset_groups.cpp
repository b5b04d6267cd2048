#include "assets/asset_groups.h"

#include "assets/preload_handler.h"
#include "assets/simple_assets.h"
#include "assets/ui_factory.h"
#include "base/text.h"
#include "content/meta_data.h"
#include "content/rows/art_rows.h"
#include "content/rows/level_rows.h"
#include "content/scaling.h"
#include "frame/clock.h"
#include "game/corvane_context.h"
#include "reel/loading.h"
#include "reel/task_anim.h"
#include "screens/clip_texts.h"
#include "screens/view_master.h"

namespace assets {
namespace {

constexpr std::size_t mostLoaded = 800;  // pictures that groups may leave behind, where memory is short

constexpr std::pair<std::string_view, std::string_view> groupsOfTypes[] = {
    {"map", "mp"},   {"mapNavigation", "mapnav"}, {"kt", "kt"},           {"levelStartPopup", "lsp"},
    {"story", "st"}, {"tutorial", "tt"},          {"messageCenter", "mc"}};

}  // namespace

AssetGroups::AssetGroups(frame::SystemContext& context) : context_(context), spinner_([this](bool held) { spin(held); }) {}

std::vector<std::string> AssetGroups::listFor(std::string_view type) const {
    const auto entry =
        std::find_if(std::begin(groupsOfTypes), std::end(groupsOfTypes), [type](const auto& pair) { return pair.first == type; });
    if (entry == std::end(groupsOfTypes)) return {std::string(type)};  // a single picture
    std::vector<std::string_view> groups{entry->second};
    if (type != "messageCenter" && game.tutorialIsShowing()) groups.push_back("tt");

    std::vector<std::string> ids;
    const auto add = [&ids](const std::vector<std::string>& more) { ids.insert(ids.end(), more.begin(), more.end()); };
    if (context_.metaData)
        for (const auto* row : context_.metaData->all<content::AssetsVO>())
            if (std::find_first_of(row->load.begin(), row->load.end(), groups.begin(), groups.end()) != row->load.end())
                ids.push_back(row->uid);
    const content::LandVO* const land = context_.gameContext ? context_.gameContext->locationRow() : nullptr;
    if (type == "map" && land) add(land->panels);
    if (type == "map") add(game.starGateImages());
    if (type == "story") add(game.storyImages());
    return ids;
}

void AssetGroups::loadAssets(const std::vector<std::string>& ids, Loaded loaded, Spinner spinner) {
    std::vector<std::string> missing;
    for (const std::string& id : ids)
        if (!id.empty() && !context_.assetHash->has(id) && std::find(missing.begin(), missing.end(), id) == missing.end())
            missing.push_back(id);
    const bool spins = !missing.empty() && spinner != Spinner::none && !game.mapIsBeingBuilt();
    const base::Hold running =
        base::whenAllLetGo([&context = context_, loaded = std::move(loaded), spinning = spins ? showSpinner(spinner) : nullptr] {
            if (loaded || spinning)
                context.clock->schedule(
                    [loaded, spinning]() mutable {
                        spinning = nullptr;
                        if (loaded) loaded();
                    },
                    0);
        });
    if (!missing.empty()) context_.preloadHandler->handlePreload({.list = base::join(missing, ","), .base = "images/"}, running);
}

void AssetGroups::loadGroup(std::string_view type, Loaded loaded, Spinner spinner) {
    const std::vector<std::string> ids = listFor(type);
    if (context_.metaData && context_.metaData->getConstantsBoolean("c_flush_assets")) {
        loaded_.insert(loaded_.end(), ids.begin(), ids.end());
        flush();
    }
    loadAssets(ids, std::move(loaded), spinner);
}

// Lets go of the pictures that have not been asked for in the longest time.
void AssetGroups::flush() {
    if (game.tutorialIsShowing()) return;
    const std::vector<std::string> shown = game.mapImagesShown();
    while (loaded_.size() > mostLoaded) {
        const std::string id = std::move(loaded_.front());
        loaded_.pop_front();
        const bool wanted = std::find(loaded_.begin(), loaded_.end(), id) != loaded_.end();
        if (!wanted && std::find(shown.begin(), shown.end(), id) == shown.end()) context_.assetHash->flushBitmapData(id);
    }
}

void AssetGroups::addTask(reel::TaskAnim& tasks, std::string_view type, std::string hint) {
    enum class State { waits, loads, ended };
    const auto state = std::make_shared<State>(State::waits);
    tasks.addTask(
        [this, state, type = std::string(type)] {
            if (*state == State::waits) {
                *state = State::loads;
                loadGroup(
                    type, [state] { *state = State::ended; }, Spinner::scrim);
            }
            return *state != State::ended;
        },
        std::move(hint));
}

base::Hold AssetGroups::showSpinner(Spinner spinner, std::string_view clip) {
    if (!spinner_.held()) spinnerClip_ = context_.uiFactory->getMovieClip(clip);
    base::Hold hold = spinner_.hold();
    if (spinner == Spinner::scrim && context_.gameContext && context_.gameContext->viewMaster) {
        context_.gameContext->viewMaster->showSpinnerScrim();
        if (spinnerClip_) context_.spinnerLayer->addChild(spinnerClip_);  // above it
    }
    return hold;
}

void AssetGroups::spin(bool on) {
    if (!on && context_.gameContext && context_.gameContext->viewMaster) context_.gameContext->viewMaster->hideSpinnerScrim();
    if (!spinnerClip_) return;
    if (!on) {
        spinnerClip_->stop();
        return spinnerClip_->removeFromParent();
    }
    spinnerClip_->scaleX = spinnerClip_->scaleY = content::Scaling::getUIScale(context_);
    const stage::Rect area = spinnerClip_->localBounds();
    spinnerClip_->x = context_.stage->stageWidth() / 2 - (area.x + area.width / 2) * spinnerClip_->scaleX;
    spinnerClip_->y = context_.stage->stageHeight() / 2 - (area.y + area.height / 2) * spinnerClip_->scaleY;
    context_.spinnerLayer->addChild(spinnerClip_);
    screens::ClipTexts(context_).convertTextFields(spinnerClip_.get());
    spinnerClip_->gotoAndPlay(1);
    if (auto* const words = spinnerClip_->child<stage::Clip>("s_loading")) words->gotoAndPlay(1);
}

}  // namespace assets

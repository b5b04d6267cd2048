#include "guide/stories.h"

#include <algorithm>
#include <vector>

#include "assets/asset_groups.h"
#include "assets/simple_assets.h"
#include "base/has.h"
#include "content/meta_data.h"
#include "content/rows/level_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/scalar_util.h"
#include "game/corvane_context.h"
#include "guide/popup_story_chat.h"
#include "guide/tutorial_controller.h"
#include "map/locations.h"
#include "map/map_event_handler.h"
#include "shell/inative_shell.h"

namespace guide {

using content::StoryVO;

namespace {

// All pictures of a story, to its end.
std::vector<std::string> picturesOf(const content::MetaData& content, const StoryVO* step) {
    std::vector<std::string> pictures;
    std::vector<const StoryVO*> seen;
    for (; step && !base::has(seen, step); step = content.find<StoryVO>(step->nextStory)) {
        seen.push_back(step);
        for (const std::string& picture : {PopupStoryChat::backdropOf(*step), step->imgLeft, step->imgRight})
            if (!picture.empty()) pictures.push_back(picture);
    }
    return pictures;
}

}  // namespace

void Stories::connect() {
    frame::KeyDispatcher& bus = *context_.dispatcher;
    bus.addKeyListener("meta.data.ready", [this, &bus] {
        for (const auto* row : context_.metaData->all<StoryVO>())
            if (!row->event.empty()) bus.addKeyListener(row->event, base::on<&Stories::triggerStoryEvent>(this));
        context_.mapEvents->addMapShownCallback(base::on<&Stories::tellMissed>(this));  // once in each session
    });
    bus.addKeyListener("next.story.step", base::on<&Stories::nextStep>(this));
    bus.addKeyListener("skip.story", base::on<&Stories::finish>(this));
    bus.addKeyListener("story.step.destroy", base::on<&Stories::stepClosed>(this));
    context_.assetGroups->game.storyImages = [this] { return picturesOf(*context_.metaData, first_ ? first_ : expected_); };
    context_.nativeShell->backKey[shell::BackKey::story] = [this] { return isShowing() && (doAndroidFinishStory(), true); };
}

// ---- When

bool Stories::checkForStory(const std::string& event) {
    if (context_.tutorials->isShowing()) return context_.tutorials->isEnding();
    if (!waitedFor_) context_.dispatcher->dispatchKeyEvent(event, context_.currLevel);
    return waitedFor_ = isShowing();
}

void Stories::triggerStoryEvent(const std::string& key, const base::Value& value) {
    if (isShowing() || context_.isAutoPlayEnabled || !context_.metaData->getConstantsBoolean("c_show_tutorial", true)) return;
    if (const StoryVO* const story = find(key, value.text())) startLoading(*story);
}

// Who comes back to a level knows what follows it.
void Stories::tellEnd(const std::string& level, bool isNew) {
    const StoryVO* const story = find("level_end", level);
    if (story && (isNew || story->showAgain)) triggerStoryEvent("level_end", level);
}

// The game may have ended since the last new level was won, before this story or in the middle of it.
void Stories::tellMissed() {
    const map::Locations& locations = *context_.mapLocations;
    for (const int sequence : {locations.highestLevel(), locations.highestLevel() - 1}) {
        const content::LevelsVO* const level = locations.findLevelBySeq(sequence);
        if (!level || locations.starsOf(level->uid) == 0) continue;
        const StoryVO* const story = find("level_end", level->uid);
        if (story && context_.scalarUtil->getScalar(story->uid) != 1) triggerStoryEvent("level_end", level->uid);
        return;
    }
}

void Stories::expect(const std::string& event) {
    expected_ = find(event, context_.currLevel);
    if (expected_) context_.assetGroups->loadGroup(assets::AssetGroups::TYPE_STORY);
}

const StoryVO* Stories::find(const std::string& key, std::string_view value) const {
    for (const StoryVO* row : context_.metaData->all<StoryVO>())
        if (row->event == key && (row->eventTarget.empty() || row->eventTarget == value) &&
            (row->showAgain || context_.scalarUtil->getScalar(row->uid) != 1))
            return row;
    return nullptr;
}

// ---- How

void Stories::startLoading(const StoryVO& first) {
    first_ = &first;
    mapQueue_ = context_.mapEvents->holdMapShownCallbacks();
    context_.assetGroups->loadGroup(assets::AssetGroups::TYPE_STORY, base::on<&Stories::loaded>(this), assets::Spinner::scrim);
}

// A story without its pictures had better be told another time.
void Stories::loaded() {
    if (!first_ || step_) return;
    for (const std::string& picture : picturesOf(*context_.metaData, first_))
        if (!context_.assetHash->has(picture)) {
            context_.log->error("the story " + first_->uid + " lacks the picture " + picture, this);
            return end();
        }
    show(*first_);
}

void Stories::show(const StoryVO& step) {
    step_ = &step;
    PopupStoryChat::show(context_, step);
}

void Stories::nextStep() {
    if (!step_) return;
    const auto* const next = context_.metaData->find<StoryVO>(step_->nextStory);
    if (next) return show(*next);
    finish();
}

void Stories::finish() {
    if (!step_) return;
    context_.scalarUtil->setScalar(first_->uid, 1, true);
    end();
}

void Stories::doAndroidFinishStory() { finish(); }

void Stories::skipAll() {
    for (const auto* row : context_.metaData->all<StoryVO>())
        if (!row->event.empty()) context_.scalarUtil->setScalar(row->uid, 1, true);
    if (isShowing()) end();
}

// By somebody else: the session begins anew, say.
void Stories::stepClosed(const std::string&, const base::Value& uid) {
    if (step_ && step_->uid == uid.text()) end();
}

void Stories::end() {
    first_ = step_ = nullptr;
    PopupStoryChat::getInstance(context_).close();
    mapQueue_ = nullptr;
}

}  // namespace guide

#include "guide/popup_story_chat.h"

#include "assets/ui_factory.h"
#include "clips/control_harness.h"
#include "clips/recyclable.h"
#include "content/rows/tutorial_rows.h"
#include "content/scaling.h"
#include "frame/clock.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "reel/tweens.h"

namespace guide {
namespace {

// Milliseconds. Whoever comes from the right waits for the other one.
constexpr std::int64_t slide = 250;
constexpr std::int64_t whenThere(bool right) { return right ? 2 * slide : slide; }

}  // namespace

PopupStoryChat::PopupStoryChat(game::CorvaneContext& context)
    : Popup(context, {.id = "storyChat", .clip = "character_chat", .scrim = 0.5, .slides = false, .fresh = true}) {
    setNextButton("btn_next");
}

void PopupStoryChat::show(game::CorvaneContext& context, const content::StoryVO& step) {
    PopupStoryChat& chat = getInstance(context);
    chat.close();
    chat.step_ = &step;
    const std::string page = step.storyBookTemplate.empty() ? "storybook_template1" : step.storyBookTemplate;
    chat.description_.clip = step.isStoryBook ? page : "character_chat";
    chat.open();
}

// The last page goes as the first one has come.
bool PopupStoryChat::selectItem(std::string_view name) {
    if (ends_ || !Popup::selectItem(name)) return false;
    const bool skips = name == "btn_skip";
    ends_ = skips || step_->nextStory.empty();
    analytics::ZestBIEvents events(context_.systemContext);
    skips ? events.logStorySkip(step_->uid) : events.logStoryStepComplete(step_->uid);
    const auto tell = [&bus = *context_.dispatcher, skips, page = std::weak_ptr(scene_)] {
        if (!page.expired()) bus.dispatchKeyEvent(skips ? "skip.story" : "next.story.step");
    };
    constexpr std::int64_t untilNobodyTurnsPages = 600;
    context_.clock->schedule(tell, ends_ ? untilNobodyTurnsPages : 0);
    if (ends_) fade(1, 0);
    return true;
}

void PopupStoryChat::removeConnections() { context_.dispatcher->dispatchKeyEvent("story.step.destroy", step_->uid); }

// ---- Looks. The scene stands in units of the play area, of which wide screens show the middle.

void PopupStoryChat::initEveryTime() {
    ends_ = false;
    context_.systemContext.viewHarness->makeCloseSound = false;
    scene_ = stage::Container::make("scene");
    context_.systemContext.viewHarness->topLayer->addChildAt(scene_, 0);
    const double width = context_.gamePlayableWidth, height = context_.gamePlayableHeight;
    scene_->drawing.rectangle({-width, -height, 3 * width, 3 * height}, 0, 1);
    clip()->mouseEnabled = clip()->mouseChildren = clip()->parent()->mouseEnabled = false;  // taps on words and pages go to the scene
    if (context_.metaData->getConstantsBoolean("c_story_chat_tap_anywhere_enabled")) control().connectItem(*scene_);
    if (step_->isStoryBook) {
        fillPage();
    } else {
        showBackdrop();
        showCharacter(step_->imgLeft, false, step_->leftSlide);
        showCharacter(step_->imgRight, true, step_->rightSlide);
        fillBubble();
        showWords();
    }
    addButton("btn_skip", "s_tutorial_skip", false);
    addButton("btn_next", "s_tutorial_next", true);
    if (!step_->event.empty()) fade(0, 1);  // the story begins
}

void PopupStoryChat::fade(double from, double to) const {
    const auto layer = scene_->parent()->shared();
    layer->alpha = from;
    reel::Fade::make(*context_.pauseAnimControl->attachAnimList(this, layer), from, to, {.dur = 250});
}

std::string PopupStoryChat::backdropOf(const content::StoryVO& step) {
    return step.backgroundImage.empty() && !step.isStoryBook ? "img_land001_story" : step.backgroundImage;
}

void PopupStoryChat::showBackdrop() const {
    const auto backdrop = clips::RecyclableBitmap::make(backdropOf(*step_), scene_.get(), context_.assetHash, "bgBmp");
    backdrop->setWidth(context_.gamePlayableWidth);
    backdrop->scaleY = backdrop->scaleX;
    backdrop->y = (context_.gamePlayableHeight - backdrop->height()) / 2 - content::Scaling::getKitchenOffsetY(context_.systemContext);
}

// Nobody speaks before having come in.
std::int64_t PopupStoryChat::untilWords() const {
    const bool right = step_->bubbleSide == "right";
    return (right ? step_->rightSlide : step_->leftSlide) ? whenThere(right) : 0;
}

void PopupStoryChat::showWords() const {
    if (untilWords() == 0) return;
    clip()->alpha = 0;
    reel::Fade::make(*context_.pauseAnimControl->attachAnimList(this, clip()->shared()), 0, 1, {.wait = untilWords(), .dur = 150});
}

// Everybody looks to the right, so whoever stands there is turned round.
void PopupStoryChat::showCharacter(const std::string& picture, bool right, bool slides) const {
    if (picture.empty()) return;
    constexpr double size = 2;
    const auto character = clips::RecyclableBitmap::make(picture, scene_.get(), context_.assetHash, right ? "rhtChr" : "lftChr");
    const double width = character->width() * size, place = right ? context_.gamePlayableWidth : 0;
    character->scaleY = character->scaleX = size;
    if (right) character->scaleX = -size;
    character->x = place;
    character->y = lowerEdge() - character->height();
    if (!slides) return;
    character->x += right ? 2 * width : -2 * width;
    const auto list = context_.pauseAnimControl->attachAnimList(this, character);
    reel::Path::make(*list, {place, character->y}, {.wait = whenThere(right) - slide, .dur = slide});
}

// So far above the lower edge. Wide screens show less of the room below.
double PopupStoryChat::lowerEdge(double distance) const {
    const frame::SystemContext& system = context_.systemContext;
    return context_.gamePlayableHeight - distance - content::Scaling::getKitchenOffsetY(system) * content::Scaling::getUIScale(system);
}

// As high as its words, and turned round for whoever stands on the left.
void PopupStoryChat::fillBubble() const {
    auto* const words = clip()->child<stage::TextField>("chat_text");
    auto* const plate = clip()->childByName("speech_bubble");
    if (!words || !plate) return;
    constexpr double margins = 3;  // in letters
    const double width = clip()->width(), plateHeight = plate->height();
    const stage::Rect box = words->field();
    context_.viewMaster->setText(words, step_->speech);
    const double height = words->textHeight() + 2 * stage::TextField::margin;
    words->setField({box.x, box.y + (box.height - height) / 2, box.width, height});
    plate->setHeight(words->textHeight() + margins * words->largestSize());
    plate->y += (plateHeight - plate->height()) / 2;
    if (step_->bubbleSide == "right") return;
    words->x = width - words->x - 2 * box.x - box.width;
    plate->x = width - plate->x;
    plate->scaleX = -plate->scaleX;
}

void PopupStoryChat::fillPage() const {
    setIcon("img_container", step_->backgroundImage);
    const std::vector<std::string> lines = base::split(context_.metaData->getStringValue(step_->speech, step_->speech), "|");
    std::size_t fields = 0;
    while (auto* const field = clip()->child<stage::TextField>("s_storybook_line" + std::to_string(fields + 1))) {
        context_.viewMaster->setText(field, fields < lines.size() ? lines[fields] : "", true);
        ++fields;
    }
    if (fields < lines.size())
        context_.log->error("INVALID STORY CHAT " + step_->uid + "--not enough text boxes in template s_storybook_line" +
                                std::to_string(fields + 1) + " to fit text lines.",
                            this);
}

void PopupStoryChat::scaleAndPositionPopup() {
    const stage::Container& layer = *clip()->parent();
    const double offset = content::Scaling::getKitchenOffsetY(context_.systemContext);
    const stage::Point middle = layer.toLocal({context_.gamePlayableWidth * 0.5, context_.gamePlayableHeight * 0.35 - offset});
    const stage::Point corner = layer.toLocal({0, -offset});
    clip()->x = step_->isStoryBook ? corner.x : middle.x - clip()->width() / 2;
    clip()->y = step_->isStoryBook ? corner.y : middle.y - clip()->height() / 2;
}

void PopupStoryChat::addButton(const char* name, const char* label, bool right) {
    constexpr double margin = 95;
    const auto button = context_.uiFactory->getNewMovieClip(name);
    if (!button) return;
    stage::Container& layer = *clip()->parent();
    layer.addChild(button);
    button->name = name;
    context_.viewMaster->setTextField("txt_label", label, button.get(), true);
    const stage::Point corner = layer.toLocal({right ? context_.gamePlayableWidth - margin : margin, lowerEdge(margin)});
    button->x = corner.x - (right ? button->width() : 0);
    button->y = corner.y - button->height();
    connectButton(*button);
}

}  // namespace guide

#include "kitchen/object_effects.h"

#include <algorithm>
#include <utility>

#include "assets/ui_factory.h"
#include "content/scaling.h"
#include "game/corvane_context.h"
#include "kitchen/kitchen.h"
#include "reel/movie_clip_anim.h"
#include "reel/task_anim.h"
#include "screens/clip_texts.h"
#include "stage/container.h"

namespace kitchen {

class ObjectEffectController::AnimatedClipEffect : public IObjectEffect {
public:
    AnimatedClipEffect(std::shared_ptr<stage::Clip> clip, std::shared_ptr<stage::DisplayObject> object, stage::Point middle,
                       reel::AnimList& animList, std::int64_t wait)
        : clip_(std::move(clip)),
          object_(std::move(object)),
          middle_(middle),
          anim_(reel::MovieClipAnim::make(animList, clip_, {}, {.wait = wait, .loop = true})) {
        reposition();
    }
    ~AnimatedClipEffect() override { end(); }

    void end() {
        anim_->destroy();
        clip_->removeFromParent();
    }
    // What it follows may have left.
    bool isSeen() const { return !object_ || object_->isShown(); }
    void reposition() {
        if (!clip_->parent()) return;
        clip_->visible = isSeen();
        const stage::Point place = object_ ? clip_->parent()->toLocal(object_->toGlobal({})) : middle_;
        clip_->x = place.x, clip_->y = place.y;
    }
    std::int64_t getTotalDuration() const { return anim_->duration(); }
    std::int64_t getRemainingDuration() const { return anim_->remainingDuration(); }

private:
    const std::shared_ptr<stage::Clip> clip_;
    const std::shared_ptr<stage::DisplayObject> object_;
    const stage::Point middle_;
    const std::shared_ptr<reel::MovieClipAnim> anim_;
};

void ObjectEffectController::init(reel::AnimList& animList) {
    reel::TaskAnim::make(animList, {.wait = 100, .loop = true})->addTask(base::on<&ObjectEffectController::repositionEffects>(this));
}

void ObjectEffectController::repositionEffects() {
    for (const auto& effect : effects_) effect->reposition();
}

std::shared_ptr<IObjectEffect> ObjectEffectController::applyEffect(const std::string& effectID,
                                                                   std::shared_ptr<stage::DisplayObject> dispObj, bool loop,
                                                                   std::int64_t wait) {
    const auto clip = effectID.empty() ? nullptr : context.uiFactory->getNewMovieClip(effectID);
    if (!clip) return nullptr;
    screens::ClipTexts(context.systemContext).convertTextFields(clip.get(), true);
    clip->scaleX = clip->scaleY = content::Scaling::getUIScale(context.systemContext);
    layer_->addChild(clip);
    const stage::Point middle{context.gamePlayableWidth / 2.0, context.gamePlayableHeight / 2.0};
    const auto effect = std::make_shared<AnimatedClipEffect>(clip, std::move(dispObj), middle, *kitchen.animList, wait);
    effects_.push_back(effect);
    if (!loop) release(effect, effect->getTotalDuration());
    return effect;
}

void ObjectEffectController::removeEffect(const std::shared_ptr<IObjectEffect>& effect, bool allowAnimFinish) {
    const auto found = std::find(effects_.begin(), effects_.end(), effect);
    if (found == effects_.end()) return;
    const auto shown = *found;
    release(shown, allowAnimFinish && shown->isSeen() ? shown->getRemainingDuration() : 0);
}

void ObjectEffectController::release(const std::shared_ptr<AnimatedClipEffect>& effect, std::int64_t wait) {
    const auto end = [this, effect] {
        effect->end();
        std::erase(effects_, effect);
    };
    if (wait <= 0) return end();
    reel::TaskAnim::make(*kitchen.animList, {.wait = wait})->addTask(end);
}

}  // namespace kitchen

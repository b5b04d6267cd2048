#include "stage/clip.h"

#include "stage/bitmap.h"
#include "stage/text_field.h"

namespace stage {
namespace {

Pose between(const Pose& from, const Pose& to, double part) {
    const auto mix = [part](double a, double b) { return a == b ? a : a + (b - a) * part; };
    return {mix(from.x, to.x),
            mix(from.y, to.y),
            mix(from.scaleX, to.scaleX),
            mix(from.scaleY, to.scaleY),
            mix(from.rotation, to.rotation),
            mix(from.alpha, to.alpha)};
}

Pose poseAt(const Placement& placement, int frame) {
    if (placement.poses.empty()) return {};
    const auto next =
        std::find_if(placement.poses.begin(), placement.poses.end(), [frame](const PoseKey& key) { return key.frame > frame; });
    if (next == placement.poses.begin()) return next->pose;
    const PoseKey& last = next[-1];
    if (next == placement.poses.end()) return last.pose;
    return between(last.pose, next->pose, static_cast<double>(frame - last.frame) / (next->frame - last.frame));
}

Pose poseOf(const DisplayObject& object) { return {object.x, object.y, object.scaleX, object.scaleY, object.rotation, object.alpha}; }

void setPose(DisplayObject& object, const Pose& pose) {
    object.x = pose.x, object.y = pose.y;
    object.scaleX = pose.scaleX, object.scaleY = pose.scaleY;
    object.rotation = pose.rotation;
    object.alpha = pose.alpha;
}

struct MakeContent {
    std::shared_ptr<DisplayObject> operator()(const PicturePart& part) const {
        const auto bitmap = Bitmap::make(part.picture, part.corner);
        bitmap->tapsByPixel = true;
        return bitmap;
    }
    std::shared_ptr<DisplayObject> operator()(const TextPart& part) const {
        const auto field = TextField::make(part.text, part.format);
        field->setField({0, 0, part.field.width, part.field.height});
        field->setWordWrap(part.wordWrap);
        field->setMiddle(true);
        field->input = part.input;
        return field;
    }
    std::shared_ptr<DisplayObject> operator()(const SymbolPart& part) const { return Clip::make(part); }
};

}  // namespace

Clip::Clip(std::shared_ptr<const Symbol> symbol) : symbol_(std::move(symbol)), placed_(symbol_->placements.size()) {}

std::shared_ptr<Clip> Clip::make(std::shared_ptr<const Symbol> symbol) {
    const std::shared_ptr<Clip> clip(new Clip(std::move(symbol)));
    clip->linkageName_ = clip->symbol_->linkageName;
    clip->showFrame(1);
    if (clip->symbol_->plays) clip->play();
    return clip;
}

std::string_view Clip::currentLabel() const {
    std::string_view current;
    for (const Label& label : labels())
        if (label.frame <= frame_) current = label.name;
    return current;
}

void Clip::gotoAndStop(int frame) {
    stop();
    showFrame(frame);
}

void Clip::gotoAndPlay(int frame) {
    play();
    showFrame(frame);
}

bool Clip::gotoAndStop(std::string_view label) {
    const int frame = symbol_->frameOf(label);
    if (frame > 0) gotoAndStop(frame);
    return frame > 0;
}

bool Clip::gotoAndPlay(std::string_view label) {
    const int frame = symbol_->frameOf(label);
    if (frame > 0) gotoAndPlay(frame);
    return frame > 0;
}

void Clip::play() {
    if (!playing_) sinceFrame_ = 0;
    playing_ = totalFrames() > 1;
}

void Clip::advance(double milliseconds) {
    if (!playing_ || !(symbol_->framesPerSecond > 0)) return;
    const double frameLength = 1000 / symbol_->framesPerSecond;
    // After a long pause one round is enough.
    sinceFrame_ = std::min(sinceFrame_ + milliseconds, frameLength * totalFrames());
    while (playing_ && sinceFrame_ >= frameLength) {
        sinceFrame_ -= frameLength;
        showFrame(frame_ < totalFrames() ? frame_ + 1 : 1);
        tell(events::frameShown);
    }
}

// Each frame concerns a playing clip, too.
bool Clip::hears(std::string_view type) const { return (playing_ && type == events::enterFrame) || Container::hears(type); }

void Clip::showFrame(int frame) {
    frame = std::clamp(frame, 1, std::max(1, totalFrames()));
    if (frame == frame_) return;
    frame_ = frame;
    // Somebody who hears of a child that comes or goes may send the clip elsewhere: then this frame has passed.
    for (std::size_t i = 0; i < placed_.size() && frame_ == frame; ++i) place(i);
}

void Clip::place(std::size_t index) {
    const Placement& placement = symbol_->placements[index];
    Placed& placed = placed_[index];
    const bool wanted = frame_ >= placement.firstFrame && frame_ <= placement.lastFrame;
    const bool here = placed.object && placed.object->parent() == this;
    placed.removedByCode = !here && (placed.shown || placed.removedByCode);
    if (wanted) {
        if (!placed.object) makeChild(index);
        pose(index);
    }
    const bool before = std::exchange(placed.shown, wanted && !placed.removedByCode);
    if (placed.shown && !here)
        addChildAt(placed.object, depthOf(index));
    else if (!placed.shown && here && before)
        removeChild(*placed.object);
}

void Clip::makeChild(std::size_t index) {
    const Placement& placement = symbol_->placements[index];
    Placed& placed = placed_[index];
    placed.object = std::visit(MakeContent(), placement.content);
    placed.object->name = placement.name;
    placed.object->blendMode = placement.blendMode;
    placed.given = poseOf(*placed.object);
    if (placement.maskedBy < 0 || placement.maskedBy >= static_cast<int>(placed_.size())) return;
    const auto mask = static_cast<std::size_t>(placement.maskedBy);
    if (!placed_[mask].object) makeChild(mask);
    placed.object->setMask(placed_[mask].object);
}

void Clip::pose(std::size_t index) {
    Placed& placed = placed_[index];
    placed.movedByCode = placed.movedByCode || poseOf(*placed.object) != placed.given;
    if (placed.movedByCode) return;
    const Placement& placement = symbol_->placements[index];
    setPose(*placed.object, poseAt(placement, frame_));
    if (const auto* text = std::get_if<TextPart>(&placement.content)) {
        const Point corner = placed.object->matrix() * Point{text->field.x, text->field.y};
        placed.object->x = corner.x, placed.object->y = corner.y;
    }
    placed.given = poseOf(*placed.object);
}

// Right above the next lower child of the timeline, so that what code has put on top stays there.
std::size_t Clip::depthOf(std::size_t index) const {
    while (index-- > 0)
        if (placed_[index].object && placed_[index].object->parent() == this) return childIndex(*placed_[index].object) + 1;
    return 0;
}

bool Clip::stretches(const DisplayObject& child) {
    return dynamic_cast<const Bitmap*>(&child) && child.scaleX == 1 && child.scaleY == 1 && child.rotation == 0;
}

std::optional<StretchGrid> Clip::stretch(Point scale, Point parentScale) const {
    if (!symbol_->stretch || scale.x * scale.y == 0) return std::nullopt;
    // A popup that grows as a whole takes its corners with it; growing in one direction leaves them alone.
    const double corner = std::min(parentScale.x, parentScale.y);
    const Point corners{corner / scale.x, corner / scale.y};
    if (std::abs(corners.x - 1) + std::abs(corners.y - 1) < 1e-9) return std::nullopt;
    Rect whole;
    for (const auto& child : children())
        if (stretches(*child)) whole = whole.united(child->matrix().box(child->ownBounds()));
    return StretchGrid::make(whole, *symbol_->stretch, whole, corners);
}

Point Clip::pointFor(const DisplayObject& child, Point local) const {
    if (!symbol_->stretch || !stretches(child)) return local;
    const Matrix above = parent() ? parent()->globalMatrix() : Matrix();
    const auto grid = stretch((above * matrix()).scale(), above.scale());
    return grid ? grid->natural(local) : local;
}

std::shared_ptr<Clip> stretchedPicture(Picture picture, const Rect& centre) {
    Symbol symbol{.stretch = centre};
    symbol.placements.push_back({.content = PicturePart{std::move(picture)}});
    return Clip::make(std::make_shared<const Symbol>(std::move(symbol)));
}

}  // namespace stage

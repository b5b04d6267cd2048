#include "stage/container.h"

#include <stdexcept>

#include "base/numbers.h"
#include "stage/stage.h"

namespace stage {

std::shared_ptr<Container> Container::make(std::string_view name) {
    const std::shared_ptr<Container> container(new Container);
    container->name = name;
    return container;
}

// Whoever else holds a child may go on using it.
Container::~Container() {
    for (const auto& child : children_) child->parent_ = nullptr;
}

void Container::addChild(std::shared_ptr<DisplayObject> child) { addChildAt(std::move(child), children_.size()); }

void Container::addChildAt(std::shared_ptr<DisplayObject> child, std::size_t index) {
    if (!child) return;
    if (child->parent_ == this) return setChildIndex(*child, index);
    for (const DisplayObject* above = this; above; above = above->parent_)
        if (above == child.get()) throw std::logic_error("\"" + name + "\" can't hold a container that it lies in.");
    child->removeFromParent();
    if (child->parent_) return;  // somebody who heard of the removal has put it elsewhere
    children_.insert(children_.begin() + static_cast<std::ptrdiff_t>(std::min(index, children_.size())), child);
    child->parent_ = this;
    child->tell(events::added);
    if (child->parent_ == this && stage()) child->tellTree(events::addedToStage);
}

void Container::removeChild(DisplayObject& child) { take(child); }

std::shared_ptr<DisplayObject> Container::removeChildAt(std::size_t index) {
    return index < children_.size() ? take(*children_[index]) : nullptr;
}

void Container::removeChildren() {
    for (std::size_t count = children_.size(); count > 0 && !children_.empty(); --count) take(*children_.back());
}

std::shared_ptr<DisplayObject> Container::take(DisplayObject& child) {
    if (child.parent_ != this) return nullptr;
    const std::shared_ptr<DisplayObject> taken = children_[childIndex(child)];
    child.tell(events::removed);
    if (stage()) child.tellTree(events::removedFromStage);
    if (child.parent_ == this) {  // unless somebody who heard of it was quicker
        children_.erase(children_.begin() + static_cast<std::ptrdiff_t>(childIndex(child)));
        child.parent_ = nullptr;
    }
    return taken;
}

void Container::setChildIndex(DisplayObject& child, std::size_t index) {
    if (child.parent_ != this) return;
    const auto from = children_.begin() + static_cast<std::ptrdiff_t>(childIndex(child));
    const auto to = children_.begin() + static_cast<std::ptrdiff_t>(std::min(index, children_.size() - 1));
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
}

DisplayObject* Container::childAt(std::size_t index) const { return index < children_.size() ? children_[index].get() : nullptr; }

std::size_t Container::childIndex(const DisplayObject& child) const {
    const auto found = std::find_if(children_.begin(), children_.end(), [&](const auto& candidate) { return candidate.get() == &child; });
    return static_cast<std::size_t>(found - children_.begin());
}

DisplayObject* Container::childByName(std::string_view name) const {
    for (const auto& child : children_)
        if (child->name == name) return child.get();
    return nullptr;
}

bool Container::contains(const DisplayObject& object) const {
    const DisplayObject* above = &object;
    while (above && above != this) above = above->parent_;
    return above;
}

Rect Container::contentBounds(const Matrix& toSpace) const {
    Rect box = toSpace.box(ownBounds());
    for (const auto& child : children_) box = box.united(child->boundsIn(toSpace * child->matrix()));
    return box;
}

bool Container::contentHit(Point local) const {
    return ownHit(local) || std::any_of(children_.begin(), children_.end(), [&](const auto& child) {
               const auto point = child->inside(child->matrix(), pointFor(*child, local));
               return point && child->contentHit(*point);
           });
}

bool Container::contentPixel(Point local, int leastAlpha) const {
    return std::any_of(children_.begin(), children_.end(), [&](const auto& child) {
        const auto point = child->inside(child->matrix(), pointFor(*child, local));
        return point && child->contentPixel(*point, leastAlpha);
    });
}

DisplayObject::Touch Container::contentTouch(Point local, Point global) {
    bool met = false;
    for (std::size_t i = children_.size(); i-- > 0 && (mouseChildren || !met);) {
        const Touch touch = children_[i]->touch(pointFor(*children_[i], local), global);
        if (touch.target && mouseChildren) return touch;
        met = met || touch.met;
    }
    met = met || ownHit(local);
    return {met && takesTaps() ? this : nullptr, met};
}

void Container::gather(std::string_view type, std::vector<std::shared_ptr<DisplayObject>>& found) {
    DisplayObject::gather(type, found);
    for (const auto& child : children_) child->gather(type, found);
}

std::optional<double> Container::property(std::string_view name) const {
    if (name == "color") return drawing.colour();
    return DisplayObject::property(name);
}

bool Container::setProperty(std::string_view name, double value) {
    if (name != "color") return DisplayObject::setProperty(name, value);
    if (!drawing.colour()) return false;
    drawing.recolour(static_cast<Argb>(base::toInt64(value)));
    return true;
}

}  // namespace stage

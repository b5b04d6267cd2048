#include "stage/display_object.h"

#include "stage/stage.h"

namespace stage {
namespace {

constexpr std::pair<std::string_view, double DisplayObject::*> fields[] = {
    {"x", &DisplayObject::x},           {"y", &DisplayObject::y},           {"rotation", &DisplayObject::rotation},
    {"scaleX", &DisplayObject::scaleX}, {"scaleY", &DisplayObject::scaleY}, {"alpha", &DisplayObject::alpha},
};

double DisplayObject::*fieldOf(std::string_view name) {
    for (const auto& [candidate, field] : fields)
        if (candidate == name) return field;
    return nullptr;
}

}  // namespace

ColourTransform ColourTransform::paint(Argb rgb) {
    const auto channel = [rgb](int shift) { return static_cast<double>(rgb >> shift & 255); };
    return {0, 0, 0, 1, channel(16), channel(8), channel(0), 0};
}

Filter Filter::blur(double x, double y) { return {.kind = Kind::blur, .blurX = x, .blurY = y}; }

Filter Filter::glow(Argb colour, double x, double y, double strength) {
    return {.kind = Kind::glow, .blurX = x, .blurY = y, .colour = colour, .strength = strength};
}

Filter Filter::colours(std::vector<double> matrix) { return {.kind = Kind::colourMatrix, .matrix = std::move(matrix)}; }

Filter Filter::grey() {
    constexpr double red = 0.2225, green = 0.7169, blue = 0.0606;
    return colours({red, green, blue, 0, 0, red, green, blue, 0, 0, red, green, blue, 0, 0, 0, 0, 0, 1, 0});
}

DisplayObject* DisplayObject::whatIsNew() {
    DisplayObject* each = this;
    while (each && each->counts) each = each->parent();
    return each;
}

Stage* DisplayObject::stage() const {
    auto* top = const_cast<DisplayObject*>(this);
    while (top->parent_) top = top->parent_;
    return dynamic_cast<Stage*>(top);
}

bool DisplayObject::isShown() const {
    const DisplayObject* each = this;
    while (each && each->visible) each = each->parent();
    return !each && stage();
}

std::shared_ptr<DisplayObject> DisplayObject::shared() { return std::static_pointer_cast<DisplayObject>(weak_from_this().lock()); }

void DisplayObject::removeFromParent() {
    if (parent_) parent_->removeChild(*this);
}

void DisplayObject::setMask(std::shared_ptr<DisplayObject> mask) {
    if (mask) ++mask->masked_;
    if (mask_) --mask_->masked_;
    mask_ = std::move(mask);
}

double DisplayObject::displayWidth() const { return boundsIn(matrix()).width; }
double DisplayObject::displayHeight() const { return boundsIn(matrix()).height; }
void DisplayObject::setWidth(double width) { resize(width, true); }
void DisplayObject::setHeight(double height) { resize(height, false); }

// Turned by quarters, one of its axes makes the width and the other one the height. Turned otherwise, both make both: then it
// keeps its shape.
void DisplayObject::resize(double size, bool across) {
    const double quarters = rotation / 90;
    if (quarters != std::round(quarters)) {
        const double now = across ? displayWidth() : displayHeight();
        if (now > 0) scaleX *= size / now, scaleY *= size / now;
        return;
    }
    const bool lies = std::fmod(std::abs(quarters), 2) == 1;
    const Rect own = localBounds();
    const double natural = across != lies ? own.width : own.height;
    double& scale = across != lies ? scaleX : scaleY;
    if (natural > 0) scale = std::copysign(size / natural, scale);  // what is mirrored stays mirrored
}

Matrix DisplayObject::matrix() const {
    Matrix m{scaleX, 0, 0, scaleY, x, y};
    if (rotation != 0) {
        const double angle = rotation * M_PI / 180, cosine = std::cos(angle), sine = std::sin(angle);
        m = {scaleX * cosine, scaleX * sine, -scaleY * sine, scaleY * cosine, x, y};
    }
    return scrollRect ? m * Matrix::translation(-scrollRect->x, -scrollRect->y) : m;
}

Matrix DisplayObject::globalMatrix() const {
    Matrix m = matrix();
    for (const Container* above = parent_; above; above = above->parent_) m = above->matrix() * m;
    return m;
}

Point DisplayObject::toGlobal(Point local) const { return globalMatrix() * local; }
Point DisplayObject::toLocal(Point global) const { return globalMatrix().inverted() * global; }

Rect DisplayObject::bounds(const DisplayObject& space) const {
    const Matrix toSpace = &space == this ? Matrix() : &space == parent_ ? matrix() : space.globalMatrix().inverted() * globalMatrix();
    const Rect box = boundsIn(toSpace);
    if (!box.empty()) return box;
    const Point origin = toSpace * Point{};
    return {origin.x, origin.y, 0, 0};
}

Rect DisplayObject::localBounds() const { return boundsIn({}); }

Rect DisplayObject::boundsIn(const Matrix& toSpace) const {
    const Rect box = contentBounds(toSpace);
    return scrollRect ? box.common(toSpace.box(*scrollRect)) : box;
}

std::optional<Point> DisplayObject::inside(const Matrix& toSpace, Point point) const {
    if (toSpace.determinant() == 0) return std::nullopt;  // scaled to nothing
    const Point local = toSpace.inverted() * point;
    return scrollRect && !scrollRect->contains(local) ? std::nullopt : std::optional(local);
}

bool DisplayObject::hitTestBox(Point global) const { return boundsIn(globalMatrix()).contains(global); }

bool DisplayObject::hitTestDrawn(Point global) const {
    const auto local = inside(globalMatrix(), global);
    return local && contentHit(*local);
}

bool DisplayObject::hitTestPixel(Point global, int leastAlpha) const {
    const auto local = inside(globalMatrix(), global);
    return local && contentPixel(*local, leastAlpha);
}

bool DisplayObject::ownHit(Point local) const { return ownBounds().contains(local); }

Rect DisplayObject::contentBounds(const Matrix& toSpace) const { return toSpace.box(ownBounds()); }
bool DisplayObject::contentHit(Point local) const { return ownHit(local); }
bool DisplayObject::contentPixel(Point local, int leastAlpha) const { return ownAlpha(local) >= leastAlpha; }

DisplayObject::Touch DisplayObject::touch(Point inParent, Point global) {
    if (!visible || isMask()) return {};
    const auto local = inside(matrix(), inParent);
    if (!local || (mask_ && !mask_->hitTestDrawn(global))) return {};
    return contentTouch(*local, global);
}

DisplayObject::Touch DisplayObject::contentTouch(Point local, Point) {
    const bool met = ownHit(local);
    return {met && takesTaps() ? this : nullptr, met};
}

std::optional<double> DisplayObject::property(std::string_view name) const {
    if (const auto field = fieldOf(name)) return this->*field;
    if (name == "width") return width();
    if (name == "height") return height();
    if (name == "visible") return visible ? 1 : 0;
    return std::nullopt;
}

bool DisplayObject::setProperty(std::string_view name, double value) {
    if (const auto field = fieldOf(name))
        this->*field = value;
    else if (name == "width")
        setWidth(value);
    else if (name == "height")
        setHeight(value);
    else if (name == "visible")
        visible = value != 0;
    else
        return false;
    return true;
}

}  // namespace stage

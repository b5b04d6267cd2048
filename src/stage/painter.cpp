/*
 * Walks a tree of display objects and turns it into triangles and groups, which the painters
 * derived from it put on the target. `paintTree` sets up the first state, `branch` adds an
 * object's own look to it and chooses between `content` and `group`, and the object's `paint`
 * calls back into `child`, `picture` and `triangles`. What they draw ends up in `placed_` in
 * target pixels, and `drawPlaced` recolours, shrinks and cuts it before it is handed on. `state_`
 * holds matrix, clip, tint and the like for the current branch; `child` and `group` save it and
 * put it back, so siblings don't see each other's changes. The helpers above the methods look for
 * cheaper ways: masks that are a mere clip, fades that need no group.
 */
#include "stage/painter.h"

#include "stage/bitmap.h"
#include "stage/container.h"
#include "stage/pixel_math.h"
#include "stage/software_painter.h"
#include "stage/stage.h"

namespace stage {
namespace {

constexpr double outlineRoom = 16;  // letters and soft edges reach so many units beyond the bounds of their object
constexpr double softEdge = 24;     // pixels of a picture that is drawn very small reach so far into clear ones

// Scaling and mirroring pass, turning and slanting don't. A quarter turn fails too, although it
// would keep a rectangle's sides straight.
bool upright(const Matrix& matrix) { return std::abs(matrix.b) + std::abs(matrix.c) < 1e-9; }

// Areas that only take room and taps are one clear pixel, stretched over the whole screen. Drawing them costs as much as all the rest.
bool isArea(const Picture& picture) { return picture.columns == 1 && picture.rows == 1; }

// Rounds the edges and not the width, so that rectangles which share an edge still share it
// afterwards. From 10.4 with a width of 5.2 the edges 10.4 and 15.6 become 10 and 16, a width of
// 6, where the rounded width would be 5.
Rect wholePixels(const Rect& rect) {
    const double left = std::round(rect.x), top = std::round(rect.y);
    return {left, top, std::max(0.0, std::round(rect.right()) - left), std::max(0.0, std::round(rect.bottom()) - top)};
}

// Negative amounts shrink it, as `coversStage` does; the size may then fall below zero.
Rect grown(const Rect& rect, double x, double y) { return {rect.x - x, rect.y - y, rect.width + 2 * x, rect.height + 2 * y}; }

// Four rows for red, green, blue and alpha, each with four factors and an offset. Offsets arrive
// on a scale of 0 to 255 and channels here run from 0 to 1, so 51 becomes 0.2.
ColourMatrix matrixOf(const ColourTransform& colour) {
    const auto part = [](double value) { return static_cast<float>(value); };
    return {part(colour.red),
            0,
            0,
            0,
            part(colour.redOffset / 255),
            0,
            part(colour.green),
            0,
            0,
            part(colour.greenOffset / 255),
            0,
            0,
            part(colour.blue),
            0,
            part(colour.blueOffset / 255),
            0,
            0,
            0,
            part(colour.alpha),
            part(colour.alphaOffset / 255)};
}

// Null for other kinds of filter and for a list that hasn't 20 values. Each fifth value is an
// offset and is divided by 255 like those above.
std::optional<ColourMatrix> matrixOf(const Filter& filter) {
    if (filter.kind != Filter::Kind::colourMatrix || filter.matrix.size() != 20) return std::nullopt;
    ColourMatrix result;
    for (std::size_t i = 0; i < result.size(); ++i) result[i] = static_cast<float>(i % 5 == 4 ? filter.matrix[i] / 255 : filter.matrix[i]);
    return result;
}

// One matrix that does `first` and then `second`. The order counts: doubling red and then adding
// 0.1 gives 2r + 0.1, the other way round 2r + 0.2.
ColourMatrix then(const ColourMatrix& first, const ColourMatrix& second) {
    ColourMatrix result{};
    for (std::size_t row = 0; row < 20; row += 5)
        for (std::size_t column = 0; column < 5; ++column) {
            // Both matrices are multiplied as if they had a fifth row of 0 0 0 0 1. That row adds
            // nothing to the factors, and to the offset column just `second`'s own offset.
            for (std::size_t i = 0; i < 4; ++i) result[row + column] += second[row + i] * first[5 * i + column];
            if (column == 4) result[row + column] += second[row + 4];
        }
    return result;
}

// What a tint can do: darken each channel.
bool isTint(const ColourTransform& colour) {
    // A factor above 1 brightens and could leave the range of a channel, so `branch` sends it
    // through a colour matrix instead.
    const auto part = [](double value) { return value >= 0 && value <= 1; };
    return part(colour.red) && part(colour.green) && part(colour.blue) && part(colour.alpha) && colour.redOffset == 0 &&
           colour.greenOffset == 0 && colour.blueOffset == 0 && colour.alphaOffset == 0;
}

// Whether lower pieces would shine through upper ones if the object faded piece by piece.
bool overlaps(const DisplayObject& object) {
    if (dynamic_cast<const Bitmap*>(&object)) return false;  // nearly all that fades
    if (const auto* shape = dynamic_cast<const Shape*>(&object)) return shape->drawing.pieceCount() > 1;
    const auto* container = dynamic_cast<const Container*>(&object);
    if (!container) return false;
    constexpr std::size_t manyChildren = 12;  // looking for a gap would cost more than the group
    // A single piece has nothing to shine through.
    if (container->childCount() + container->drawing.pieceCount() < 2) return false;
    // Yes is the careful answer where nobody looks closer: a needless group costs time, a missing
    // one shows.
    if (container->childCount() > manyChildren || container->drawing.pieceCount() > 1) return true;
    // One place for each child that gets this far and one for the container's own drawing.
    std::array<Rect, manyChildren + 1> boxes;
    std::size_t count = 0;
    // Compares a box with those before it and remembers it if it meets none. Empty boxes are not
    // kept, as they can't cover anything.
    const auto meetsOther = [&](const Rect& box) {
        if (box.empty()) return false;
        for (std::size_t i = 0; i < count; ++i)
            if (!boxes[i].common(box).empty()) return true;
        boxes[count++] = box;
        return false;
    };
    // The answer is of no use here, since there is no other box yet; the call is for putting the
    // drawing's box on the list.
    meetsOther(container->drawing.bounds());
    return std::any_of(container->children().begin(), container->children().end(), [&](const auto& child) {
        // Boxes are compared in the container's coordinates. Turned children may have boxes that
        // meet while they themselves don't, which costs a group but draws correctly.
        return child->visible && child->alpha > 0 && meetsOther(child->matrix().box(child->localBounds()));
    });
}

// A rectangle without colour of its own to show: such masks are only a clip, and need no group.
std::optional<Rect> plainRectangle(const DisplayObject& mask) {
    // Each of these can change which part of the rectangle shows, so that a clip could not stand
    // in for the mask.
    if (!mask.filters.empty() || mask.scrollRect || mask.mask()) return std::nullopt;
    if (const auto* shape = dynamic_cast<const Shape*>(&mask)) return shape->drawing.plainRectangle();
    if (const auto* bitmap = dynamic_cast<const Bitmap*>(&mask))
        return isArea(bitmap->picture) ? std::optional(bitmap->ownBounds()) : std::nullopt;
    const auto* container = dynamic_cast<const Container*>(&mask);
    if (!container || container->childCount() > 1) return std::nullopt;
    if (container->childCount() == 0) return container->drawing.plainRectangle();
    const DisplayObject& only = *container->childAt(0);  // an area of an art library has a clip around it
    // The container's own drawing must be empty, or the mask would be two shapes together. The
    // search goes down through any depth of containers with one child.
    const std::optional<Rect> rectangle = container->drawing.empty() ? plainRectangle(only) : std::nullopt;
    // The result is in the coordinates of `mask`, so each level on the way back applies its
    // child's matrix, and a turned one ends the search with null.
    return rectangle && upright(only.matrix()) ? std::optional(only.matrix().box(*rectangle)) : std::nullopt;
}

// Where a picture has to be cut so that each slice lies between two lines.
struct Slices {
    // Room for both ends and the two inner lines; `count` lines make `count - 1` slices.
    std::array<double, 4> at;
    std::size_t count = 0;

    Slices(double from, double to, const std::array<double, 4>& lines) {
        at[count++] = from;
        // Lines outside the picture, or closer than a millionth to its ends or to each other, are
        // left out, so no slice is empty. With inner lines at 20 and 80, a picture from 0 to 100
        // gets 0, 20, 80, 100, and one from 30 to 100 gets 30, 80, 100.
        for (const double line : {lines[1], lines[2]})
            if (line > at[count - 1] + 1e-6 && line < to - 1e-6) at[count++] = line;
        at[count++] = to;
    }
};

// Bilinear sampling looks at two pixels each way: of pictures that are drawn smaller than half it needs a smaller copy.
int halvingsFor(const Mesh& mesh) {
    // The first triangle speaks for the whole mesh, so there must be at least three indices. Both
    // areas are twice the triangle's, which cancels out in the ratio.
    const Vertex &a = mesh.vertices[mesh.indices[0]], &b = mesh.vertices[mesh.indices[1]], &c = mesh.vertices[mesh.indices[2]];
    const float source = std::abs((b.u - a.u) * (c.v - a.v) - (c.u - a.u) * (b.v - a.v));
    const float target = std::abs((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y));
    float perPixel = source / std::max(target, 1e-6f);
    int halvings = 0;
    // Each halving leaves a quarter of the pixels. A picture of 400 by 400 drawn at 100 by 100 has
    // 16 for each target pixel: one halving makes that 4, and the loop ends. The limit lies a
    // little above 4 so that rounding doesn't shrink a picture drawn at exactly half. Four
    // halvings, to a sixteenth of the size, are the most.
    for (; perPixel > 4.2f && halvings < 4; perPixel /= 4) ++halvings;
    return halvings;
}

// How much of the target lies in its shade. A lesson's has a hole, and there people look.
double darkAreaOf(const Mesh& mesh) {
    constexpr float dark = 0.4f;
    double area = 0;
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const Vertex &a = mesh.vertices[mesh.indices[i]], &b = mesh.vertices[mesh.indices[i + 1]], &c = mesh.vertices[mesh.indices[i + 2]];
        // All three corners must be dark, so the soft edge around a hole, which fades to clear,
        // doesn't count.
        if (std::min({a.alpha, b.alpha, c.alpha}) >= dark) area += std::abs((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2;
    }
    return area;
}

}  // namespace

void Painter::paintTree(const DisplayObject& root, const Matrix& toTarget, BlendMode blendMode) {
    derived_.nextFrame();
    // The walk leaves out the root's own matrix, so the shift that brings the corner of its
    // scrollRect to the origin has to come in here.
    start_ = root.scrollRect ? toTarget * Matrix::translation(-root.scrollRect->x, -root.scrollRect->y) : toTarget;
    // Masks may sit elsewhere in the tree. This times an object's global matrix gives its place on
    // the target, and for the root itself it gives `start_` again.
    topToTarget_ = start_ * root.globalMatrix().inverted();
    edges_ = targetArea();
    if (const auto* stage = dynamic_cast<const Stage*>(&root))
        edges_ = edges_.common(wholePixels(toTarget.box({0, 0, stage->stageWidth(), stage->stageHeight()})));
    // `parent` points at `start_` itself, and `drawPlaced` knows the root's own drawing by that
    // address. Objects below it get the address of a saved state instead.
    state_ = {start_, edges_, &start_};
    state_.blendMode = blendMode;
    branch(root);
}

void Painter::child(const DisplayObject& child, const StretchGrid* grid) {
    if (!child.visible || child.isMask()) return;
    // This copy also holds the matrix that `parent` points to, so it must live until `branch` has
    // returned.
    const State outer = state_;
    state_.matrix = outer.matrix * child.matrix();
    state_.parent = &outer.matrix;
    state_.grid = grid;
    branch(child);
    state_ = outer;
}

void Painter::branch(const DisplayObject& object) {
    ColourMatrix colours;  // this branch draws with it until we return
    // A plain tint is enough until some colour can't be one. Once a matrix is in force from above,
    // further colours must go into it too, as it comes before the tint and the order would be
    // wrong otherwise.
    bool recolours = !isTint(object.colour) || (state_.colours && object.colour != ColourTransform());
    bool spreads = false;
    // Colour matrices can be worked into each drawing, while the other filters need the finished
    // picture of the branch and so a group.
    for (const Filter& filter : object.filters) (filter.kind == Filter::Kind::colourMatrix ? recolours : spreads) = true;

    if (recolours) {
        colours = matrixOf(ColourTransform());
        // From the inside out: the object's filters in their order, then its own colour, then what
        // the branches above it ask for.
        for (const Filter& filter : object.filters)
            if (const auto matrix = matrixOf(filter)) colours = then(colours, *matrix);
        colours = then(colours, matrixOf(object.colour));
        if (state_.colours) colours = then(colours, *state_.colours);
        state_.colours = &colours;
    } else if (!state_.colours) {
        state_.tint.red *= static_cast<float>(object.colour.red);
        state_.tint.green *= static_cast<float>(object.colour.green);
        state_.tint.blue *= static_cast<float>(object.colour.blue);
        state_.tint.alpha *= static_cast<float>(object.colour.alpha);
    }
    constexpr float faint = 0.3F;
    // Opacity stays in the tint even when a matrix is in force. A button that doesn't count is
    // drawn at 0.3 of its opacity.
    state_.tint.alpha *= static_cast<float>(std::clamp(object.alpha, 0.0, 1.0)) * (object.buttonMode && !object.counts ? faint : 1);
    // Written this way round so that a value that isn't a number ends here as well.
    if (!(state_.tint.alpha > 0)) return;
    if (object.blendMode != BlendMode::normal) state_.blendMode = object.blendMode;

    // Inside a mask further masks are ignored. A plain rectangle narrows the clip and is then done
    // with; the rest need a group.
    const DisplayObject* mask = state_.isMask ? nullptr : object.mask().get();
    if (mask && cutByPlainMask(*mask)) mask = nullptr;
    if (state_.clip.empty()) return;
    const bool mixes = state_.tint.alpha < 1 || state_.blendMode != BlendMode::normal;
    // Rests on the order of the values of `BlendMode`: all that come after `screen` need a group.
    const bool compares = state_.blendMode > BlendMode::screen;  // graphics cards can't do that with single triangles
    if (mask || spreads || compares || (mixes && overlaps(object)))
        group(object, mask);
    else
        content(object);
}

// True if the clip now does the work of the mask. On false nothing has changed and the caller must
// still apply it. The clip is an upright rectangle on whole pixels, so a turned mask can't become
// one.
bool Painter::cutByPlainMask(const DisplayObject& mask) {
    const std::optional<Rect> rectangle = plainRectangle(mask);
    if (!rectangle) return false;
    const Matrix toTarget = topToTarget_ * mask.globalMatrix();
    if (!upright(toTarget)) return false;
    state_.clip = state_.clip.common(wholePixels(toTarget.box(*rectangle)));
    return true;
}

// Draws the branch onto an empty picture, filters it there, cuts it with the mask and puts it down
// as one piece. Only that last step applies opacity and blend mode.
void Painter::group(const DisplayObject& object, const DisplayObject* mask) {
    const State outer = state_;
    const double scale = this->scale();
    double reachX = 0, reachY = 0;
    for (const Filter& filter : object.filters) {
        reachX += filter.blurX * scale;
        reachY += filter.blurY * scale;
    }
    // What lies beyond the clip still blurs into it.
    const double room = outlineRoom * scale;
    const Rect box = grown(state_.matrix.box(object.localBounds()), room + reachX, room + reachY);
    const bool beyond = goesBeyond(box);
    // The area is wider than the clip by the reach of the filters, because what lies just outside
    // still blurs into view. `shown` is cut back to the clip, so this margin itself isn't seen.
    const Rect area = beyond ? targetArea() : wholePixels(grown(box.common(grown(outer.clip, reachX, reachY)), 1, 1)).common(edges_);
    const Rect shown = beyond ? area : area.common(outer.clip);
    if (shown.empty()) return;

    // Tint and blend mode start afresh, since `endGroup` applies the outer ones to the whole; kept
    // here, they would count twice. The colour matrix stays and is worked into the pieces.
    const auto insideGroup = [&] {
        state_.clip = area.common(edges_);
        state_.tint = {};
        state_.blendMode = BlendMode::normal;
        beginGroup(area);
    };
    insideGroup();
    content(object);
    // The filters run in the order of the list. Colour matrices are passed over, as `branch` has
    // already put them into `state_.colours`.
    for (const Filter& filter : object.filters) {
        if (filter.kind == Filter::Kind::blur) blurGroup(filter.blurX * scale, filter.blurY * scale);
        if (filter.kind == Filter::Kind::glow) glowGroup(filter.colour, filter.blurX * scale, filter.blurY * scale, filter.strength);
    }
    if (mask) {
        // A second group of the same area on top of the first, which `maskGroup` takes away again,
        // so that one is left for `endGroup`.
        insideGroup();
        // The mask's place comes through the top of the tree and not from the masked object. It
        // goes to `content` and not to `branch`, so the walk adds none of its own opacity, colour
        // or filters.
        state_.matrix = topToTarget_ * mask->globalMatrix();
        state_.colours = nullptr;
        state_.grid = nullptr;
        state_.isMask = true;
        content(*mask);
        maskGroup();
    }
    state_ = outer;
    endGroup(shown, outer.tint, outer.blendMode);
}

// Whether something of this size, in pixels of the target, does.
bool Painter::coversStage(const Rect& box) const {
    const Rect inner = grown(edges_, -1, -1);  // soft edges are a pixel wide
    // With a narrower clip not all of the stage can be covered, however large the box is.
    return state_.clip == edges_ && box.common(inner) == inner;
}

// What covers a stage in one colour goes on around it. Only the stage's own ground hides what lies there: a scene that begins with a
// black one stands between dark sides, as popups do.
void Painter::drawBeyond(Vertex colour, bool isGround) {
    constexpr float darkest = 0.6f;
    // Colours are premultiplied, so all four channels shrink by the same part. An alpha of 0.8
    // gives 0.6 / 0.8 = 0.75 and ends at 0.6; one of 0.5 gives 1.2 and stays as it is.
    if (const float part = darkest / colour.alpha; part < 1 && !isGround)
        for (float* const channel : {&colour.red, &colour.green, &colour.blue, &colour.alpha}) *channel *= part;
    const Rect target = targetArea();
    cut_.clear();
    // The left and right sides take the full height, the upper and lower ones just the width of
    // the stage. They don't overlap, or half clear colours would be darker in the corners.
    for (const Rect& side : {Rect{target.x, target.y, edges_.x - target.x, target.height},
                             Rect{edges_.right(), target.y, target.right() - edges_.right(), target.height},
                             Rect{edges_.x, target.y, edges_.width, edges_.y - target.y},
                             Rect{edges_.x, edges_.bottom(), edges_.width, target.bottom() - edges_.bottom()}}) {
        if (side.empty()) continue;
        const auto corner = [&](double x, double y) {
            colour.x = static_cast<float>(x), colour.y = static_cast<float>(y);
            return colour;
        };
        cut_.polygon(
            {corner(side.x, side.y), corner(side.right(), side.y), corner(side.right(), side.bottom()), corner(side.x, side.bottom())});
    }
    drawTriangles(nullptr, cut_, state_.blendMode, true);
}

// The scrollRect is in the object's own coordinates, so `state_.matrix` must already be the
// object's. `paint` then comes back through the public methods for each piece and child.
void Painter::content(const DisplayObject& object) {
    if (object.scrollRect) state_.clip = state_.clip.common(wholePixels(state_.matrix.box(*object.scrollRect)));
    if (state_.clip.empty()) return;
    object.paint(*this);
}

// The root of the area's growth, which for uneven axes is a middle value: 2 across and 8 down give
// 4. Mirroring makes the determinant negative, hence the absolute value.
double Painter::scale() const { return std::sqrt(std::abs(state_.matrix.determinant())); }

bool Painter::sees(const Rect& area) const { return !state_.matrix.box(area).common(state_.clip).empty(); }

// There is one such mesh, and `picture` takes it as well when a grid is in force, so be done with
// it before drawing anything else. It may be passed to `triangles`, which copies it.
Mesh& Painter::scratch() {
    scratch_.clear();
    return scratch_;
}

// Large pictures, such as the front of a kitchen, are often clear for the most part. Drawing that costs as much as the rest.
Rect Painter::seenOf(const Picture& picture) {
    constexpr int large = 512;  // for smaller ones it isn't worth looking
    const Rect whole{double(picture.x), double(picture.y), double(picture.columns), double(picture.rows)};
    // `opaqueArea` is asked about the whole of the pixels, so a picture that shows a part of them
    // is left as it is.
    const bool isPart = picture.columns < picture.pixels->width() || picture.rows < picture.pixels->height();
    if (isPart || picture.columns < large || picture.rows < large || !canRead(*picture.pixels)) return whole;
    return whole.common(grown(derived_.opaqueArea(*picture.pixels), softEdge, softEdge));
}

void Painter::picture(const Picture& picture, const Rect& area, bool smoothing) {
    // Clear areas end here. One whose pixel can't be read now is left out too.
    if (!picture || (isArea(picture) && (!canRead(*picture.pixels) || picture.pixels->alphaAt(picture.x, picture.y) == 0))) return;
    if (state_.grid) return stretched(picture, area, *state_.grid, smoothing);
    const Rect seen = seenOf(picture);
    if (seen.empty()) return;
    // Units for each pixel. What is cut off at the clear border is taken from the place as well,
    // so the rest doesn't move: at 0.5 units a pixel, 100 clear columns shift the left edge by 50.
    const double wide = area.width / picture.columns, high = area.height / picture.rows;
    const Rect at{area.x + (seen.x - picture.x) * wide, area.y + (seen.y - picture.y) * high, seen.width * wide, seen.height * high};
    // Nearly all that shows is this, so it goes straight to its place.
    const Tint& tint = state_.tint;
    // The corners have their final place and premultiplied tint already. A colour matrix is left
    // to `drawPlaced`, which applies it to the pixels.
    const auto corner = [&](double x, double y, double u, double v) -> Vertex {
        const Point place = state_.matrix * Point{x, y};
        return {static_cast<float>(place.x), static_cast<float>(place.y), static_cast<float>(u),  static_cast<float>(v),
                tint.red * tint.alpha,       tint.green * tint.alpha,     tint.blue * tint.alpha, tint.alpha};
    };
    placed_.clear();
    placed_.polygon({corner(at.x, at.y, seen.x, seen.y), corner(at.right(), at.y, seen.right(), seen.y),
                     corner(at.right(), at.bottom(), seen.right(), seen.bottom()), corner(at.x, at.bottom(), seen.x, seen.bottom())});
    drawPlaced(picture.pixels.get(), smoothing);
}

// Up to three by three slices. The grid moves their corners, but `u` and `v` come from the place
// before that, so each slice keeps its part of the picture and is stretched with it. Matrix and
// tint follow in `triangles`.
void Painter::stretched(const Picture& picture, const Rect& area, const StretchGrid& grid, bool smoothing) {
    const Slices columns(area.x, area.right(), grid.x), rows(area.y, area.bottom(), grid.y);
    const auto corner = [&](std::size_t column, std::size_t row) -> Vertex {
        const double x = columns.at[column], y = rows.at[row];
        const Point place = grid.placed({x, y});
        return {static_cast<float>(place.x), static_cast<float>(place.y),
                static_cast<float>(picture.x + (x - area.x) * picture.columns / area.width),
                static_cast<float>(picture.y + (y - area.y) * picture.rows / area.height)};
    };
    Mesh& mesh = scratch();
    for (std::size_t row = 0; row + 1 < rows.count; ++row)
        for (std::size_t column = 0; column + 1 < columns.count; ++column)
            mesh.polygon({corner(column, row), corner(column + 1, row), corner(column + 1, row + 1), corner(column, row + 1)});
    triangles(picture.pixels.get(), mesh, smoothing);
}

void Painter::sharpPicture(const Picture& picture, Point corner) {
    const State outer = state_;
    Matrix& m = state_.matrix;
    // True if one pixel of the picture falls on one of the target, to a thousandth: a density of 2
    // needs a scale of 2. Turned, mirrored or resized pictures are drawn where they are.
    if (upright(m) && std::abs(m.a / picture.density - 1) < 1e-3 && std::abs(m.d / picture.density - 1) < 1e-3) {
        // Moves the matrix by what is missing to the next whole pixel: a corner at 10.3 shifts it
        // by -0.3.
        const Point place = m * corner;
        m.tx += std::round(place.x) - place.x;
        m.ty += std::round(place.y) - place.y;
    }
    // A grid would stretch the picture and undo the fit.
    state_.grid = nullptr;
    this->picture(picture, {corner.x, corner.y, picture.width(), picture.height()});
    state_ = outer;
}

void Painter::triangles(const Pixels* pixels, const Mesh& mesh, bool smoothing) {
    if (mesh.indices.empty() || (pixels && pixels->disposed())) return;
    const Matrix& m = state_.matrix;
    const Tint& tint = state_.tint;
    placed_.indices.assign(mesh.indices.begin(), mesh.indices.end());
    placed_.vertices.clear();
    for (Vertex vertex : mesh.vertices) {
        const Point place = m * Point{vertex.x, vertex.y};
        vertex.x = static_cast<float>(place.x);
        vertex.y = static_cast<float>(place.y);
        // Without a picture the matrix can act on the corners' colours. With one it has to act on
        // the pixels, in `drawPlaced`.
        if (state_.colours && !pixels) {
            const Channels colour = recolour({vertex.red, vertex.green, vertex.blue, vertex.alpha}, *state_.colours);
            vertex = {vertex.x, vertex.y, 0, 0, colour.red, colour.green, colour.blue, colour.alpha};
        }
        // Premultiplied colours take the opacity along: a red of 1 under a tint of 0.5 at half
        // opacity becomes 0.25, with an alpha of 0.5.
        vertex.red *= tint.red * tint.alpha;
        vertex.green *= tint.green * tint.alpha;
        vertex.blue *= tint.blue * tint.alpha;
        vertex.alpha *= tint.alpha;
        placed_.vertices.push_back(vertex);
    }
    drawPlaced(pixels, smoothing);
}

// Expects `placed_` in target pixels with at least one triangle, and changes its `u` and `v` as it
// swaps the picture for a recoloured or smaller copy.
void Painter::drawPlaced(const Pixels* pixels, bool smoothing) {
    float left = 1e9f, top = 1e9f, right = -1e9f, bottom = -1e9f;
    float fromU = 1e9f, fromV = 1e9f, toU = 0, toV = 0;
    for (const Vertex& vertex : placed_.vertices) {
        left = std::min(left, vertex.x), right = std::max(right, vertex.x);
        top = std::min(top, vertex.y), bottom = std::max(bottom, vertex.y);
        fromU = std::min(fromU, vertex.u), toU = std::max(toU, vertex.u);
        fromV = std::min(fromV, vertex.v), toV = std::max(toV, vertex.v);
    }
    // True for the root's own drawing while nothing narrows the clip. It may then fill the target
    // beyond the stage's edges.
    const bool isGround = state_.parent == &start_ && state_.clip == edges_;  // what the stage itself is painted with
    const Rect clip = isGround ? targetArea() : state_.clip;
    if (left >= clip.right() || top >= clip.bottom() || right <= clip.x || bottom <= clip.y) return;
    if (pixels) pixels->drawn();

    if (pixels && state_.colours) {
        // Just the pixels in use are recoloured, rounded outwards: `u` from 10.5 to 20.2 takes
        // columns 10 to 20. The copy begins at its own zero, so the corners move back by 10.
        const int x = std::max(0, static_cast<int>(std::floor(fromU))), y = std::max(0, static_cast<int>(std::floor(fromV)));
        const int endX = std::min(pixels->width(), static_cast<int>(std::ceil(toU)));
        const int endY = std::min(pixels->height(), static_cast<int>(std::ceil(toV)));
        if (x >= endX || y >= endY || !canRead(*pixels)) return;
        pixels = &derived_.recoloured(*pixels, {x, y, endX - x, endY - y}, *state_.colours);
        for (Vertex& vertex : placed_.vertices) vertex.u -= static_cast<float>(x), vertex.v -= static_cast<float>(y);
    }
    // Comes after the recolouring, so that the smaller copy is made from the new colours. A mesh
    // without width or height has no sensible ratio.
    const int halvings = pixels && smoothing && right > left && bottom > top ? halvingsFor(placed_) : 0;
    if (halvings > 0) {
        pixels = halved(*pixels, halvings);
        if (!pixels) return;
        // Corners count in pixels of the copy from here on: one halving multiplies them by a half.
        const float part = 1 / static_cast<float>(1 << halvings);
        for (Vertex& vertex : placed_.vertices) vertex.u *= part, vertex.v *= part;
    }
    const bool inside = left >= clip.x && top >= clip.y && right <= clip.right() && bottom <= clip.bottom();
    if (!inside) cutToRect(placed_, clip, cut_);
    const Mesh& mesh = inside ? placed_ : cut_;
    const Rect box{left, top, double(right) - left, double(bottom) - top};
    // Must come before the triangles are drawn, as it speaks of what is already there. The shade
    // has to be dark on more than 99 of 100 parts of the stage, so one with a larger hole doesn't
    // count.
    if (!pixels && coversStage(box) && darkAreaOf(mesh) > 0.99 * edges_.width * edges_.height) beginShade();
    drawTriangles(pixels, mesh, state_.blendMode, smoothing);
    // Has to follow `drawTriangles`: `mesh` may be `cut_`, which `drawBeyond` empties and fills
    // anew.
    if (!pixels && goesBeyond(box))
        drawBeyond(*std::ranges::max_element(placed_.vertices, {}, &Vertex::alpha), isGround);  // soft edges are clearer
}

void drawInto(Pixels& target, const DisplayObject& object, const Matrix& matrix, BlendMode blendMode) {
    SoftwarePainter(target).paintTree(object, matrix, blendMode);
    // Comes after the painter, a temporary, is gone, so that all its drawing is done by then.
    target.changed();
}

}  // namespace stage

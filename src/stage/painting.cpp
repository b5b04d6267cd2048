// What each kind of display object draws.
#include <array>

#include "stage/bitmap.h"
#include "stage/clip.h"
#include "stage/painter.h"
#include "stage/stage.h"
#include "stage/text_field.h"
#include "stage/text_layout.h"

namespace stage {
namespace {

constexpr std::size_t quarterSteps = 32;

// Points on a quarter of a circle, from left to top.
const std::array<Point, quarterSteps + 1>& quarterCircle() {
    static const auto points = [] {
        std::array<Point, quarterSteps + 1> result;
        for (std::size_t i = 0; i <= quarterSteps; ++i) {
            const double angle = M_PI / 2 * static_cast<double>(i) / quarterSteps;
            result[i] = {1 - std::cos(angle), 1 - std::sin(angle)};
        }
        return result;
    }();
    return points;
}

// The edge of a rectangle with round corners, clockwise. Measured in pixels of the target, given out in units of the object.
struct Outline {
    std::array<Point, 4 * (quarterSteps + 1)> points;
    std::size_t count = 0;

    // `inset` pixels inside the true edge. Outlines of one shape have the same number of points.
    Outline(const Rect& area, Point radius, Point scale, double inset) {
        const double width = area.width * scale.x, height = area.height * scale.y;
        const double insetX = std::min(inset, width / 2), insetY = std::min(inset, height / 2);
        const Rect box{area.x * scale.x + insetX, area.y * scale.y + insetY, width - 2 * insetX, height - 2 * insetY};
        const double fullX = std::min(radius.x * scale.x, width / 2), fullY = std::min(radius.y * scale.y, height / 2);
        const double radiusX = fullX > 0 ? std::clamp(fullX - insetX, 0.0, box.width / 2) : 0;
        const double radiusY = fullY > 0 ? std::clamp(fullY - insetY, 0.0, box.height / 2) : 0;
        std::size_t step = quarterSteps;
        while (step > 1 && static_cast<double>(quarterSteps / step) < 1.2 * std::sqrt(std::max(fullX, fullY))) step /= 2;
        if (!(fullX > 0 && fullY > 0)) step = 2 * quarterSteps;  // one point a corner
        for (int corner = 0; corner < 4; ++corner)
            for (std::size_t i = 0; i <= quarterSteps; i += step) {
                const Point bend = quarterCircle()[corner % 2 ? quarterSteps - i : i];
                const double x = bend.x * radiusX, y = bend.y * radiusY;
                points[count++] = {(corner == 0 || corner == 3 ? box.x + x : box.right() - x) / scale.x,
                                   (corner < 2 ? box.y + y : box.bottom() - y) / scale.y};
            }
    }
    std::span<const Point> all() const { return {points.data(), count}; }
};

Vertex corner(Point point, Argb colour, double strength) {
    const auto alpha = static_cast<float>((colour >> 24) / 255.0 * strength);
    const auto part = [&](int shift) { return static_cast<float>(colour >> shift & 255) / 255 * alpha; };
    return {static_cast<float>(point.x), static_cast<float>(point.y), 0, 0, part(16), part(8), part(0), alpha};
}

// An outline in one strength, ready to be joined with others.
std::size_t addOutline(Mesh& mesh, const Outline& outline, Argb colour, double strength) {
    const std::size_t first = mesh.vertices.size();
    for (const Point& point : outline.all()) mesh.vertices.push_back(corner(point, colour, strength));
    return first;
}

void join(Mesh& mesh, std::size_t outer, std::size_t inner, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t j = (i + 1) % count;
        for (const std::size_t index : {outer + i, outer + j, inner + j, outer + i, inner + j, inner + i})
            mesh.indices.push_back(static_cast<std::uint16_t>(index));
    }
}

// Edges are a pixel wide and fade: half of it lies outside, half inside.
void addFill(Mesh& mesh, const Rect& area, Point radius, Point scale, Argb colour) {
    const double strength = std::min(1.0, area.width * scale.x) * std::min(1.0, area.height * scale.y);
    const Outline outside(area, radius, scale, -0.5), inside(area, radius, scale, 0.5);
    const std::size_t outer = addOutline(mesh, outside, colour, 0), inner = addOutline(mesh, inside, colour, strength);
    join(mesh, outer, inner, inside.count);
    for (std::size_t i = 2; i < inside.count; ++i)
        for (const std::size_t index : {inner, inner + i - 1, inner + i}) mesh.indices.push_back(static_cast<std::uint16_t>(index));
}

void addBorder(Mesh& mesh, const Rect& area, Point radius, Point scale, double thickness, Argb colour) {
    const double width = thickness * std::sqrt(scale.x * scale.y);
    if (2 * width >= std::min(area.width * scale.x, area.height * scale.y)) return addFill(mesh, area, radius, scale, colour);
    const double soft = std::min(0.5, width / 2), strength = std::min(1.0, width);
    const std::pair<double, double> steps[] = {{-0.5, 0}, {soft, strength}, {width - soft, strength}, {width + 0.5, 0}};
    std::optional<std::size_t> before;
    for (const auto& [inset, part] : steps) {
        const Outline outline(area, radius, scale, inset);
        const std::size_t here = addOutline(mesh, outline, colour, part);
        if (before) join(mesh, *before, here, outline.count);
        before = here;
    }
}

void addPicture(Mesh& mesh, const Picture& picture, const Rect& area, const Matrix& matrix, bool tiled) {
    const double width = picture.width(), height = picture.height();
    if (!(width > 0 && height > 0) || matrix.determinant() == 0) return;
    int left = 0, top = 0, right = 1, bottom = 1;  // the tiles that meet the area
    if (tiled) {
        const Rect box = matrix.inverted().box(area);
        left = static_cast<int>(std::floor(box.x / width)), right = static_cast<int>(std::ceil(box.right() / width));
        top = static_cast<int>(std::floor(box.y / height)), bottom = static_cast<int>(std::ceil(box.bottom() / height));
    }
    Mesh tiles;
    const auto place = [&](int column, int row, int u, int v) -> Vertex {
        const Point point = matrix * Point{(column + u) * width, (row + v) * height};
        return {static_cast<float>(point.x), static_cast<float>(point.y), static_cast<float>(picture.x + u * picture.columns),
                static_cast<float>(picture.y + v * picture.rows)};
    };
    for (int row = top; row < bottom; ++row)
        for (int column = left; column < right; ++column)
            tiles.polygon({place(column, row, 0, 0), place(column, row, 1, 0), place(column, row, 1, 1), place(column, row, 0, 1)});
    cutToRect(tiles, area, mesh);
}

bool nearly(double a, double b) { return std::abs(a - b) <= 1e-4 * std::abs(b); }

}  // namespace

void Drawing::paint(Painter& painter) const {
    if (pieces_.empty()) return;
    const Point scale = painter.matrix().scale();
    if (!(scale.x > 0 && scale.y > 0)) return;
    for (std::size_t i = 0; i < pieces_.size(); ++i) {
        const Piece& piece = pieces_[i];
        if (piece.kind == Piece::Kind::hole || (piece.kind != Piece::Kind::picture && piece.colour >> 24 == 0)) continue;
        if (piece.area.empty() || !painter.sees(piece.area)) continue;
        Mesh& mesh = painter.scratch();
        const Point radius{piece.radius, piece.radius};
        switch (piece.kind) {
            case Piece::Kind::rectangle:
                addFill(mesh, piece.area, radius, scale, piece.colour);
                break;
            case Piece::Kind::ellipse:
                addFill(mesh, piece.area, {piece.area.width / 2, piece.area.height / 2}, scale, piece.colour);
                break;
            case Piece::Kind::border:
                addBorder(mesh, piece.area, radius, scale, piece.thickness, piece.colour);
                break;
            case Piece::Kind::picture:
                if (piece.picture) addPicture(mesh, piece.picture, piece.area, piece.matrix, piece.tiled);
                break;
            case Piece::Kind::hole:
                break;
        }
        for (std::size_t j = i + 1; j < pieces_.size(); ++j) {
            const Piece& hole = pieces_[j];
            if (hole.kind != Piece::Kind::hole || hole.area.empty()) continue;
            const Point bend{hole.radius, hole.radius};
            const Outline inner(hole.area, bend, scale, 0.5), outer(hole.area, bend, scale, -0.5);
            Mesh rest;
            cutHole(mesh, inner.all(), outer.all(), rest);
            std::swap(mesh, rest);
        }
        painter.triangles(piece.kind == Piece::Kind::picture ? piece.picture.pixels.get() : nullptr, mesh, piece.smoothing);
    }
}

std::optional<Rect> Drawing::plainRectangle() const {
    const bool plain =
        pieces_.size() == 1 && pieces_[0].kind == Piece::Kind::rectangle && pieces_[0].radius == 0 && pieces_[0].colour >> 24 == 255;
    return plain ? std::optional(pieces_[0].area) : std::nullopt;
}

void Bitmap::paint(Painter& painter) const { painter.picture(picture, {corner.x, corner.y, picture.width(), picture.height()}, smoothing); }

void Container::paint(Painter& painter) const {
    drawing.paint(painter);
    for (const auto& child : children_) painter.child(*child);
}

void Clip::paint(Painter& painter) const {
    const auto grid = symbol_->stretch ? stretch(painter.matrix().scale(), painter.parentScale()) : std::nullopt;
    if (!grid) return Container::paint(painter);
    drawing.paint(painter);
    for (const auto& child : children()) {
        const StretchGrid ofChild = grid->seenFrom({child->x, child->y});
        painter.child(*child, stretches(*child) ? &ofChild : nullptr);
    }
}

void TextField::paint(Painter& painter) const {
    if (background || border) {
        Drawing plate;
        if (background) plate.rectangle(field_, *background);
        if (border) plate.border(field_, *border, 1);
        plate.paint(painter);
    }
    const Layout& layout = this->layout();
    if (const Stage* top = input ? stage() : nullptr; top && top->focus().get() == this) {
        Drawing cursor;
        cursor.rectangle(layout.cursorAt(cursor_), defaultFormat_.colour);
        cursor.paint(painter);
    }
    const double room = largestSize() / 4;  // outlines and tails reach out of the box
    if (text_.empty() || !painter.sees({field_.x - room, field_.y - room, field_.width + 2 * room, field_.height + 2 * room})) return;

    // While the field grows or shrinks the letters that are there will do; as soon as its size is steady they are drawn anew.
    const double density = painter.scale();
    const bool steady = nearly(density, layout.askedDensity),
               near = density < 1.5 * layout.drawn.density && density > 0.6 * layout.drawn.density;
    layout.askedDensity = density;
    if (!layout.drawn || layout.firstLine != scrollLine_ || (!nearly(density, layout.drawn.density) && (steady || !near)))
        drawLetters(density);
    painter.sharpPicture(layout.drawn, layout.corner);
}

void TextField::drawLetters(double density) const {
    const Layout& layout = this->layout();
    const auto& lines = layout.lines;
    layout.drawn = {};
    layout.firstLine = scrollLine_;
    if (scrollLine_ >= lines.size()) return;
    const double scrolled = lines[scrollLine_].top - lines[0].top;
    std::size_t end = scrollLine_;
    double left = 1e9, right = -1e9, bottom = 0;
    for (; end < lines.size() && (end == scrollLine_ || lines[end].top + lines[end].height - scrolled <= field_.bottom() + 1); ++end) {
        left = std::min(left, lines[end].x);
        right = std::max(right, lines[end].x + lines[end].width);
        bottom = lines[end].top + lines[end].height - scrolled;
    }
    constexpr double widest = 4096;  // what every graphics card takes
    const double room = std::ceil(largestSize() / 4), top = lines[0].top;
    density = std::min(density, widest / (std::max(right - left, bottom - top) + 2 * room));
    layout.corner = {left - room, top - room};
    const int width = static_cast<int>(std::ceil((right - left + 2 * room) * density));
    const int height = static_cast<int>(std::ceil((bottom - top + 2 * room) * density));
    struct Letters {
        Point baseline;
        std::string text;
        TextFormat format;
    };
    std::vector<Letters> letters;
    for (std::size_t i = scrollLine_; i < end; ++i)
        for (const Layout::Piece& piece : lines[i].pieces)
            letters.push_back(
                {{(piece.x - layout.corner.x) * density, (lines[i].top + lines[i].ascent - scrolled - layout.corner.y) * density},
                 piece.text,
                 piece.format});
    // Drawn when they are first needed, or before that on another thread.
    const auto draw = [width, height, density, letters = std::move(letters), fonts = sharedFonts()] {
        Pixels drawn(width, height);
        for (const Letters& each : letters) fonts->draw(drawn, each.baseline, density, each.text, each.format);
        return Pixels::Premultiplied(drawn.data(), drawn.data() + std::ptrdiff_t(width) * height);
    };
    layout.drawn = Picture::whole(std::make_shared<Pixels>(width, height, Pixels::Unpack(draw)), density);
}

}  // namespace stage

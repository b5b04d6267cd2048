#include "stage/drawing.h"

namespace stage {
namespace {

Argb withOpacity(Argb rgb, double opacity) { return static_cast<Argb>(std::clamp(opacity, 0.0, 1.0) * 255 + 0.5) << 24 | (rgb & 0xffffff); }

bool insideEllipse(const Rect& box, Point p) {
    const double x = (p.x - box.x) * 2 / box.width - 1, y = (p.y - box.y) * 2 / box.height - 1;
    return x * x + y * y <= 1;
}

bool insideRounded(const Rect& area, double cornerRadius, Point p) {
    if (!area.contains(p)) return false;
    const double radius = std::min({cornerRadius, area.width / 2, area.height / 2});
    const double x = std::max({area.x + radius - p.x, p.x - area.right() + radius, 0.0});
    const double y = std::max({area.y + radius - p.y, p.y - area.bottom() + radius, 0.0});
    return x * x + y * y <= radius * radius;
}

Rect inset(const Rect& area, double by) { return {area.x + by, area.y + by, area.width - 2 * by, area.height - 2 * by}; }

}  // namespace

void Drawing::rectangle(Rect area, Argb rgb, double opacity, double cornerRadius) {
    pieces_.push_back({Piece::Kind::rectangle, area, withOpacity(rgb, opacity), cornerRadius});
}

void Drawing::ellipse(Rect box, Argb rgb, double opacity) { pieces_.push_back({Piece::Kind::ellipse, box, withOpacity(rgb, opacity)}); }

void Drawing::border(Rect area, Argb rgb, double thickness, double opacity, double cornerRadius) {
    pieces_.push_back({Piece::Kind::border, area, withOpacity(rgb, opacity), cornerRadius, thickness});
}

void Drawing::picture(const Picture& picture, Rect area, const Matrix& matrix, bool tiled, bool smoothing) {
    pieces_.push_back(
        {.kind = Piece::Kind::picture, .area = area, .picture = picture, .matrix = matrix, .tiled = tiled, .smoothing = smoothing});
}

void Drawing::hole(Rect area, double cornerRadius) { pieces_.push_back({Piece::Kind::hole, area, 0, cornerRadius}); }

void Drawing::clear() { pieces_.clear(); }

Rect Drawing::bounds() const {
    Rect box;
    for (const Piece& piece : pieces_)
        if (piece.kind != Piece::Kind::hole) box = box.united(piece.area);
    return box;
}

bool Drawing::hit(Point local) const {
    // The last piece that was drawn here decides: a hole lets through, even if there is something below it.
    for (auto piece = pieces_.rbegin(); piece != pieces_.rend(); ++piece) {
        const bool inside =
            piece->kind == Piece::Kind::ellipse ? insideEllipse(piece->area, local) : insideRounded(piece->area, piece->radius, local);
        if (!inside) continue;
        if (piece->kind == Piece::Kind::hole) return false;
        if (piece->kind != Piece::Kind::border) return true;
        if (!insideRounded(inset(piece->area, piece->thickness), piece->radius - piece->thickness, local)) return true;
    }
    return false;
}

std::optional<Argb> Drawing::colour() const {
    for (const Piece& piece : pieces_)
        if (piece.kind != Piece::Kind::hole && piece.kind != Piece::Kind::picture) return piece.colour & 0xffffff;
    return std::nullopt;
}

void Drawing::recolour(Argb rgb) {
    for (Piece& piece : pieces_) piece.colour = (piece.colour & 0xff000000) | (rgb & 0xffffff);
}

}  // namespace stage

#pragma once
#include <optional>
#include <vector>

#include "stage/geometry.h"
#include "stage/picture.h"

namespace stage {

class Painter;

// Shapes drawn by code: scrims, plates, hit areas. A shape of opacity 0 is invisible and takes taps all the same.
class Drawing {
public:
    void rectangle(Rect area, Argb rgb, double opacity = 1, double cornerRadius = 0);
    void ellipse(Rect box, Argb rgb, double opacity = 1);
    void border(Rect area, Argb rgb, double thickness, double opacity = 1, double cornerRadius = 0);  // lies inside its area
    void picture(const Picture& picture, Rect area, const Matrix& matrix = {}, bool tiled = false, bool smoothing = true);
    void hole(Rect area, double cornerRadius = 0);  // cut out of all that was drawn before, for taps too
    void clear();

    bool empty() const { return pieces_.empty(); }
    Rect bounds() const;
    bool hit(Point local) const;
    void paint(Painter& painter) const;
    std::size_t pieceCount() const { return pieces_.size(); }
    std::optional<Rect> plainRectangle() const;  // where one opaque rectangle with sharp corners is all there is

    std::optional<Argb> colour() const;  // of the first shape, without its opacity
    void recolour(Argb rgb);

private:
    struct Piece {
        enum class Kind { rectangle, ellipse, border, picture, hole };
        Kind kind;
        Rect area;
        Argb colour = 0;  // with its opacity
        double radius = 0, thickness = 0;
        Picture picture{};
        Matrix matrix{};
        bool tiled = false, smoothing = true;
    };
    std::vector<Piece> pieces_;
};

}  // namespace stage

#pragma once
#include <memory>

#include "stage/display_object.h"
#include "stage/drawing.h"

namespace stage {

// Shows a picture. Its box takes taps; a part drawn in an art library takes them only where it has colour.
class Bitmap : public DisplayObject {
public:
    static std::shared_ptr<Bitmap> make(Picture picture = {}, Point corner = {});

    Picture picture;  // exchange it while it shows
    Point corner;     // where its upper left corner lies
    bool smoothing = true;
    bool tapsByPixel = false;

    Rect ownBounds() const override;
    void paint(Painter& painter) const override;
    bool ownHit(Point local) const override;
    int ownAlpha(Point local) const override;

protected:
    Bitmap() { mouseEnabled = false; }
};

// Only a drawing.
class Shape : public DisplayObject {
public:
    static std::shared_ptr<Shape> make();

    Drawing drawing;

    Rect ownBounds() const override { return drawing.bounds(); }
    void paint(Painter& painter) const override { drawing.paint(painter); }
    bool ownHit(Point local) const override { return drawing.hit(local); }
    std::optional<double> property(std::string_view name) const override;
    bool setProperty(std::string_view name, double value) override;

protected:
    Shape() { mouseEnabled = false; }
};

}  // namespace stage

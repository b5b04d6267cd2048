#pragma once
#include <array>
#include <limits>
#include <memory>
#include <optional>

#include "base/callback.h"
#include "stage/bitmap.h"
#include "stage/container.h"

namespace screens {

enum class Axis { x, y };

// What counts as the width of a component, or as its height.
enum class UIMeasureType {
    AUTO,       // the one that it was given, else what is drawn
    ACTUAL,     // what is in it, seen or not
    EXPLICIT,   // the one that it was given, else 0
    MINIMUM,    // from the corner of its parent to its far edge
    PROCESSED,  // what the last layout needed
    PROXY = 6,  // that of another object
};

// A container with a size of its own: writing it neither scales nor cuts what lies in it. Whoever listens hears "resize".
// Nothing is laid out by itself: call `drawNow` once the children are there.
class UIComponentSprite : public stage::Container {
public:
    static std::shared_ptr<UIComponentSprite> make();

    UIMeasureType widthAlgorithm = UIMeasureType::AUTO, heightAlgorithm = UIMeasureType::AUTO;
    bool layoutEnabled = true, dispatchResizeEvents = true;
    std::optional<stage::Argb> debugDisplayArea;  // each layout shows the bounds in this colour; its top byte is the opacity
    base::Callback<void()> onDisposeCB;

    double width() const override { return measure(Axis::x, widthAlgorithm); }
    double height() const override { return measure(Axis::y, heightAlgorithm); }
    void setWidth(double width) override { setSize(width, explicitHeight()); }
    void setHeight(double height) override { setSize(explicitWidth(), height); }
    void setSize(double width, double height);
    double explicitWidth() const { return given_[0]; }  // NaN until it is given one
    double explicitHeight() const { return given_[1]; }
    double actualWidth() const { return content(Axis::x); }
    double actualHeight() const { return content(Axis::y); }
    double measure(Axis axis, UIMeasureType type) const;
    void setWidthAndHeightProxy(std::shared_ptr<stage::DisplayObject> proxy);  // null: measured as usual again

    void drawNow();
    void dispose();          // leaves the stage for good; its children are let go
    void disposeChildren();  // the components among them end, too
    bool isDisposed() const { return disposed_; }

protected:
    UIComponentSprite() = default;
    virtual double content(Axis axis) const { return drawn(*this, axis); }
    virtual double processed(Axis axis) const { return drawn(*this, axis); }
    virtual void updateLayout() {}
    virtual void sizeChanged() {}

    static double drawn(const stage::DisplayObject& object, Axis axis);
    static double farEdge(const stage::DisplayObject& object, Axis axis);  // in its parent

private:
    void showDebugBounds();

    std::array<double, 2> given_{std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::quiet_NaN()};
    std::shared_ptr<stage::DisplayObject> proxy_;
    std::shared_ptr<stage::Shape> debugBounds_;
    bool disposed_ = false;
};

}  // namespace screens

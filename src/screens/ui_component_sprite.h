#pragma once
#include <array>
#include <limits>
#include <memory>
#include <optional>
#include <vector>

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

// What can end while others still keep it.
class IDisposable {
public:
    virtual ~IDisposable() = default;
    virtual void dispose() = 0;  // again: nothing happens
    virtual bool isDisposed() const = 0;
};

// What is laid out when its owner asks for it.
class IUISprite : public IDisposable {
public:
    virtual void drawNow() = 0;
    virtual bool invalidated() const = 0;  // something has changed since the last time
};

// A container with a size of its own: writing it neither scales nor cuts what lies in it. Whoever listens hears "resize".
//
// Nothing is laid out by itself: call `drawNow` once the children are there. Until then `invalidated` tells that something has changed.
class UIComponentSprite : public stage::Container, public IUISprite {
public:
    static std::shared_ptr<UIComponentSprite> make();

    UIMeasureType widthAlgorithm = UIMeasureType::AUTO, heightAlgorithm = UIMeasureType::AUTO;
    bool layoutEnabled = true, dispatchResizeEvents = true;
    bool listenToChildEvents = true;              // what it listens to makes it invalid,
    bool listenToDisplayList = true;              // also by coming and going
    bool firstLayout = true;                      // until there has been one
    std::optional<stage::Argb> debugDisplayArea;  // each layout shows the bounds in this colour; its top byte is the opacity
    base::Callback<void()> onDisposeCB;

    double width() const override { return measure(Axis::x, widthAlgorithm); }
    double height() const override { return measure(Axis::y, heightAlgorithm); }
    void setWidth(double width) override { setSize(width, explicitHeight()); }
    void setHeight(double height) override { setSize(explicitWidth(), height); }
    void setSize(double width, double height);
    double explicitWidth() const { return given_[0]; }  // NaN until it is given one
    double explicitHeight() const { return given_[1]; }
    void setExplicitWidth(double width) { give(width, explicitHeight()); }  // nobody hears "resize"
    void setExplicitHeight(double height) { give(explicitWidth(), height); }
    double actualWidth() const { return content(Axis::x); }
    double actualHeight() const { return content(Axis::y); }
    double measure(Axis axis, UIMeasureType type) const;
    void setWidthAndHeightProxy(std::shared_ptr<stage::DisplayObject> proxy);  // null: measured as usual again
    bool dispatchResize(bool bubbles = true);                                  // false while it may not

    void invalidate() { invalidated_ = true; }
    bool invalidated() const override { return invalidated_; }
    void drawNow() override;
    // From now on it becomes invalid whenever this object changes its size, comes or goes.
    void listenForUIChanges(stage::DisplayObject& object, bool active = true);
    void doNextFrame(const base::Callback<void()>& callback);  // that it is on the stage; once, however often it was asked for

    // An empty component in the place of a part of the art, with its scale and filters. Null where there is none.
    std::shared_ptr<UIComponentSprite> replaceClip(stage::DisplayObject* target, bool listenToUIEvents = false, bool removeExisting = true);
    std::shared_ptr<UIComponentSprite> replaceClipByName(const stage::Container& parent, std::string_view name,
                                                         bool listenToUIEvents = false) {
        return replaceClip(parent.childByName(name), listenToUIEvents);
    }

    void dispose() override;  // leaves the stage for good; its children are let go
    void disposeChildren();   // the components among them end, too
    bool isDisposed() const override { return disposed_; }

    // A coloured plate over the bounds of any object, for whoever looks for a fault in a layout; null when it isn't on the stage.
    // Take it away again with `removeFromParent`.
    static std::shared_ptr<stage::Shape> drawDisplayBounds(const stage::DisplayObject& object, stage::Argb colour = 0xff0000,
                                                           double alpha = 0.2);

protected:
    UIComponentSprite();
    virtual double content(Axis axis) const { return drawn(*this, axis); }
    virtual double processed(Axis axis) const { return drawn(*this, axis); }
    virtual bool canUpdateLayout() const { return true; }
    virtual void updateLayout() {}
    virtual void sizeChanged() {}
    virtual void onStage() {}
    virtual void onStageLost() {}

    static double drawn(const stage::DisplayObject& object, Axis axis);
    static double farEdge(const stage::DisplayObject& object, Axis axis);  // in its parent

private:
    bool give(double width, double height);
    void came();
    void left();
    void childChanged(const stage::Event& event);
    void doDeferred();
    void showDebugBounds();

    std::array<double, 2> given_{std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::quiet_NaN()};
    std::shared_ptr<stage::DisplayObject> proxy_;
    std::shared_ptr<stage::Shape> debugBounds_;
    std::vector<base::Callback<void()>> deferred_;
    bool invalidated_ = false, disposed_ = false;
};

}  // namespace screens

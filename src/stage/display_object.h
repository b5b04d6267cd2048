#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/listener_list.h"
#include "base/object.h"
#include "stage/event.h"
#include "stage/geometry.h"
#include "stage/picture.h"

namespace stage {

class Container;
class Painter;
class Stage;

enum class BlendMode { normal, add, multiply, screen, darken, lighten, difference, subtract, invert, overlay, hardlight };

// New channel = old * multiplier + offset; offsets count in 255ths.
struct ColourTransform {
    double red = 1, green = 1, blue = 1, alpha = 1;
    double redOffset = 0, greenOffset = 0, blueOffset = 0, alphaOffset = 0;

    static ColourTransform paint(Argb rgb);  // everything in one colour, opacity kept
    friend bool operator==(const ColourTransform&, const ColourTransform&) = default;
};

struct Filter {
    enum class Kind { blur, glow, colourMatrix };
    Kind kind = Kind::blur;
    double blurX = 0, blurY = 0;  // in units of the stage
    Argb colour = 0xffffffff;     // of a glow
    double strength = 1;
    std::vector<double> matrix;  // 20 numbers, four rows of red, green, blue, alpha, offset

    static Filter blur(double x, double y);
    static Filter glow(Argb colour, double x, double y, double strength);
    static Filter colours(std::vector<double> matrix);
    static Filter grey();
    friend bool operator==(const Filter&, const Filter&) = default;
};

// Anything that can stand on the stage. Held by shared pointers only: its parent holds it, and whoever else needs it.
//
// The fields are plain: write them. What computes something is a function: reading `width()` gives the size as it shows in the
// parent, writing it scales.
class DisplayObject : public base::Object {
public:
    ~DisplayObject() override;

    std::string name;
    double x = 0, y = 0;
    double scaleX = 1, scaleY = 1;
    double rotation = 0;  // degrees, clockwise
    double alpha = 1;
    bool visible = true;  // a hidden object still counts for the size of its container
    BlendMode blendMode = BlendMode::normal;
    ColourTransform colour;
    std::vector<Filter> filters;
    std::optional<Rect> scrollRect;  // shows only this rectangle of its own coordinates, with the corner at `x`, `y`
    // False: taps go to what lies below, at last to the container; the children of a container still take theirs. Pictures,
    // shapes and texts start like this: they are a part of their container.
    bool mouseEnabled = true;
    bool buttonMode = false;  // a hand under the mouse
    bool counts = true;       // false: nobody can have seen it yet. Taps on it and in it mean nothing, and a button is faint

    DisplayObject* whatIsNew();               // it, or the nearest container around it, that doesn't count. Null: it counts
    std::shared_ptr<DisplayObject> shared();  // null while it is being made or destroyed
    Container* parent() const { return parent_; }
    Stage* stage() const;                                            // null unless it hangs in the tree of one
    bool isShown() const;                                            // there, and nothing around it is hidden
    const std::string& linkageName() const { return linkageName_; }  // the symbol it was made from, else empty
    void removeFromParent();                                         // harmless without one

    // Shows only where the mask has colour, and takes taps only there. The mask itself isn't drawn as long as it is one.
    void setMask(std::shared_ptr<DisplayObject> mask);
    const std::shared_ptr<DisplayObject>& mask() const { return mask_; }
    bool isMask() const { return masked_ > 0; }

    // Size. `width` may be redefined by a component that has a size of its own; `displayWidth` always tells what is drawn.
    virtual double width() const { return displayWidth(); }
    virtual double height() const { return displayHeight(); }
    virtual void setWidth(double width);
    virtual void setHeight(double height);
    double displayWidth() const;
    double displayHeight() const;

    // Geometry. Local means this object's own coordinates.
    Matrix matrix() const;        // local to parent
    Matrix globalMatrix() const;  // local to the top of the tree
    Point toGlobal(Point local) const;
    Point toLocal(Point global) const;
    Rect bounds(const DisplayObject& space) const;  // the box around it in another object's coordinates; itself for its own
    Rect localBounds() const;                       // cut by its scroll rectangle
    // Whether it shows at this point of the stage: by its box, or by what is drawn (shapes of opacity 0 count, pixels of
    // opacity 0 don't). Visibility and masks don't matter.
    bool hitTestBox(Point global) const;
    bool hitTestDrawn(Point global) const;
    // One pixel of its pictures down the tree has at least this alpha there.
    bool hitTestPixel(Point global, int leastAlpha = 1) const;

    // Properties by name, for scripts and steps: x y width height scaleX scaleY rotation alpha visible, `color` where an
    // object has one.
    virtual std::optional<double> property(std::string_view name) const;
    virtual bool setProperty(std::string_view name, double value);

    // Events. An event goes from the stage down to its target (capture), is heard there, and climbs up again if it bubbles. Its
    // path is fixed when it starts.
    bool addEventListener(std::string_view type, EventListener listener, bool capture = false);  // false: it was there
    void removeEventListener(std::string_view type, const EventListener& listener, bool capture = false);
    bool hasEventListener(std::string_view type) const;
    bool dispatchEvent(Event event);  // false when a listener prevented the default
    bool dispatchEvent(std::string_view type) { return dispatchEvent(Event{std::string(type)}); }

    // What the object itself draws and covers, without its children; coordinates are local.
    virtual Rect ownBounds() const { return {}; }
    virtual void paint(Painter&) const {}
    virtual bool ownHit(Point local) const;          // by what is drawn; the box unless redefined
    virtual int ownAlpha(Point) const { return 0; }  // of its pixels, 0 to 255

protected:
    DisplayObject();

    // The walks over the tree. Points are local, and lie inside the scroll rectangle.
    virtual Rect contentBounds(const Matrix& toSpace) const;
    virtual bool contentHit(Point local) const;
    virtual bool contentPixel(Point local, int leastAlpha) const;
    struct Touch {
        DisplayObject* target = nullptr;
        bool met = false;  // something is there, though nobody wants the tap
    };
    virtual Touch contentTouch(Point local, Point global);
    virtual bool takesTaps() const { return mouseEnabled; }
    virtual bool hears(std::string_view type) const { return hasEventListener(type); }
    virtual void gather(std::string_view type, std::vector<std::shared_ptr<DisplayObject>>& found);  // who hears it, in order

    // For what the stage itself tells: an exception is reported, and everybody else still hears the event. `tell` reaches only
    // the listeners of this object.
    bool send(Event event);
    void tell(std::string_view type);

private:
    friend class Container;
    friend class Clip;
    friend class Stage;
    struct Listeners;  // only objects that have any pay for them

    void resize(double size, bool across);
    Rect boundsIn(const Matrix& toSpace) const;
    std::optional<Point> inside(const Matrix& toSpace, Point point) const;  // local; none outside the scroll rectangle
    Touch touch(Point inParent, Point global);

    bool deliver(Event& event, bool guarded);
    void hear(Event& event, Phase phase, bool guarded);
    void tellTree(std::string_view type);

    Container* parent_ = nullptr;
    std::string linkageName_;
    std::shared_ptr<DisplayObject> mask_;
    int masked_ = 0;  // by how many objects it is used as a mask
    std::unique_ptr<Listeners> listeners_;
};

}  // namespace stage

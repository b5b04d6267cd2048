#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "stage/display_object.h"
#include "stage/drawing.h"
#include "stage/tap.h"

namespace stage {

// Holds children and draws them in order, the last one on top. Adding a child that has a parent moves it.
class Container : public DisplayObject {
public:
    static std::shared_ptr<Container> make(std::string_view name = {});
    ~Container() override;

    Drawing drawing;             // shapes behind the children
    bool mouseChildren = true;   // false: the container itself is the target of whatever happens in it
    bool isLoader = false;       // searches by name don't enter it
    bool knowsPlaces = false;    // works out by their place what taps in it mean, see `Stage::meantAt`
    double reach = fingerReach;  // how far beside it a finger still means it
    bool alwaysHears = false;    // also another finger while one drags a list: it stays where it is, and costs nothing

    void addChild(std::shared_ptr<DisplayObject> child);  // on top; again: to the top
    void addChildAt(std::shared_ptr<DisplayObject> child, std::size_t index);
    void removeChild(DisplayObject& child);  // harmless when it is not one
    std::shared_ptr<DisplayObject> removeChildAt(std::size_t index);
    void removeChildren();
    void setChildIndex(DisplayObject& child, std::size_t index);

    std::size_t childCount() const { return children_.size(); }
    const std::vector<std::shared_ptr<DisplayObject>>& children() const { return children_; }
    DisplayObject* childAt(std::size_t index) const;           // null beyond the end
    std::size_t childIndex(const DisplayObject& child) const;  // childCount() when it is not one
    DisplayObject* childByName(std::string_view name) const;   // the lowest one of this name
    template <class T>
    T* child(std::string_view name) const {
        return dynamic_cast<T*>(childByName(name));
    }
    bool contains(const DisplayObject& object) const;  // at any depth, itself too

    Rect ownBounds() const override { return drawing.bounds(); }
    bool ownHit(Point local) const override { return drawing.hit(local); }
    void paint(Painter& painter) const override;
    std::optional<double> property(std::string_view name) const override;  // `color` of its drawing
    bool setProperty(std::string_view name, double value) override;

protected:
    Container() = default;
    Rect contentBounds(const Matrix& toSpace) const override;
    bool contentHit(Point local) const override;
    bool contentPixel(Point local, int leastAlpha) const override;
    Touch contentTouch(Point local, Point global) override;
    // Where a point of the container lies for a child, still in the container's coordinates.
    virtual Point pointFor(const DisplayObject&, Point local) const { return local; }
    void gather(std::string_view type, std::vector<std::shared_ptr<DisplayObject>>& found) override;

private:
    std::shared_ptr<DisplayObject> take(DisplayObject& child);

    std::vector<std::shared_ptr<DisplayObject>> children_;
};

}  // namespace stage

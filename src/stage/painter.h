#pragma once
#include <cstdint>
#include <memory>
#include <span>

#include "stage/display_object.h"
#include "stage/geometry.h"
#include "stage/picture.h"

namespace stage {

// A corner of a triangle. `u` and `v` count in pixels of the picture data; the colour is premultiplied and multiplies the
// picture's.
struct Vertex {
    float x, y;
    float u, v;
    float red, green, blue, alpha;
};

// What a group goes through after it has been drawn as one picture.
struct GroupLook {
    double alpha = 1;
    BlendMode blendMode = BlendMode::normal;
    ColourTransform colour;
    std::span<const Filter> filters;
    const DisplayObject* mask = nullptr;
};

// Takes what the walk over the tree draws. Two of them exist: one draws into picture data in main memory, the other with the
// graphics card. Both know only triangles and groups, so that they show the same.
//
// `paintTree` does the walk: it keeps the matrix, the opacity and the colour of the branch, leaves out what lies outside the
// clip, and opens a group only where a branch can't be drawn piece by piece.
class Painter {
public:
    virtual ~Painter() = default;

    void paintTree(const DisplayObject& root, const Matrix& toTarget);

    // For `paint` of display objects, in their own coordinates.
    void picture(const Picture& picture, Rect area, bool smoothing = true);
    void stretchedPicture(const Picture& picture, Rect area, Rect centre);
    void triangles(const Pixels* pixels, std::span<const Vertex> vertices, std::span<const std::uint16_t> indices, bool smoothing = true);
    const Matrix& matrix() const { return matrix_; }
    double scale() const;  // target pixels for one unit here: text is drawn at this size

protected:
    // In target coordinates.
    virtual void drawTriangles(const Pixels* pixels, std::span<const Vertex> vertices, std::span<const std::uint16_t> indices,
                               BlendMode blendMode, bool smoothing) = 0;
    virtual void setClip(const Rect& clip) = 0;
    virtual void beginGroup(const Rect& area) = 0;
    virtual void endGroup(const GroupLook& look, const Matrix& matrix) = 0;

private:
    void branch(const DisplayObject& object);

    Matrix matrix_;
    Rect clip_;
    ColourTransform colour_;
    BlendMode blendMode_ = BlendMode::normal;
};

// Draws an object and all below it into picture data, with its own look, its origin at `matrix`'s. Needs no window.
void drawInto(Pixels& target, const DisplayObject& object, const Matrix& matrix = {}, BlendMode blendMode = BlendMode::normal);

}  // namespace stage

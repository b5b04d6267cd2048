#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "stage/derived_pixels.h"
#include "stage/display_object.h"
#include "stage/geometry.h"
#include "stage/mesh.h"
#include "stage/picture.h"
#include "stage/stretch_grid.h"

namespace stage {

// Takes what the walk over the tree draws. Two of them exist: one draws into picture data in main memory, the other with the
// graphics card. Both know only triangles and groups, so that they show the same.
//
// The walk keeps the matrix, the clip, the opacity and the colour of the branch. It opens a group only where a branch can't be
// drawn piece by piece: opacity over children that overlap, masks, blur and glow.
class Painter {
public:
    virtual ~Painter() = default;

    // The object's own place and visibility don't count, the rest of its look does. A stage may leave room around it on the target: only
    // its own ground reaches there, and plain colours that cover all of it, so that what is dark is dark everywhere.
    void paintTree(const DisplayObject& root, const Matrix& toTarget, BlendMode blendMode = BlendMode::normal);

    // For `paint` of display objects, in their own coordinates.
    void child(const DisplayObject& child, const StretchGrid* grid = nullptr);
    void picture(const Picture& picture, const Rect& area, bool smoothing = true);
    // A picture made for exactly this size on the target: it is put on whole pixels and stays sharp.
    void sharpPicture(const Picture& picture, Point corner);
    void triangles(const Pixels* pixels, const Mesh& mesh, bool smoothing = true);

    const Matrix& matrix() const { return state_.matrix; }
    double scale() const;                                         // target pixels for one unit here: text is drawn at this size
    Point parentScale() const { return state_.parent->scale(); }  // the same for each axis of the parent
    bool sees(const Rect& area) const;                            // whether any of it lies inside the clip
    Mesh& scratch();                                              // an empty mesh, good until the next call

protected:
    struct Tint {
        float red = 1, green = 1, blue = 1, alpha = 1;
        friend bool operator==(const Tint&, const Tint&) = default;
    };

    // All of these count in pixels of the target.
    virtual Rect targetArea() const = 0;
    virtual void drawTriangles(const Pixels* pixels, const Mesh& mesh, BlendMode blendMode, bool smoothing) = 0;
    // Groups lie on a stack: from here on everything goes onto an empty picture of this area.
    virtual void beginGroup(const Rect& area) = 0;
    virtual void maskGroup() = 0;  // takes the top one away, and from the one below all that it doesn't cover
    virtual void blurGroup(double x, double y) = 0;
    virtual void glowGroup(Argb colour, double x, double y, double strength) = 0;
    virtual void endGroup(const Rect& shown, const Tint& tint, BlendMode blendMode) = 0;
    virtual bool canRead(const Pixels&) { return true; }  // false: not now, this time it is drawn without
    // What small sizes are drawn with. Null: nothing, this time.
    virtual const Pixels* halved(const Pixels& pixels, int times) { return &derived_.halved(pixels, times); }
    // All that has been drawn so far lies in the shade of what follows: a popup, say.
    virtual void beginShade() {}

    DerivedPixels derived_;

private:
    struct State {
        Matrix matrix;
        Rect clip;
        const Matrix* parent;
        Tint tint;
        const ColourMatrix* colours = nullptr;  // for what a tint can't do; comes before it
        BlendMode blendMode = BlendMode::normal;
        const StretchGrid* grid = nullptr;
        bool isMask = false;  // masks inside masks don't count, so that no two can wait for each other
    };
    void branch(const DisplayObject& object);
    void group(const DisplayObject& object, const DisplayObject* mask);
    void content(const DisplayObject& object);
    bool cutByPlainMask(const DisplayObject& mask);
    bool coversStage(const Rect& box) const;
    bool goesBeyond(const Rect& box) const { return edges_ != targetArea() && coversStage(box); }  // on a stage that leaves room around it
    void drawBeyond(Vertex colour, bool isGround);
    Rect seenOf(const Picture& picture);
    void drawPlaced(const Pixels* pixels, bool smoothing);
    void stretched(const Picture& picture, const Rect& area, const StretchGrid& grid, bool smoothing);

    State state_;
    Rect edges_;  // of the stage, or of the target
    Matrix topToTarget_, start_;
    Mesh scratch_, placed_, cut_;
};

// Draws an object and all below it into picture data, with its own look, its origin at `matrix`'s. Needs no window.
void drawInto(Pixels& target, const DisplayObject& object, const Matrix& matrix = {}, BlendMode blendMode = BlendMode::normal);

}  // namespace stage

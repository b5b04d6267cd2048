#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "stage/container.h"
#include "stage/stretch_grid.h"
#include "stage/symbol.h"

namespace stage {

// A container whose children come from the timeline of a symbol. After a jump the children of the new frame are there at once.
//
// A child that code has moved, scaled, turned or faded is left alone by the timeline from then on; children that code adds stay
// whatever the frame, and a child that code has removed does not come back.
class Clip : public Container {
public:
    static std::shared_ptr<Clip> make(std::shared_ptr<const Symbol> symbol);

    const Symbol& symbol() const { return *symbol_; }
    int currentFrame() const { return frame_; }  // from 1
    int totalFrames() const { return symbol_->frames; }
    std::string_view currentLabel() const;  // the last one at or before this frame, else empty
    const std::vector<Label>& labels() const { return symbol_->labels; }
    bool hasFrameLabel(std::string_view label) const { return symbol_->frameOf(label) > 0; }

    // Frames beyond the ends are taken as the first or the last one. False, and nothing happens, when there is no such label.
    void gotoAndStop(int frame);
    void gotoAndPlay(int frame);
    bool gotoAndStop(std::string_view label);
    bool gotoAndPlay(std::string_view label);
    void play();
    void stop() { playing_ = false; }
    bool playing() const { return playing_; }

    // Lets time pass: a playing clip goes on by whole frames, tells each one it shows ("frameShown"), and starts again after the
    // last one. The stage does this for every clip in its tree.
    void advance(double milliseconds);

    void paint(Painter& painter) const override;

protected:
    explicit Clip(std::shared_ptr<const Symbol> symbol);
    bool hears(std::string_view type) const override;
    Point pointFor(const DisplayObject& child, Point local) const override;

private:
    // A placed child and the pose that the timeline gave it last: another pose now means that code took over.
    struct Placed {
        std::shared_ptr<DisplayObject> object;  // made when it first shows
        Pose given;
        bool shown = false;  // the timeline has put it here
        bool movedByCode = false, removedByCode = false;
    };
    void showFrame(int frame);
    void makeChild(std::size_t index);
    void place(std::size_t index);
    void pose(std::size_t index);
    std::size_t depthOf(std::size_t index) const;
    // How its pictures are stretched when a unit of the clip, and one of its parent, is so long each way. None: not at all.
    std::optional<StretchGrid> stretch(Point scale, Point parentScale) const;
    static bool stretches(const DisplayObject& child);  // pictures that stand upright in their own size

    std::shared_ptr<const Symbol> symbol_;
    std::vector<Placed> placed_;  // beside symbol_->placements
    int frame_ = 0;
    bool playing_ = false;
    double sinceFrame_ = 0;
};

// A plate from one picture: whatever size is written, only what lies inside `centre` stretches.
std::shared_ptr<Clip> stretchedPicture(Picture picture, const Rect& centre);

}  // namespace stage

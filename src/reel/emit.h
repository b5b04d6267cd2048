#pragma once
#include <string>

#include "frame/system_context.h"
#include "reel/anim_control.h"

namespace reel {

struct EmitOptions {
    int vol = 1;              // instances at a time
    std::int64_t gap = 1000;  // milliseconds from one time to the next
    // Where they stand, seen from the emitter's own object: "dx,dy", anywhere in "x,y,width,height", or at the "cursor".
    // "name:parms" asks a placer of the control. The prototype finds the place in the variables emitX and emitY. Empty: where it
    // puts itself.
    std::string place{};
    std::string target{};  // the object of this name on the playfield takes the steps of the prototype
    std::string layer{};   // the container of this name takes its objects
};

// Makes instances of a prototype again and again while its duration lasts; below 0 that is for ever.
class Emit : public AnimBase, public IHflip {
public:
    // The name of the prototype may be a choice: "[spark,star]".
    static std::shared_ptr<Emit> make(AnimList& alist, const frame::Services& context, std::string proto, const StepOptions& options = {},
                                      const EmitOptions& emitOptions = {});
    void hflip() override;

private:
    void start() override { next_ = stime + wait; }
    bool step() override;
    void emit();
    void finish() override { placer_ = nullptr; }
    stage::Point placeOf(const stage::DisplayObject& dob);

    const frame::Services* context_ = nullptr;
    std::string proto_;
    EmitOptions options_;
    enum class Place { none, cursor, zone, placer } place_ = Place::none;
    stage::Rect zone_;
    AnimControl::Placer placer_;
    std::string placerParms_;
    std::int64_t next_ = 0;
};

}  // namespace reel

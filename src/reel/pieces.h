#pragma once
#include <functional>
#include <string>

#include "frame/system_context.h"
#include "reel/anim_list.h"
#include "stage/bitmap.h"

namespace reel {

// Goes through the visible pixels of the list's picture, some thousands each frame, and makes a prototype for each `modulo`-th of
// them. The prototype reads the variables pixelIndex, pixelColor, pixelARGB, pixelAlpha, pixelX, pixelY and pixelDur.
class Pieces : public AnimBase {
public:
    Pieces(const frame::Services& context, std::string proto, std::string group, int modulo);

protected:
    void start() override;
    bool scan();                                                 // true when the whole picture is through
    virtual void made(AnimList& piece, stage::Point place) = 0;  // of its pixel
    stage::Picture picture_;
    const frame::Services& context_;
    const std::string group_;  // empty: none

private:
    void make(stage::Argb colour, stage::Point place);

    const std::string proto_;
    const int modulo_;
    stage::Point corner_;
    int x_ = 0, y_ = 0, index_ = 0;
};

// Takes a picture apart: hides it and leaves its pieces to the group, in place of those that were there.
class Disassemble : public Pieces {
public:
    static std::shared_ptr<Disassemble> make(AnimList& alist, const frame::Services& context, std::string proto, std::string group,
                                             int modulo, const StepOptions& options = {.killDob = true});
    using Pieces::Pieces;

private:
    bool step() override;
    void made(AnimList& piece, stage::Point place) override;

    std::vector<std::shared_ptr<AnimList>> pieces_;
};

// Puts a picture together: each piece starts where one of the group was, or else where its prototype puts it, and flies by itself. What
// is left of the group goes at the end.
class Assemble : public Pieces {
public:
    static std::shared_ptr<Assemble> make(AnimList& alist, const frame::Services& context, std::string proto, std::string group, int modulo,
                                          const StepOptions& options = {});
    using Pieces::Pieces;

private:
    bool step() override;
    void made(AnimList& piece, stage::Point place) override;

    bool scanned_ = false;
};

}  // namespace reel

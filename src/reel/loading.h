#pragma once
#include <functional>
#include <string>

#include "base/hold.h"
#include "reel/anim_list.h"

namespace reel {

// Starts something that takes its time elsewhere, and ends when nobody holds it any more:
//
//     Load::make(*alist, [&](base::Hold running) { cms.init(name, environment, [running] {}); }, {.block = true});
//
// Whoever gives up lets go as well, so that nothing waits for ever.
class Load : public AnimBase {
public:
    using Begin = std::function<void(base::Hold running)>;
    static std::shared_ptr<Load> make(AnimList& alist, Begin begin, const StepOptions& options = {});

private:
    void start() override;
    bool step() override { return !loads_.held(); }
    void finish() override { begin_ = nullptr; }

    Begin begin_;
    base::Holds loads_;
};

// What the tag `preload` wants to have: a list of "key:file" under a folder and of ids from the content, or all rows of a sheet.
struct Preload {
    std::string list{}, base{}, metadata{};
    bool loadWeb = false, loadMobile = false;  // also what this build has of its own
};

}  // namespace reel

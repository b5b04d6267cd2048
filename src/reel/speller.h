#pragma once
#include <string>

#include "reel/anim_list.h"
#include "stage/text_field.h"

namespace reel {

// Types the text of a text field, so many characters a second; 0: one each frame.
class Speller : public AnimBase {
public:
    static std::shared_ptr<Speller> make(AnimList& alist, int charsPerSecond, const StepOptions& options = {});

private:
    void start() override { next_ = stime; }  // after a wait it hurries
    bool step() override;
    void finish() override { field_ = nullptr; }

    std::shared_ptr<stage::TextField> field_;
    std::string message_;
    std::size_t shown_ = 0, length_ = 0, atOnce_ = 1;  // characters
    std::int64_t delay_ = 0, next_ = 0;
};

}  // namespace reel

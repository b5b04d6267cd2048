#include "reel/speller.h"

#include <algorithm>

#include "base/text.h"

namespace reel {

std::shared_ptr<Speller> Speller::make(AnimList& alist, int charsPerSecond, const StepOptions& options) {
    auto speller = std::make_shared<Speller>();
    constexpr int fastest = 40;  // strokes a second; beyond that several characters come at once
    speller->atOnce_ = std::max(1, charsPerSecond / fastest);
    speller->delay_ = charsPerSecond > fastest ? 1000 / fastest : charsPerSecond > 0 ? 1000 / charsPerSecond : 0;
    speller->field_ = std::dynamic_pointer_cast<stage::TextField>(alist.dob);
    if (speller->field_) {
        speller->message_ = speller->field_->text();
        speller->length_ = base::characterCount(speller->message_);
        speller->field_->setText({});
    }
    return alist.add(std::move(speller), options);
}

bool Speller::step() {
    if (shown_ < length_ && next_ <= time()) {
        next_ += delay_;
        shown_ = std::min(length_, shown_ + atOnce_);
        field_->setText(base::characters(message_, 0, shown_));
    }
    return shown_ == length_;
}

}  // namespace reel

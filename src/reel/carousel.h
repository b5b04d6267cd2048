#pragma once
#include <string>

#include "reel/events.h"

namespace reel {

// A strip of items that is paged with buttons. All it uses has a name with the same beginning: with "rack" these are the buttons
// rackPrev, rackNext and rackExit beside the strip, the variable rackItems with the kinds of its items, and the prototypes
// rackItem (which reads rackItemType and rackItemX) and rackDone. The list's object is the strip; what has the name rack on
// the playfield leaves when it closes.
class Carousel : public AnimBase {
public:
    static std::shared_ptr<Carousel> make(AnimList& alist, const frame::Services& context, std::string prefix, int spacing,
                                          const StepOptions& options = {});

private:
    struct Button {
        std::shared_ptr<stage::DisplayObject> dob;  // null when there is none
        AwaitedClick click;
        bool clicked() { return click.heard(dob); }
    };

    void start() override;
    bool step() override;
    void finish() override;

    void addItems();
    void pan(double to);
    void close(const std::string& proto);
    void hearClose(const std::string& key, const base::Value& value);

    const frame::Services* context_ = nullptr;
    std::string prefix_;
    int spacing_ = 200;
    double scroll_ = 0, farthest_ = 0, page_ = 0;
    Button previous_, next_, exit_;
};

}  // namespace reel

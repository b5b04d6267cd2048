#pragma once
#include "platform/files.h"
#include "stage/bitmap.h"
#include "stage/container.h"

namespace platform {

// Boards around the stage, where the window is wider or higher than it. They are only to be seen: nobody can tap them, and the game
// doesn't know of them.
class Surround {
public:
    explicit Surround(const Files& files) : files_(files) {}

    // For a stage of this size, with so much room on each side of it and above and below, all in its units. Null where there is none.
    std::shared_ptr<stage::Container> around(stage::Point size, stage::Point room);

private:
    stage::Picture read(const char* name) const;
    void addBoards(stage::Point corner, double direction, double length, double width, bool mirrored);

    const Files& files_;
    stage::Picture boards_, carving_;  // read when they are first needed
    std::shared_ptr<stage::Container> shown_;
    stage::Point size_, room_;
};

}  // namespace platform

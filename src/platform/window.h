#pragma once
#include <filesystem>
#include <memory>

#include "base/hold.h"
#include "platform/platform.h"

namespace platform {

inline constexpr int linesPerNotch = 3;  // of the mouse wheel

// The stage in a window. What people do to it becomes events of the stage; a dialog takes them as long as it shows.
class Window {
public:
    // Makes the platform's stage. The size counts in points of the screen, and is smaller where the screen is. An invisible window
    // draws as always, but needs no display. Throws std::runtime_error with a sentence for people when it can't be opened.
    Window(Platform& platform, int width, int height, bool visible = true);
    ~Window();
    void resize(int width, int height);  // the stage keeps its shape

    void takeInput();
    void letGo();          // the system has taken all fingers for itself: they have pressed nothing
    bool draw();           // false when there is nothing new to show
    bool drewAll() const;  // the last picture shows all that the stage had by then: nothing that it needed was still on its way
    std::shared_ptr<stage::Pixels> picture();
    double pixelsPerUnit() const;                    // of the stage
    stage::Point placeOf(stage::Point point) const;  // of the stage, in the window's own points
    // What a part of the stage needs that will show soon is made beside the game. Let go of `ready` when all of it is there.
    void prepare(const stage::DisplayObject& part, const base::Hold& ready);

private:
    struct Work;
    std::unique_ptr<Work> work_;
};

// The stage is always 2048 wide; its height follows the shape of the window.
double stageHeightFor(int width, int height);

// Writes what is to be seen now as a PNG file. Without a window it shows one of this shape, width by height, or just the stage. False,
// with a line in the log, when that fails.
bool savePicture(Platform& platform, const std::filesystem::path& file, double shape = 0);

}  // namespace platform

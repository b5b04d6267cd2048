#pragma once

namespace frame {
class SystemContext;
}

namespace start {

// Chooses the art that fits the screen, and how many files a device can load at a time.
void tuneForDevice(frame::SystemContext& context);

}  // namespace start

#pragma once

namespace frame {

class SystemContext;

// Chooses the art that fits the screen, and how many files a device can load at a time.
void tuneForDevice(SystemContext& context);

}  // namespace frame

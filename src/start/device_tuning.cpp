/*
 * Writes the screen size, the art folder with its target size and, for some devices, the limit of
 * concurrent loads into the system context. The art depends on the longer side of the screen
 * alone, the limit on a class found in the operating system's text. Both tables are searched from
 * the top and the first fitting row wins, so the order of their rows matters.
 */
#include "start/device_tuning.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "assets/asset_loader.h"
#include "base/numbers.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace start {
namespace {

// By the longer side of the screen.
struct Deploy {
    // Inclusive: 1024 still gets the second row, 1025 the third. Rows must ascend, and the last
    // bound must lie above every real screen, as nothing else ends the search.
    double longestSide;
    const char* folder;
    int width, height;
};
constexpr Deploy deploys[] = {
    {480, "deploy_iphone4/", 640, 480},
    {1024, "deploy_ipad0/", 800, 600},
    {1e9, "deploy_ipad1/", 1024, 768},
};

// The first text that occurs in the name of the model tells its class.
constexpr std::pair<const char*, std::string_view> SUPPORTED_DEVICES[] = {
    {"Mac OS", "iPad2"},
    {"iPhone1", "unknown"},
    {"iPhone2", "iPhone3GS"},
    {"iPhone3", "iPhone4"},
    {"iPhone4", "iPhone4s"},
    {"iPhone5", "iPhone5"},
    {"iPhone", "iPhone5s"},
    {"iPod1", "unknown"},
    {"iPod2", "unknown"},
    {"iPod3", "iPod3"},
    {"iPod4", "iPod4"},
    {"iPod5", "iPod5"},
    {"iPod", "iPod5"},
    {"iPad1", "iPad"},
    {"iPad2,4", "iPad2"},
    {"iPad2,5", "iPad mini"},
    {"iPad2,6", "iPad mini"},
    {"iPad2,7", "iPad mini"},
    {"iPad2", "iPad2"},
    {"iPad3", "iPad3"},
    {"iPad4,4", "iPad mini retina"},
    {"iPad4,5", "iPad mini retina"},
    {"iPad4", "iPad4"},
    {"iPad5,3", "iPadAIR2"},
    {"iPad", "iPad"},
};

// Older phones choke on many files at once. All others do as well as a computer.
constexpr std::pair<std::string_view, int> mostLoads[] = {
    {"iPod3", 8}, {"iPod4", 8}, {"iPhone3GS", 8}, {"iPhone4", 8}, {"iPhone4s", 12}, {"iPod5", 16}, {"iPhone5", 16}, {"iPhone5s", 20},
};

std::string_view deviceClass(std::string_view operatingSystem) {
    constexpr std::string_view IOS_DEVICE_PREFIX = "iPhone OS";  // the model follows
    // The prefix itself contains "iPhone", whose row stands before those of iPod and iPad. Left in
    // place, it would turn "iPhone OS 9 iPad2,5" into "iPhone5s" instead of "iPad mini".
    if (const std::size_t prefix = operatingSystem.find(IOS_DEVICE_PREFIX); prefix != std::string_view::npos)
        operatingSystem.remove_prefix(prefix + IOS_DEVICE_PREFIX.size());
    // Narrow texts stand before wide ones: "iPad2,5" must be tried before "iPad2", which occurs in
    // it.
    for (const auto& [text, name] : SUPPORTED_DEVICES)
        if (base::contains(operatingSystem, text)) return name;
    return "unknown";
}

}  // namespace

void tuneForDevice(frame::SystemContext& context) {
    const platform::DeviceProfile& device = context.platform->device;
    // X is the longer side, however the device is held.
    context.screenResolutionX = std::max(device.screenWidth, device.screenHeight);
    context.screenResolutionY = std::min(device.screenWidth, device.screenHeight);
    context.log->info("Screen width: " + base::numberToText(context.screenResolutionX) +
                      " height: " + base::numberToText(context.screenResolutionY));
    const Deploy* deploy = deploys;
    while (context.screenResolutionX > deploy->longestSide) ++deploy;
    context.mobileDeployPath = deploy->folder;
    context.assetTargetWidth = deploy->width;
    context.assetTargetHeight = deploy->height;

    context.log->info("============= determineOptimizationParameters ==============");
    const std::string_view found = deviceClass(device.operatingSystem);
    // A class without a row keeps the limit that the loader has already.
    for (const auto& [name, most] : mostLoads)
        if (name == found) context.assetLoader->helper.MAX_CONCURRENT_LOADER = most;
}

}  // namespace start

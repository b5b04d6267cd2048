/*
 * Fills the context's screen size, art folder and asset size from the device profile, then limits
 * the asset loader where the device's class names a number. Both choices walk a table from the top
 * and take the first row that fits, so the order of the rows decides. A model that no row knows
 * leaves the loader's limit as it was.
 */
#include "frame/device_tuning.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "assets/asset_loader.h"
#include "base/numbers.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace frame {
namespace {

// By the longer side of the screen.
struct Deploy {
    double longestSide;
    const char* folder;
    int width, height;
};
// Ascending by the longest side that a row still serves: 480 takes the first row, 481 the second,
// 1025 the third. The huge last bound ends the search, which doesn't check for the table's end.
constexpr Deploy deploys[] = {
    {480, "deploy_iphone4/", 640, 480},
    {1024, "deploy_ipad0/", 800, 600},
    {1e9, "deploy_ipad1/", 1024, 768},
};

// Older phones choke on many loads at once.
struct DeviceClass {
    const char* name;
    int maxConcurrentLoads = 0;  // 0: as many as a computer
};
constexpr DeviceClass iPod3{"iPod3", 8}, iPod4{"iPod4", 8}, iPod5{"iPod5", 16}, iPhone3GS{"iPhone3GS", 8}, iPhone4{"iPhone4", 8},
    iPhone4s{"iPhone4s", 12}, iPhone5{"iPhone5", 16}, iPhone5s{"iPhone5s", 20}, iPad{"iPad"}, iPad2{"iPad2"}, iPad3{"iPad3"},
    iPad4{"iPad4"}, iPadAIR2{"iPadAIR2"}, iPadMini{"iPad mini"}, iPadMiniRetina{"iPad mini retina"}, unknown{"unknown"};

// The first text that occurs in the model's name counts.
constexpr std::pair<const char*, DeviceClass> SUPPORTED_DEVICES[] = {
    {"Mac OS", iPad2},
    {"iPhone1", unknown},
    {"iPhone2", iPhone3GS},
    {"iPhone3", iPhone4},
    {"iPhone4", iPhone4s},
    {"iPhone5", iPhone5},
    {"iPhone", iPhone5s},
    {"iPod1", unknown},
    {"iPod2", unknown},
    {"iPod3", iPod3},
    {"iPod4", iPod4},
    {"iPod5", iPod5},
    {"iPod", iPod5},
    {"iPad1", iPad},
    {"iPad2,4", iPad2},
    {"iPad2,5", iPadMini},
    {"iPad2,6", iPadMini},
    {"iPad2,7", iPadMini},
    {"iPad2", iPad2},
    {"iPad3", iPad3},
    {"iPad4,4", iPadMiniRetina},
    {"iPad4,5", iPadMiniRetina},
    {"iPad4", iPad4},
    {"iPad5,3", iPadAIR2},
    {"iPad", iPad},
};

DeviceClass classOf(const std::string& operatingSystem) {
    constexpr std::string_view IOS_DEVICE_PREFIX = "iPhone OS";  // the model follows
    const std::size_t prefix = operatingSystem.find(IOS_DEVICE_PREFIX);
    // Without this cut an iPad's text would hit the general "iPhone" row through the words "iPhone
    // OS" before it reached the iPad rows.
    const std::string model = prefix == std::string::npos ? operatingSystem : operatingSystem.substr(prefix + IOS_DEVICE_PREFIX.size());
    // "iPad2,5" stops at its own row, while "iPad2,1" passes on to "iPad2"; a longer text must
    // therefore stand before the shorter one it contains.
    for (const auto& [text, device] : SUPPORTED_DEVICES)
        if (base::contains(model, text)) return device;
    return unknown;
}

}  // namespace

void tuneForDevice(SystemContext& context) {
    const platform::DeviceProfile& device = context.platform->device;
    // The longer side counts as the width, whichever way the device is held.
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
    if (const int most = classOf(device.operatingSystem).maxConcurrentLoads) context.assetLoader->maxConcurrentLoads = most;
}

}  // namespace frame

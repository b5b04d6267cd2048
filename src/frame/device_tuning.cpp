#include "frame/device_tuning.h"

#include <algorithm>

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
constexpr Deploy deploys[] = {
    {480, "deploy_iphone4/", 640, 480},
    {1024, "deploy_ipad0/", 800, 600},
    {1e9, "deploy_ipad1/", 1024, 768},
};

// Older phones choke on many loads at once. The first model whose name occurs counts; all others do as well as a computer.
constexpr std::pair<const char*, int> loadsOfModels[] = {
    {"iPhone1", 30}, {"iPhone2", 8}, {"iPhone3", 8}, {"iPhone4", 12}, {"iPhone5", 16}, {"iPhone", 20},
    {"iPod1", 30},   {"iPod2", 30},  {"iPod3", 8},   {"iPod4", 8},    {"iPod5", 16},   {"iPod", 16},
};

}  // namespace

void tuneForDevice(SystemContext& context) {
    const platform::DeviceProfile& device = context.platform->device;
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
    const std::string model = device.operatingSystem.substr(base::startsWith(device.operatingSystem, "iPhone OS") ? 9 : 0);
    for (const auto& [name, loads] : loadsOfModels)
        if (base::contains(model, name)) {
            context.assetLoader->maxConcurrentLoads = loads;
            break;
        }
}

}  // namespace frame

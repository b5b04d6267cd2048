#pragma once
#include <optional>

#include "kitchen/machines/product.h"
#include "kitchen/touch_data.h"

namespace content {
struct MachineButtonVO;
}

namespace kitchen {

// What is tapped on a machine, besides the machine itself.

// An ingredient, or a place where a carried dish can be put down.
struct MachineButtonTouchData : MachineTouchData {
    MachineButtonTouchData(const content::MachineVO& appVO, const content::MachineButtonVO& appButtonVO,
                           std::optional<ProductComponent> productComponent, int buttonIdx)
        : MachineTouchData(appVO), appButtonVO(appButtonVO), productComponent(std::move(productComponent)), buttonIdx(buttonIdx) {}
    const content::MachineButtonVO& appButtonVO;
    const std::optional<ProductComponent> productComponent;  // the ingredient; none: a place
    const int buttonIdx;
};

// A finished dish. It carries the last button too: on a machine that has only one, tapping the dish can use it as well.
struct FinalProductMachineButtonTouchData : MachineButtonTouchData {
    FinalProductMachineButtonTouchData(const MachineButtonTouchData& lastButton, int finalProductIndex)
        : MachineButtonTouchData(lastButton), finalProductIndex(finalProductIndex) {}
    const int finalProductIndex;
};

// The finished dish of a machine without buttons.
struct FinalProductMachineTouchData : MachineTouchData {
    using MachineTouchData::MachineTouchData;
};

}  // namespace kitchen

#pragma once
#include <cstdint>
#include <vector>

#include "stage/painter.h"

namespace stage {

// Draws into picture data in main memory, the same on every machine: for pictures that the game makes itself, for tests, and
// where there is no graphics card.
class SoftwarePainter final : public Painter {
public:
    explicit SoftwarePainter(Pixels& target);

protected:
    Rect targetArea() const override;
    void drawTriangles(const Pixels* pixels, const Mesh& mesh, BlendMode blendMode, bool smoothing) override;
    void beginGroup(const Rect& area) override;
    void maskGroup() override;
    void blurGroup(double x, double y) override;
    void glowGroup(Argb colour, double x, double y, double strength) override;
    void endGroup(const Rect& shown, const Tint& tint, BlendMode blendMode) override;

private:
    struct Layer {
        int left = 0, top = 0, width = 0, height = 0;
        std::vector<std::uint32_t> own;  // of a group; the lowest layer is the target itself
        std::uint32_t* pixels = nullptr;

        std::uint32_t* at(int x, int y) { return pixels + std::ptrdiff_t(y - top) * width + (x - left); }
    };
    std::vector<Layer> layers_;
};

}  // namespace stage

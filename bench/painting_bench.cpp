// A busy kitchen: 1,500 pictures from one atlas, in groups of ten, that turn and fade. Drawing it takes less than 1.5 ms of a frame, and
// asks for no memory.
#include <benchmark/benchmark.h>

#include "bench/allocations.h"
#include "bench/hidden_window.h"
#include "platform/sdl_painter.h"
#include "stage/bitmap.h"
#include "stage/container.h"

namespace {

constexpr int picturesInGroup = 10, width = 1280, height = 960;

// All pictures share one atlas. The number is divided by ten without a rest, so 1505 pictures
// would give 150 groups, the same as 1500.
std::shared_ptr<stage::Container> busyKitchen(std::int64_t pictures = 1500) {
    const auto atlas = std::make_shared<stage::Pixels>(1024, 1024, 0xffc97a3a);
    auto kitchen = stage::Container::make();
    for (int i = 0; i < pictures / picturesInGroup; ++i) {
        auto group = stage::Container::make();
        // Fifteen groups in a row: group 17 stands at 170, 95. With 1500 pictures the last row
        // starts at y 855, inside the target. With 5000 there are 34 rows, and the lower ones lie
        // below its edge.
        group->x = i % 15 * 85, group->y = i / 15 * 95;
        for (int j = 0; j < picturesInGroup; ++j) {
            // The cut-out moves by 90 with the picture and with the group. It starts at 810 at
            // most and is 48 wide, so it stays within the 1024 of the atlas.
            auto picture = stage::Bitmap::make({atlas, j * 90, i % 10 * 90, 48, 48, 1});
            picture->x = j * 3, picture->y = j * 2;
            picture->rotation = j * 7;
            // From 0.3 to 0.93: no picture is opaque, so none can be drawn without blending.
            picture->alpha = 0.3 + 0.07 * j;
            group->addChild(picture);
        }
        kitchen->addChild(group);
    }
    return kitchen;
}

// Walks the tree and drops what it gets.
class NoPainter : public stage::Painter {
    stage::Rect targetArea() const override { return {0, 0, width, height}; }
    void drawTriangles(const stage::Pixels*, const stage::Mesh& mesh, stage::BlendMode, bool) override {
        // Keeps the compiler from dropping the work that made the mesh, as nobody else reads it.
        benchmark::DoNotOptimize(mesh.vertices.data());
    }
    void beginGroup(const stage::Rect&) override {}
    void maskGroup() override {}
    void blurGroup(double, double) override {}
    void glowGroup(stage::Argb, double, double, double) override {}
    void endGroup(const stage::Rect&, const Tint&, stage::BlendMode) override {}
};

void walkTree(benchmark::State& state) {
    const auto kitchen = busyKitchen(state.range(0));
    NoPainter painter;
    // One walk ahead of the count, so that memory which is asked for once and then kept doesn't
    // show up in it.
    painter.paintTree(*kitchen, {});
    const std::size_t before = allocations;
    for (auto _ : state) painter.paintTree(*kitchen, {});
    // The sum over all iterations, not the number for one walk. A single request in each walk
    // would show as the number of iterations.
    state.counters["allocations"] = static_cast<double>(allocations - before);
}
BENCHMARK(walkTree)->Arg(1500)->Arg(5000)->Unit(benchmark::kMicrosecond);

void drawKitchen(benchmark::State& state) {
    const HiddenWindow window(width, height);
    const auto kitchen = busyKitchen();
    platform::SdlPainter painter(window.renderer);
    for (auto _ : state) {
        painter.add(*kitchen, {});
        painter.draw(true);
        // SDL may gather commands before it passes them on. The flush hands them to the driver
        // within the measured time, but doesn't wait until the card has finished.
        SDL_RenderFlush(window.renderer);
    }
}
BENCHMARK(drawKitchen)->Unit(benchmark::kMicrosecond);

// The yardstick: as many squares in one call, without a tree.
void drawSquares(benchmark::State& state) {
    const HiddenWindow window(width, height);
    SDL_Texture* texture = SDL_CreateTexture(window.renderer, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, 1024, 1024);
    std::vector<SDL_Vertex> corners;
    std::vector<int> indices;
    for (int i = 0; i < 1500; ++i) {
        // Fifty squares in a row, 24 apart and 48 wide, so neighbours overlap by half. The last
        // one starts at 1176, 870 and still fits into the window.
        const auto x = static_cast<float>(i % 50 * 24), y = static_cast<float>(i / 50 * 30);
        const int first = static_cast<int>(corners.size());
        for (const auto& [right, down] : {std::pair{0.0f, 0.0f}, {1.0f, 0.0f}, {1.0f, 1.0f}, {0.0f, 1.0f}})
            corners.push_back({{x + 48 * right, y + 48 * down}, {255, 255, 255, 255}, {0.05f * right, 0.05f * down}});
        // Two triangles that share a diagonal. For the third square first is 8, which gives 8, 9,
        // 10 and 8, 10, 11.
        for (const int corner : {0, 1, 2, 0, 2, 3}) indices.push_back(first + corner);
    }
    for (auto _ : state) {
        SDL_RenderGeometry(window.renderer, texture, corners.data(), static_cast<int>(corners.size()), indices.data(),
                           static_cast<int>(indices.size()));
        SDL_RenderFlush(window.renderer);
    }
    // Has to come before the window is destroyed at the end of the function, since the renderer
    // takes its textures with it.
    SDL_DestroyTexture(texture);
}
BENCHMARK(drawSquares)->Unit(benchmark::kMicrosecond);

}  // namespace

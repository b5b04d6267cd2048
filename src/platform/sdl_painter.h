#pragma once
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "stage/painter.h"

struct SDL_Renderer;
struct SDL_Texture;

namespace platform {

// Draws with the graphics card. What the next picture shows is written down first: one that equals the last isn't drawn again, and
// whatever follows one another with the same picture data and blend mode goes out in one call. Where nothing has moved but what lies in
// the shade of a popup, a few pictures each second are enough.
class SdlPainter final : public stage::Painter {
public:
    // Picture data that isn't on the graphics card yet, as it is or some times half as large; or that only has to be read.
    struct Missing {
        static constexpr int onlyRead = -1;

        std::shared_ptr<const stage::Pixels> pixels;
        int halvings = 0;
        std::shared_ptr<stage::Pixels> made = {};

        void make();  // the smaller one, on any thread
        friend bool operator==(const Missing&, const Missing&) = default;
    };

    explicit SdlPainter(SDL_Renderer* renderer);
    ~SdlPainter() override;

    // Gathers what the next picture lacks. So much is made while it is drawn, counted in pixels that must be read; all else is told
    // here, and what was added without it should be dropped. No picture waits for files that are still on their way.
    struct Wanted {
        double atOnce = 0;
        std::vector<Missing> missing{}, coming{};
    };

    // A tree for the next picture, above those before it.
    void add(const stage::DisplayObject& root, const stage::Matrix& toTarget, Wanted* wanted = nullptr);
    void drop();  // all that was added
    // Draws all that was added. False when the last picture was the same: then there is nothing to do, unless `again` is set.
    bool draw(bool again = false);
    // Hands over a few megabytes of it, and tells whether that was all.
    bool bring(const Missing& one);
    void deviceLost();  // all textures are gone and will be made again

protected:
    stage::Rect targetArea() const override { return {0, 0, double(width_), double(height_)}; }
    void drawTriangles(const stage::Pixels* pixels, const stage::Mesh& mesh, stage::BlendMode blendMode, bool smoothing) override;
    void beginGroup(const stage::Rect& area) override;
    void maskGroup() override;
    void blurGroup(double x, double y) override;
    void glowGroup(stage::Argb colour, double x, double y, double strength) override;
    void endGroup(const stage::Rect& shown, const Tint& tint, stage::BlendMode blendMode) override;
    bool canRead(const stage::Pixels& pixels) override;
    const stage::Pixels* halved(const stage::Pixels& pixels, int times) override;
    void beginShade() override;

private:
    struct Free {
        void operator()(SDL_Texture* texture) const;
    };
    using TexturePointer = std::unique_ptr<SDL_Texture, Free>;
    // Picture data on the graphics card. What is large lies there in several pieces, one below the other.
    struct Texture {
        std::vector<TexturePointer> pieces{};
        std::size_t there = 0;  // of them, up to date
        std::weak_ptr<const base::Object> source{};
        std::uint64_t version = 0;
        int width = 0, height = 0, lastUsed = 0;

        struct Lines {
            int first, end;
        };
        Lines linesOf(std::size_t piece) const;  // that it shows
        Lines keptBy(std::size_t piece) const;   // and those beside them, so that no seam shows
    };
    struct Notes;
    struct Layers;

    bool waits(const stage::Pixels& pixels, int halvings);
    Texture& textureOf(const stage::Pixels& pixels, bool smoothing);  // as far as it is there
    void handOverPiece(const stage::Pixels& pixels, Texture& texture, bool smoothing);
    void note(const stage::Mesh& mesh, stage::BlendMode blendMode, const Texture* texture = nullptr, std::size_t piece = 0);
    void play(const Notes& notes);
    void openGroup(const stage::Rect& area);
    void closeMask();
    void blur(double x, double y);
    void glow(stage::Argb colour, double x, double y, double strength);
    void closeGroup(const stage::Rect& shown, const Tint& tint, stage::BlendMode blendMode);
    SDL_Texture* group(std::size_t level);  // as large as the output; contents are whatever was there
    void drawOn(SDL_Texture* target);
    void fill(const stage::Rect& area, std::uint8_t white);
    void copy(SDL_Texture* from, const stage::Rect& area, int blendMode, const Tint& tint = {});
    void blendInMemory(const stage::Rect& shown, const Tint& tint, stage::BlendMode blendMode, SDL_Texture* below);
    void addMoved(Notes& notes, SDL_Texture* from, const stage::Rect& area, bool across, double move, std::uint8_t weight);
    void blurPass(SDL_Texture* from, SDL_Texture* to, bool across, double size);

    SDL_Renderer* renderer_;
    std::unique_ptr<Layers> next_, last_;
    int shadeRests_ = 0;                                             // for so many pictures, though something moves there
    Wanted* wanted_ = nullptr;                                       // of the tree that is being added
    bool uploaded_ = false;                                          // since the last picture
    std::unordered_map<const stage::Pixels*, Texture> textures_[2];  // with and without smoothing
    stage::Mesh piece_;                                              // of a mesh
    std::vector<TexturePointer> replaced_;                           // the next picture may still need them
    std::vector<TexturePointer> groups_;
    std::vector<stage::Rect> open_;  // areas of the groups that are being drawn
    int width_ = 0, height_ = 0, frame_ = 0;
};

}  // namespace platform

#include "platform/sdl_painter.h"

#include <SDL.h>

#include "base/log.h"
#include "stage/pixel_math.h"

namespace platform {
namespace {

using stage::BlendMode;
using stage::Rect;

constexpr int keptFrames = 600;  // so long a texture stays that nobody shows

// All picture data is premultiplied, so none of SDL's own modes fits.
SDL_BlendMode compose(SDL_BlendFactor source, SDL_BlendFactor target, SDL_BlendFactor sourceAlpha, SDL_BlendFactor targetAlpha) {
    return SDL_ComposeCustomBlendMode(source, target, SDL_BLENDOPERATION_ADD, sourceAlpha, targetAlpha, SDL_BLENDOPERATION_ADD);
}

SDL_BlendMode sdlMode(BlendMode mode) {
    static const SDL_BlendMode modes[] = {
        compose(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA),
        compose(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE),
        compose(SDL_BLENDFACTOR_DST_COLOR, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_ONE),
        compose(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_COLOR, SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA)};
    return modes[static_cast<std::size_t>(mode)];
}

// What is there stays only where the new picture has colour.
SDL_BlendMode maskMode() {
    return compose(SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_SRC_ALPHA, SDL_BLENDFACTOR_ZERO, SDL_BLENDFACTOR_SRC_ALPHA);
}

Uint8 channel(float value) { return static_cast<Uint8>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); }

SDL_Rect toSdl(const Rect& rect) {
    return {static_cast<int>(rect.x), static_cast<int>(rect.y), static_cast<int>(rect.width), static_cast<int>(rect.height)};
}

}  // namespace

struct SdlPainter::Batch {
    SDL_Texture* texture = nullptr;
    SDL_BlendMode blendMode = SDL_BLENDMODE_NONE;
    std::vector<SDL_Vertex> vertices;
    std::vector<int> indices;
};

void SdlPainter::Free::operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }

SdlPainter::SdlPainter(SDL_Renderer* renderer) : renderer_(renderer), batch_(std::make_unique<Batch>()) {}

SdlPainter::~SdlPainter() = default;

void SdlPainter::deviceLost() {
    for (auto& textures : textures_) textures.clear();
    groups_.clear();
}

void SdlPainter::frame(const stage::DisplayObject& root, const stage::Matrix& toTarget, const Rect& area) {
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(renderer_, &width, &height);
    if (width != width_ || height != height_) groups_.clear();
    width_ = width;
    height_ = height;
    area_ = area;
    paintTree(root, toTarget);
    flush();

    if (++frame_ % 60 == 0)
        for (auto& textures : textures_)
            std::erase_if(textures,
                          [this](const auto& item) { return item.second.source.expired() || frame_ - item.second.lastUsed > keptFrames; });
}

SdlPainter::Texture* SdlPainter::textureOf(const stage::Pixels& pixels, bool smoothing) {
    Texture& texture = textures_[smoothing][&pixels];
    texture.lastUsed = frame_;
    const bool sameSource = !texture.source.expired();
    if (sameSource && texture.version == pixels.version()) return &texture;

    flush();
    if (!texture.texture || !sameSource || texture.width != pixels.width() || texture.height != pixels.height()) {
        texture.texture.reset(
            SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, pixels.width(), pixels.height()));
        if (!texture.texture) {
            base::Trace::write(base::LogLevel::error, std::string("A picture doesn't fit on the graphics card: ") + SDL_GetError());
        } else {
            SDL_SetTextureScaleMode(texture.texture.get(), smoothing ? SDL_ScaleModeLinear : SDL_ScaleModeNearest);
        }
    }
    texture.source = pixels.weak_from_this();
    texture.version = pixels.version();
    texture.width = pixels.width();
    texture.height = pixels.height();
    if (texture.texture) SDL_UpdateTexture(texture.texture.get(), nullptr, pixels.data(), pixels.width() * 4);
    return &texture;
}

void SdlPainter::drawTriangles(const stage::Pixels* pixels, const stage::Mesh& mesh, BlendMode blendMode, bool smoothing) {
    const Texture* texture = pixels ? textureOf(*pixels, smoothing) : nullptr;
    if (texture && !texture->texture) return;
    SDL_Texture* const sdlTexture = texture ? texture->texture.get() : nullptr;
    const SDL_BlendMode mode = sdlMode(blendMode);
    if (sdlTexture != batch_->texture || mode != batch_->blendMode) {
        flush();
        batch_->texture = sdlTexture;
        batch_->blendMode = mode;
    }
    const float unitU = texture ? 1 / static_cast<float>(texture->width) : 0, unitV = texture ? 1 / static_cast<float>(texture->height) : 0;
    const int first = static_cast<int>(batch_->vertices.size());
    const auto inside = [](float place) { return std::clamp(place, 0.0f, 1.0f); };  // SDL drops a whole batch for one beyond
    for (const stage::Vertex& vertex : mesh.vertices)
        batch_->vertices.push_back({{vertex.x, vertex.y},
                                    {channel(vertex.red), channel(vertex.green), channel(vertex.blue), channel(vertex.alpha)},
                                    {inside(vertex.u * unitU), inside(vertex.v * unitV)}});
    for (const std::uint16_t index : mesh.indices) batch_->indices.push_back(first + index);
}

void SdlPainter::flush() {
    Batch& batch = *batch_;
    if (batch.indices.empty()) return;
    if (batch.texture)
        SDL_SetTextureBlendMode(batch.texture, batch.blendMode);
    else
        SDL_SetRenderDrawBlendMode(renderer_, batch.blendMode);
    SDL_RenderGeometry(renderer_, batch.texture, batch.vertices.data(), static_cast<int>(batch.vertices.size()), batch.indices.data(),
                       static_cast<int>(batch.indices.size()));
    batch.vertices.clear();
    batch.indices.clear();
}

SDL_Texture* SdlPainter::group(std::size_t level) {
    if (groups_.size() <= level) groups_.resize(level + 1);
    TexturePointer& texture = groups_[level];
    if (!texture) {
        texture.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_TARGET, width_, height_));
        if (texture) SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeLinear);
    }
    return texture.get();
}

void SdlPainter::drawOn(SDL_Texture* target) {
    flush();
    SDL_SetRenderTarget(renderer_, target);
}

void SdlPainter::fill(const Rect& area, std::uint8_t white) {
    const SDL_Rect rect = toSdl(area);
    SDL_SetRenderDrawBlendMode(renderer_, SDL_BLENDMODE_NONE);
    SDL_SetRenderDrawColor(renderer_, white, white, white, white);
    SDL_RenderFillRect(renderer_, &rect);
}

void SdlPainter::copy(SDL_Texture* from, const Rect& area, int blendMode, const Tint& tint) {
    const SDL_Rect rect = toSdl(area);
    SDL_SetTextureBlendMode(from, static_cast<SDL_BlendMode>(blendMode));
    SDL_SetTextureColorMod(from, channel(tint.red * tint.alpha), channel(tint.green * tint.alpha), channel(tint.blue * tint.alpha));
    SDL_SetTextureAlphaMod(from, channel(tint.alpha));
    SDL_RenderCopy(renderer_, from, &rect, &rect);
}

void SdlPainter::beginGroup(const Rect& area) {
    drawOn(group(open_.size()));
    open_.push_back(area);
    fill(area, 0);
}

void SdlPainter::maskGroup() {
    const Rect area = open_.back();
    open_.pop_back();
    drawOn(group(open_.size() - 1));
    copy(group(open_.size()), area, maskMode());
}

// Adds a picture to the batch, moved along one axis and only as visible as `weight` says. Where it ends, its last line of pixels
// goes on.
void SdlPainter::addMoved(const Rect& area, bool across, double move, std::uint8_t weight) {
    const double start = across ? area.x : area.y, end = across ? area.right() : area.bottom();
    const double last = move > 0 ? end - 0.5 : start + 0.5, seam = std::clamp(last - move, start, end);
    const int first = static_cast<int>(batch_->vertices.size());
    for (const auto& [place, source] :
         {std::pair{start, move > 0 ? start + move : last}, {seam, last}, {end, move > 0 ? last : end + move}})
        for (const double side : {across ? area.y : area.x, across ? area.bottom() : area.right()}) {
            const SDL_FPoint to{static_cast<float>(across ? place : side), static_cast<float>(across ? side : place)};
            const SDL_FPoint at{static_cast<float>((across ? source : side) / width_),
                                static_cast<float>((across ? side : source) / height_)};
            batch_->vertices.push_back({to, {weight, weight, weight, weight}, at});
        }
    for (const int corner : {0, 1, 3, 0, 3, 2, 2, 3, 5, 2, 5, 4}) batch_->indices.push_back(first + corner);
}

// The mean over a line of pixels: the picture is laid over itself several times, each time moved a little and a little visible.
void SdlPainter::blurPass(SDL_Texture* from, SDL_Texture* to, bool across, double size) {
    const Rect& area = open_.back();
    drawOn(to);
    fill(area, 0);
    // Sampling between two pixels takes both, each in part. Bytes would lose too much over more than a dozen samples, so for a
    // strong blur these lie farther apart.
    constexpr double mostPixels = 24;
    const double stretch = std::max(1.0, size / mostPixels), pixels = size / stretch, half = (pixels - 1) / 2;
    const int reach = static_cast<int>(half);
    const auto shareOf = [&](int pixel) { return std::clamp(half + 1 - std::abs(pixel), 0.0, 1.0) / pixels; };
    double seen = 0;
    for (int pixel = -reach - 1; pixel <= reach + 1; pixel += 2) {
        const double share = shareOf(pixel) + shareOf(pixel + 1);
        if (share <= 0) continue;
        const auto weight = static_cast<std::uint8_t>(std::lround(255 * (seen + share)) - std::lround(255 * seen));
        addMoved(area, across, (pixel + shareOf(pixel + 1) / share) * stretch, weight);
        seen += share;
    }
    batch_->texture = from;
    batch_->blendMode = sdlMode(BlendMode::add);
    flush();
}

void SdlPainter::blurGroup(double x, double y) {
    SDL_Texture *picture = group(open_.size() - 1), *other = group(open_.size());
    for (const bool across : {true, false}) {
        const double size = across ? x : y;
        if (size <= 1) continue;
        blurPass(picture, other, across, size);
        blurPass(other, picture, across, size);
    }
}

void SdlPainter::glowGroup(stage::Argb colour, double x, double y, double strength) {
    const Rect area = open_.back();
    const std::size_t level = open_.size();
    // A white shadow of the picture, one level up, so that it can be blurred there.
    drawOn(group(level));
    fill(area, 255);
    copy(group(level - 1), area, maskMode());
    open_.push_back(area);
    blurGroup(x, y);
    open_.pop_back();

    SDL_Texture *shadow = group(level), *strong = group(level + 1);
    drawOn(strong);
    fill(area, 0);
    for (double left = strength; left > 0; left -= 1) {
        const auto part = static_cast<float>(std::min(left, 1.0));
        copy(shadow, area, sdlMode(BlendMode::add), {1, 1, 1, part});
    }
    drawOn(shadow);
    fill(area, 0);
    const auto part = [colour](int shift) { return static_cast<float>(colour >> shift & 255) / 255; };
    copy(strong, area, sdlMode(BlendMode::normal), {part(16), part(8), part(0), part(24)});
    copy(group(level - 1), area, sdlMode(BlendMode::normal));
    std::swap(groups_[level - 1], groups_[level]);
    drawOn(group(level - 1));
}

void SdlPainter::endGroup(const Rect& shown, const Tint& tint, BlendMode blendMode) {
    open_.pop_back();
    SDL_Texture* const below = open_.empty() ? nullptr : group(open_.size() - 1);
    if (blendMode > BlendMode::screen) return blendInMemory(shown, tint, blendMode, below);
    drawOn(below);
    copy(group(open_.size()), shown, sdlMode(blendMode), tint);
}

// For the rare modes that the card doesn't know.
void SdlPainter::blendInMemory(const Rect& shown, const Tint& tint, BlendMode blendMode, SDL_Texture* below) {
    const SDL_Rect rect = toSdl(shown);
    stage::Pixels upper(rect.w, rect.h), lower(rect.w, rect.h);
    const auto read = [&](stage::Pixels& pixels) {
        SDL_RenderReadPixels(renderer_, &rect, SDL_PIXELFORMAT_RGBA32, pixels.data(), rect.w * 4);
    };
    flush();
    read(upper);
    drawOn(below);
    read(lower);
    const std::uint32_t colour = stage::pack({tint.red * tint.alpha, tint.green * tint.alpha, tint.blue * tint.alpha, tint.alpha});
    std::transform(upper.data(), upper.data() + std::ptrdiff_t(rect.w) * rect.h, lower.data(), lower.data(), [&](auto over, auto under) {
        return stage::blended(stage::tinted(over, colour), below ? under : under | 0xff000000, blendMode);
    });
    const TexturePointer result(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, rect.w, rect.h));
    if (!result) return;
    SDL_UpdateTexture(result.get(), nullptr, lower.data(), rect.w * 4);
    SDL_SetTextureBlendMode(result.get(), SDL_BLENDMODE_NONE);
    SDL_RenderCopy(renderer_, result.get(), nullptr, &rect);
}

}  // namespace platform

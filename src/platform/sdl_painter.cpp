#include "platform/sdl_painter.h"

#include <SDL.h>

#include <cstring>
#include <variant>

#include "base/has.h"
#include "base/log.h"
#include "stage/pixel_math.h"

namespace platform {
namespace {

using stage::BlendMode;
using stage::Rect;

constexpr int keptFrames = 600;  // so long a texture stays that nobody shows
constexpr std::size_t usualGroups = 3;
constexpr int shadePace = 6;  // only each sixth picture is drawn for what lies there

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

// What a picture shows, step by step.
struct SdlPainter::Notes {
    struct Triangles {
        SDL_Texture* texture = nullptr;
        SDL_BlendMode blendMode = SDL_BLENDMODE_NONE;
        std::size_t firstVertex = 0, firstIndex = 0;
        int vertices = 0, indices = 0;
        friend bool operator==(const Triangles&, const Triangles&) = default;
    };
    struct Group {
        Rect area;
        friend bool operator==(const Group&, const Group&) = default;
    };
    struct Mask {
        friend bool operator==(const Mask&, const Mask&) = default;
    };
    struct Blur {
        double x, y;
        friend bool operator==(const Blur&, const Blur&) = default;
    };
    struct Glow {
        stage::Argb colour;
        double x, y, strength;
        friend bool operator==(const Glow&, const Glow&) = default;
    };
    struct GroupEnd {
        Rect shown;
        Tint tint;
        BlendMode blendMode;
        friend bool operator==(const GroupEnd&, const GroupEnd&) = default;
    };
    std::vector<std::variant<Triangles, Group, Mask, Blur, Glow, GroupEnd>> steps;
    std::vector<SDL_Vertex> vertices;
    std::vector<int> indices;

    void clear() {
        steps.clear();
        vertices.clear();
        indices.clear();
    }
    // The triangles that the next corners belong to.
    Triangles& triangles(SDL_Texture* texture, SDL_BlendMode blendMode) {
        Triangles* last = steps.empty() ? nullptr : std::get_if<Triangles>(&steps.back());
        if (last && last->texture == texture && last->blendMode == blendMode) return *last;
        return std::get<Triangles>(steps.emplace_back(Triangles{texture, blendMode, vertices.size(), indices.size()}));
    }
    bool operator==(const Notes& other) const {
        static_assert(sizeof(SDL_Vertex) == 20);  // without gaps
        return steps == other.steps && indices == other.indices && vertices.size() == other.vertices.size() &&
               (vertices.empty() || std::memcmp(vertices.data(), other.vertices.data(), vertices.size() * sizeof(SDL_Vertex)) == 0);
    }
};

struct SdlPainter::Layers {
    Notes shade, light;  // from below

    void clear() {
        shade.clear();
        light.clear();
    }
};

void SdlPainter::Free::operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }

SdlPainter::SdlPainter(SDL_Renderer* renderer) : renderer_(renderer), next_(std::make_unique<Layers>()), last_(std::make_unique<Layers>()) {}

SdlPainter::~SdlPainter() = default;

void SdlPainter::deviceLost() {
    for (auto& textures : textures_) textures.clear();
    groups_.clear();
}

void SdlPainter::add(const stage::DisplayObject& root, const stage::Matrix& toTarget, Wanted* wanted) {
    struct Wish {
        Wanted*& of;
        ~Wish() { of = nullptr; }
    } const wish{wanted_ = wanted};
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(renderer_, &width, &height);
    if (width != width_ || height != height_) {
        groups_.clear();
        width_ = width;
        height_ = height;
        for (std::size_t level = 0; level < usualGroups; ++level) group(level);  // the first popup would wait for them
    }
    paintTree(root, toTarget);
}

void SdlPainter::Missing::make() {
    pixels->unpack();
    if (halvings > 0) made = stage::halved(*pixels, halvings);
}

void SdlPainter::drop() { next_->clear(); }

// Whether it should be made beside the game rather than now, or can't be made yet.
bool SdlPainter::waits(const stage::Pixels& pixels, int halvings) {
    const bool here = pixels.here();
    if (!wanted_) return !here;
    constexpr double unpacking = 8, handingOver = 3;  // take as long as reading so many times as many pixels
    const double work = double(pixels.width()) * pixels.height() * (pixels.packed() ? unpacking : halvings == 0 ? handingOver : 1);
    if (here && work <= wanted_->atOnce) {
        wanted_->atOnce -= work;
        return false;
    }
    Missing one{std::static_pointer_cast<const stage::Pixels>(pixels.shared_from_this()), halvings};
    std::vector<Missing>& list = here ? wanted_->missing : wanted_->coming;
    if (!base::has(list, one)) list.push_back(std::move(one));
    return true;
}

bool SdlPainter::bring(const Missing& one) {
    if (one.pixels->disposed()) return true;
    if (one.halvings == Missing::onlyRead) {
        derived_.opaqueArea(*one.pixels);
        return true;
    }
    if (one.made) derived_.keepHalved(*one.pixels, one.halvings, one.made);
    const stage::Pixels& pixels = one.made ? *one.made : *one.pixels;
    Texture& texture = textureOf(pixels, true);
    if (texture.there < texture.pieces.size()) handOverPiece(pixels, texture, true);
    return texture.there == texture.pieces.size();
}

bool SdlPainter::canRead(const stage::Pixels& pixels) { return !pixels.packed() || !waits(pixels, Missing::onlyRead); }

const stage::Pixels* SdlPainter::halved(const stage::Pixels& pixels, int times) {
    if (pixels.fromFile() && !derived_.hasHalved(pixels, times) && waits(pixels, times)) return nullptr;
    return Painter::halved(pixels, times);
}

bool SdlPainter::draw(bool again) {
    const bool shadeMoves = next_->shade != last_->shade && ++shadeRests_ == shadePace;
    const bool draws = again || uploaded_ || shadeMoves || next_->light != last_->light;
    if (draws) {
        SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
        SDL_RenderClear(renderer_);
        play(next_->shade);
        play(next_->light);
        std::swap(next_, last_);
        shadeRests_ = 0;
    }
    next_->clear();
    replaced_.clear();
    uploaded_ = false;

    if (++frame_ % 60 == 0)
        for (auto& textures : textures_)
            std::erase_if(textures,
                          [this](const auto& item) { return item.second.source.expired() || frame_ - item.second.lastUsed > keptFrames; });
    return draws;
}

void SdlPainter::play(const Notes& notes) {
    struct Step {
        SdlPainter& painter;
        const Notes& notes;
        void operator()(const Notes::Triangles& step) const {
            if (step.texture)
                SDL_SetTextureBlendMode(step.texture, step.blendMode);
            else
                SDL_SetRenderDrawBlendMode(painter.renderer_, step.blendMode);
            SDL_RenderGeometry(painter.renderer_, step.texture, &notes.vertices[step.firstVertex], step.vertices,
                               &notes.indices[step.firstIndex], step.indices);
        }
        void operator()(const Notes::Group& step) const { painter.openGroup(step.area); }
        void operator()(const Notes::Mask&) const { painter.closeMask(); }
        void operator()(const Notes::Blur& step) const { painter.blur(step.x, step.y); }
        void operator()(const Notes::Glow& step) const { painter.glow(step.colour, step.x, step.y, step.strength); }
        void operator()(const Notes::GroupEnd& step) const { painter.closeGroup(step.shown, step.tint, step.blendMode); }
    };
    for (const auto& step : notes.steps) std::visit(Step{*this, notes}, step);
}

SdlPainter::Texture::Lines SdlPainter::Texture::linesOf(std::size_t piece) const {
    const auto start = [this](std::size_t of) { return static_cast<int>(static_cast<std::size_t>(height) * of / pieces.size()); };
    return {start(piece), start(piece + 1)};
}

SdlPainter::Texture::Lines SdlPainter::Texture::keptBy(std::size_t piece) const {
    const Lines lines = linesOf(piece);
    return {std::max(lines.first - 1, 0), std::min(lines.end + 1, height)};
}

SdlPainter::Texture& SdlPainter::textureOf(const stage::Pixels& pixels, bool smoothing) {
    Texture& texture = textures_[smoothing][&pixels];
    texture.lastUsed = frame_;
    const bool sameSource = !texture.source.expired();
    if (sameSource && texture.version == pixels.version()) return texture;
    texture.there = 0;
    texture.version = pixels.version();
    if (sameSource && texture.width == pixels.width() && texture.height == pixels.height()) return texture;
    std::ranges::move(texture.pieces, std::back_inserter(replaced_));
    texture.source = pixels.weak_from_this();
    texture.width = pixels.width();
    texture.height = pixels.height();
    constexpr double usualPiece = 1 << 20;  // pixels
    texture.pieces.clear();
    texture.pieces.resize(static_cast<std::size_t>(std::max(1L, std::lround(double(texture.width) * texture.height / usualPiece))));
    return texture;
}

void SdlPainter::handOverPiece(const stage::Pixels& pixels, Texture& texture, bool smoothing) {
    const Texture::Lines lines = texture.keptBy(texture.there);
    TexturePointer& piece = texture.pieces[texture.there++];
    uploaded_ = true;
    if (!piece) {
        piece.reset(SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, texture.width, lines.end - lines.first));
        if (!piece)
            return base::Trace::write(base::LogLevel::error, std::string("A picture doesn't fit on the graphics card: ") + SDL_GetError());
        SDL_SetTextureScaleMode(piece.get(), smoothing ? SDL_ScaleModeLinear : SDL_ScaleModeNearest);
    }
    SDL_UpdateTexture(piece.get(), nullptr, pixels.data() + std::ptrdiff_t(lines.first) * texture.width, texture.width * 4);
}

void SdlPainter::drawTriangles(const stage::Pixels* pixels, const stage::Mesh& mesh, BlendMode blendMode, bool smoothing) {
    if (!pixels) return note(mesh, blendMode);
    Texture& texture = textureOf(*pixels, smoothing);
    const std::size_t pieces = texture.pieces.size();
    if (texture.there < pieces && smoothing && waits(*pixels, 0)) return;
    while (texture.there < pieces) handOverPiece(*pixels, texture, smoothing);
    if (pieces == 1) return note(mesh, blendMode, &texture);
    for (std::size_t i = 0; i < pieces; ++i) {
        constexpr double beyond = 1e6;  // edges may lie a little outside the picture
        const auto [first, end] = texture.linesOf(i);
        const double top = i == 0 ? -beyond : first, bottom = i + 1 == pieces ? beyond : end;
        stage::cutToPicture(mesh, {-beyond, top, 2 * beyond, bottom - top}, piece_);
        note(piece_, blendMode, &texture, i);
    }
}

void SdlPainter::note(const stage::Mesh& mesh, BlendMode blendMode, const Texture* texture, std::size_t piece) {
    SDL_Texture* const picture = texture ? texture->pieces[piece].get() : nullptr;
    if (mesh.indices.empty() || (texture && !picture)) return;
    Notes& notes = next_->light;
    Notes::Triangles& triangles = notes.triangles(picture, sdlMode(blendMode));
    const auto [first, end] = texture ? texture->keptBy(piece) : Texture::Lines{0, 1};
    const float unitU = texture ? 1 / static_cast<float>(texture->width) : 0, unitV = texture ? 1 / static_cast<float>(end - first) : 0;
    const auto top = static_cast<float>(first);
    const auto inside = [](float place) { return std::clamp(place, 0.0f, 1.0f); };  // SDL drops a whole batch for one beyond
    const stage::Vertex* before = nullptr;
    SDL_Color colour{};  // mostly all corners have the same
    for (const stage::Vertex& vertex : mesh.vertices) {
        const bool same = before && before->alpha == vertex.alpha && before->red == vertex.red && before->green == vertex.green &&
                          before->blue == vertex.blue;
        if (!same) colour = {channel(vertex.red), channel(vertex.green), channel(vertex.blue), channel(vertex.alpha)};
        before = &vertex;
        notes.vertices.push_back({{vertex.x, vertex.y}, colour, {inside(vertex.u * unitU), inside((vertex.v - top) * unitV)}});
    }
    for (const std::uint16_t index : mesh.indices) notes.indices.push_back(triangles.vertices + index);
    triangles.vertices += static_cast<int>(mesh.vertices.size());
    triangles.indices += static_cast<int>(mesh.indices.size());
}

void SdlPainter::beginGroup(const Rect& area) { next_->light.steps.push_back(Notes::Group{area}); }
void SdlPainter::maskGroup() { next_->light.steps.push_back(Notes::Mask{}); }
void SdlPainter::blurGroup(double x, double y) { next_->light.steps.push_back(Notes::Blur{x, y}); }
void SdlPainter::glowGroup(stage::Argb colour, double x, double y, double strength) {
    next_->light.steps.push_back(Notes::Glow{colour, x, y, strength});
}
void SdlPainter::endGroup(const Rect& shown, const Tint& tint, BlendMode blendMode) {
    next_->light.steps.push_back(Notes::GroupEnd{shown, tint, blendMode});
}

// Not within a group, which has to stay whole.
void SdlPainter::beginShade() {
    int open = 0;
    for (const auto& step : next_->light.steps) {
        if (std::holds_alternative<Notes::Group>(step)) ++open;
        if (std::holds_alternative<Notes::Mask>(step) || std::holds_alternative<Notes::GroupEnd>(step)) --open;
    }
    if (open == 0 && next_->shade.steps.empty()) std::swap(next_->shade, next_->light);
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

void SdlPainter::drawOn(SDL_Texture* target) { SDL_SetRenderTarget(renderer_, target); }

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

void SdlPainter::openGroup(const Rect& area) {
    drawOn(group(open_.size()));
    open_.push_back(area);
    fill(area, 0);
}

void SdlPainter::closeMask() {
    const Rect area = open_.back();
    open_.pop_back();
    drawOn(group(open_.size() - 1));
    copy(group(open_.size()), area, maskMode());
}

// Adds a group's picture, moved along one axis and only as visible as `weight` says. Where it ends, its last line of pixels goes on.
void SdlPainter::addMoved(Notes& notes, SDL_Texture* from, const Rect& area, bool across, double move, std::uint8_t weight) {
    const double start = across ? area.x : area.y, end = across ? area.right() : area.bottom();
    const double last = move > 0 ? end - 0.5 : start + 0.5, seam = std::clamp(last - move, start, end);
    Notes::Triangles& triangles = notes.triangles(from, sdlMode(BlendMode::add));
    for (const int corner : {0, 1, 3, 0, 3, 2, 2, 3, 5, 2, 5, 4}) notes.indices.push_back(triangles.vertices + corner);
    triangles.vertices += 6;
    triangles.indices += 12;
    for (const auto& [place, source] :
         {std::pair{start, move > 0 ? start + move : last}, {seam, last}, {end, move > 0 ? last : end + move}})
        for (const double side : {across ? area.y : area.x, across ? area.bottom() : area.right()}) {
            const SDL_FPoint to{static_cast<float>(across ? place : side), static_cast<float>(across ? side : place)};
            const SDL_FPoint at{static_cast<float>((across ? source : side) / width_),
                                static_cast<float>((across ? side : source) / height_)};
            notes.vertices.push_back({to, {weight, weight, weight, weight}, at});
        }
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
    Notes notes;
    for (int pixel = -reach - 1; pixel <= reach + 1; pixel += 2) {
        const double share = shareOf(pixel) + shareOf(pixel + 1);
        if (share <= 0) continue;
        const auto weight = static_cast<std::uint8_t>(std::lround(255 * (seen + share)) - std::lround(255 * seen));
        addMoved(notes, from, area, across, (pixel + shareOf(pixel + 1) / share) * stretch, weight);
        seen += share;
    }
    play(notes);
}

void SdlPainter::blur(double x, double y) {
    SDL_Texture *picture = group(open_.size() - 1), *other = group(open_.size());
    for (const bool across : {true, false}) {
        const double size = across ? x : y;
        if (size <= 1) continue;
        blurPass(picture, other, across, size);
        blurPass(other, picture, across, size);
    }
}

void SdlPainter::glow(stage::Argb colour, double x, double y, double strength) {
    const Rect area = open_.back();
    const std::size_t level = open_.size();
    // A white shadow of the picture, one level up, so that it can be blurred there.
    drawOn(group(level));
    fill(area, 255);
    copy(group(level - 1), area, maskMode());
    open_.push_back(area);
    blur(x, y);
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

void SdlPainter::closeGroup(const Rect& shown, const Tint& tint, BlendMode blendMode) {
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

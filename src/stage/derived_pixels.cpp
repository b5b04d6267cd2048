#include "stage/derived_pixels.h"

#include "stage/pixel_math.h"

namespace stage {
namespace {

std::shared_ptr<Pixels> halfOf(const Pixels& from) {
    const int width = std::max(1, (from.width() + 1) / 2), height = std::max(1, (from.height() + 1) / 2);
    auto half = std::make_shared<Pixels>(width, height);
    const std::uint32_t* source = from.data();
    std::uint32_t* target = half->data();
    for (int y = 0; y < height; ++y) {
        const std::uint32_t* upper = source + std::ptrdiff_t(2 * y) * from.width();
        const std::uint32_t* lower = 2 * y + 1 < from.height() ? upper + from.width() : upper;
        for (int x = 0; x < width; ++x) {
            const int left = 2 * x, right = std::min(left + 1, from.width() - 1);
            *target++ = average(upper[left], upper[right], lower[left], lower[right]);
        }
    }
    return half;
}

std::shared_ptr<Pixels> inColours(const Pixels& from, const DerivedPixels::Area& area, const ColourMatrix& colours) {
    auto result = std::make_shared<Pixels>(area.width, area.height);
    std::uint32_t* target = result->data();
    for (int y = 0; y < area.height; ++y)
        for (int x = 0; x < area.width; ++x) {
            const std::uint32_t pixel = from.data()[std::ptrdiff_t(area.y + y) * from.width() + area.x + x];
            *target++ = pixel == 0 ? 0 : pack(recolour(unpack(pixel), colours));
        }
    return result;
}

}  // namespace

std::shared_ptr<Pixels> halved(const Pixels& from, int times) {
    auto half = halfOf(from);
    for (int i = 1; i < times; ++i) half = halfOf(*half);
    return half;
}

std::size_t DerivedPixels::Hash::operator()(const Key& key) const {
    std::size_t hash = std::hash<const void*>()(key.from);
    for (const int number : {key.halvings, key.area.x, key.area.y, key.area.width}) hash = hash * 31 + static_cast<std::size_t>(number);
    for (const float number : key.colours) hash = hash * 31 + std::hash<float>()(number);
    return hash;
}

template <class Make>
const DerivedPixels::Entry& DerivedPixels::find(const Key& key, Make make) {
    Entry& entry = entries_[key];
    if (entry.version != key.from->version() || entry.source.expired()) {
        make(entry);
        entry.source = key.from->weak_from_this();
        entry.version = key.from->version();
    }
    entry.lastUsed = frame_;
    return entry;
}

const Pixels& DerivedPixels::halved(const Pixels& from, int times) {
    if (times <= 0) return from;
    return *find({&from, times}, [&](Entry& entry) { entry.made = halfOf(halved(from, times - 1)); }).made;
}

bool DerivedPixels::hasHalved(const Pixels& from, int times) const {
    const auto entry = entries_.find({&from, times});
    return entry != entries_.end() && entry->second.version == from.version() && !entry->second.source.expired();
}

void DerivedPixels::keepHalved(const Pixels& from, int times, std::shared_ptr<Pixels> made) {
    if (!hasHalved(from, times)) find({&from, times}, [&](Entry& entry) { entry.made = std::move(made); });
}

const Pixels& DerivedPixels::recoloured(const Pixels& from, const Area& area, const ColourMatrix& colours) {
    return *find({&from, 0, area, colours}, [&](Entry& entry) { entry.made = inColours(from, area, colours); }).made;
}

Rect DerivedPixels::opaqueArea(const Pixels& of) {
    return find({&of}, [&](Entry& entry) { entry.opaque = of.opaqueArea(); }).opaque;
}

void DerivedPixels::nextFrame() {
    constexpr int keptFrames = 120;
    if (++frame_ % keptFrames == 0)
        std::erase_if(entries_,
                      [this](const auto& item) { return frame_ - item.second.lastUsed > keptFrames || item.second.source.expired(); });
}

}  // namespace stage

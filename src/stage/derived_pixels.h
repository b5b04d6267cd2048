#pragma once
#include <array>
#include <memory>
#include <unordered_map>

#include "stage/picture.h"

namespace stage {

// Five numbers for each of red, green, blue and alpha: what it takes of the old red, green, blue and alpha, and what is added
// (0 to 1).
using ColourMatrix = std::array<float, 20>;

// Copies of picture data that drawing needs frame after frame: smaller ones, so that small pictures don't flicker, and ones in
// other colours. Each is made once and kept for as long as it is used and its source doesn't change.
class DerivedPixels {
public:
    struct Area {
        int x = 0, y = 0, width = 0, height = 0;
        friend bool operator==(const Area&, const Area&) = default;
    };
    const Pixels& halved(const Pixels& from, int times);
    bool hasHalved(const Pixels& from, int times) const;
    void keepHalved(const Pixels& from, int times, std::shared_ptr<Pixels> made);  // by `stage::halved`
    const Pixels& recoloured(const Pixels& from, const Area& area, const ColourMatrix& colours);
    Rect opaqueArea(const Pixels& of);  // outside of it nothing is to be seen
    void nextFrame();

private:
    struct Key {
        const Pixels* from;
        int halvings = 0;
        Area area{};
        ColourMatrix colours{};
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct Hash {
        std::size_t operator()(const Key& key) const;
    };
    struct Entry {
        std::weak_ptr<const base::Object> source;
        std::uint64_t version = 0;
        std::shared_ptr<Pixels> made;
        Rect opaque;
        int lastUsed = 0;
    };
    template <class Make>
    const Entry& find(const Key& key, Make make);

    std::unordered_map<Key, Entry, Hash> entries_;
    int frame_ = 0;
};

// So many times half as large. On any thread, if nobody writes to it meanwhile.
std::shared_ptr<Pixels> halved(const Pixels& from, int times);

}  // namespace stage

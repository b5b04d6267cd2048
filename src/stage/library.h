#pragma once
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/ordered_map.h"
#include "stage/clip.h"
#include "stage/symbol.h"

namespace stage {

// Tells the file and what is wrong with it.
struct ArtError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A compiled art library: symbols by linkage name, and the pictures they are cut from. Data only. Every length and offset is
// checked, so that a damaged file gives an ArtError and nothing else.
class Library {
public:
    static std::shared_ptr<const Library> read(std::string_view bytes, std::string_view fileName);

    std::shared_ptr<const Symbol> find(std::string_view linkageName) const;  // null when there is none
    std::shared_ptr<Clip> instance(std::string_view linkageName) const;      // a new one; null when there is none
    const base::OrderedMap<std::shared_ptr<const Symbol>>& symbols() const { return symbols_; }

private:
    base::OrderedMap<std::shared_ptr<const Symbol>> symbols_;
};

// A PNG or JPEG file as picture data. Throws ArtError.
std::shared_ptr<Pixels> readImage(std::string_view bytes, std::string_view fileName);

}  // namespace stage

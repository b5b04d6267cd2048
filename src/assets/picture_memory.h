#pragma once
#include <cstddef>
#include <memory>
#include <vector>

#include "stage/picture.h"

namespace assets {

// The pictures that come out of files, and the atlases of art libraries. When they take more memory than they should, those that haven't
// been drawn for longest give theirs back. What is on the screen always stays, and so do the pictures that the kitchen or the map has
// asked for: a guest who comes back may not hold up the game.
class PictureMemory {
public:
    explicit PictureMemory(std::size_t budget) : budget_(budget) {}

    void add(const std::shared_ptr<stage::Pixels>& pixels, bool forScreen = true);
    void stay(const stage::Pixels& pixels);  // for the screen that shows now
    void beginScreen() { ++screen_; }        // the pictures of the last one may go
    void tidy();                             // call it each second
    std::size_t bytes() const;

    static constexpr int untilIdle = 10;  // seconds; what has gone may come back at once

private:
    struct Entry {
        std::weak_ptr<stage::Pixels> pixels;
        int screen;  // that has asked for it last; 0: none
    };
    const std::size_t budget_;
    int screen_ = 1;
    std::vector<Entry> entries_;
};

}  // namespace assets

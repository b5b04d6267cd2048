#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/object.h"
#include "stage/geometry.h"

namespace stage {

// Colours are 0xAARRGGBB, not premultiplied, wherever code names one; 0xRRGGBB where the opacity stands beside it.
using Argb = std::uint32_t;

// Picture data in main memory, shared by everything that shows it. Stored premultiplied, four bytes a pixel: red, green, blue,
// alpha. A renderer keeps a texture for each and uploads it again when `version` has changed.
//
// What comes out of a file can be unpacked again at any time: such pictures give their memory back while nobody needs it, and come
// back as soon as somebody draws or reads them. Once written to, a picture stays.
//
// The file itself may still be on its way to a page. Nobody waits for it: painters draw without such a picture, and whoever reads it finds
// it clear, until it is here.
class Pixels : public base::Object {
public:
    // Whoever makes so many writes all of them. To clear them first would take as long as to unpack them.
    template <class T>
    struct Unwritten : std::allocator<T> {
        template <class U>
        struct rebind {
            using other = Unwritten<U>;
        };
        template <class U, class... Value>
        void construct(U* place, Value&&... value) {
            if constexpr (sizeof...(Value) > 0) std::construct_at(place, std::forward<Value>(value)...);
        }
    };
    using Premultiplied = std::vector<std::uint32_t, Unwritten<std::uint32_t>>;
    using Unpack = std::function<Premultiplied()>;  // gives the same each time, on any thread; nothing while the file isn't here
    using Here = std::function<bool()>;             // asks for the file, and tells whether it can be unpacked now

    Pixels(int width, int height, Argb fill = 0);
    Pixels(int width, int height, Premultiplied pixels, Unpack again = {});
    Pixels(int width, int height, Unpack unpack, Here here = {});  // when it is first needed

    int width() const { return width_; }
    int height() const { return height_; }
    bool disposed() const { return disposed_; }
    void dispose();  // frees the memory; whatever still shows this draws nothing, and copying from it fails

    Argb get(int x, int y) const;  // 0 outside
    void set(int x, int y, Argb colour);
    std::uint8_t alphaAt(int x, int y) const;  // nearly, after `giveBack`: the screen may still show it
    void fill(Rect area, Argb colour);
    // Replaces, without blending; areas are cut to whole pixels and to both pictures. False when `from` is disposed.
    bool copy(const Pixels& from, Rect area, Point to);
    Rect opaqueArea(std::uint8_t least = 1) const;  // the smallest rectangle of pixels with at least this alpha

    // For drawing code. Tell `changed()` after writing.
    const std::uint32_t* data() const {
        if (packed()) unpackNow();
        return pixels_.data();
    }
    std::uint32_t* data();
    void changed() { ++version_; }
    std::uint64_t version() const { return version_; }

    bool fromFile() const { return file_ && !written_; }       // nobody changes it
    bool packed() const { return file_ && !file_->unpacked; }  // it takes no memory now
    bool here() const { return !packed() || !file_->here || file_->here(); }
    void unpack() const;  // ahead, also on another thread; throws when that fails
    bool giveBack();      // its memory; false when it can't be unpacked again
    std::size_t bytes() const { return packed() ? 0 : pixels_.size() * sizeof(std::uint32_t); }
    void drawn() const {
        if (file_) file_->idle = 0;
    }
    int countIdle() const { return file_ ? ++file_->idle : 0; }  // how often this was asked since it was last drawn or unpacked

private:
    struct File {
        File(Unpack unpack, Here here) : unpack(std::move(unpack)), here(std::move(here)) {}
        Unpack unpack;
        Here here;
        std::mutex mutex{};  // for what comes out of it
        std::atomic<bool> unpacked = false;
        std::atomic<int> idle = 0;
    };
    void unpackNow() const;
    void rememberShape();

    int width_, height_;
    mutable Premultiplied pixels_;
    std::vector<std::uint8_t> shape_;  // the alpha of every fourth pixel of every fourth line, of what has been given back
    mutable std::uint64_t version_ = 1;
    bool disposed_ = false, written_ = false;
    std::unique_ptr<File> file_;  // none of what the game has drawn itself
};

// A rectangle of shared pixels. With a density of 2 it has two pixels for each unit of its size.
struct Picture {
    std::shared_ptr<Pixels> pixels;
    int x = 0, y = 0, columns = 0, rows = 0;  // in pixels
    double density = 1;

    static Picture whole(std::shared_ptr<Pixels> pixels, double density = 1);
    explicit operator bool() const { return pixels && !pixels->disposed(); }
    bool copyPixels(Pixels& to) const;  // into its upper left corner, without blending. False when there is nothing to copy
    double width() const { return columns / density; }
    double height() const { return rows / density; }
};

}  // namespace stage

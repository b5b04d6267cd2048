// Unpacks AVIF pictures in a worker of the page (unpack.js). Browsers can do it, too, but not all of them, and they hand out pixels only
// through a canvas: that takes longer, and some change what is read from it, so that no site knows its visitors by it. As a program of its
// own this is small, and gives back all its memory when the worker ends.
#include <dav1d/dav1d.h>
#include <emscripten.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "opacity.h"

namespace {

struct Picture {
    int width, height;
    std::uint8_t* pixels;  // red, green, blue, alpha; each colour as bright as it shows
};

// The part of the file with its two videos of one frame each: alpha, where something is clear, and colours.
std::string_view framesOf(std::string_view file) {
    constexpr std::size_t head = 8;  // length and name
    while (file.size() > head) {
        std::size_t length = 0;
        for (const char byte : file.substr(0, 4)) length = length << 8 | static_cast<unsigned char>(byte);
        if (length < head || length > file.size()) break;
        if (file.substr(4, 4) == "mdat") return file.substr(head, length - head);
        file.remove_prefix(length);
    }
    return {};
}

struct Frames {
    Dav1dPicture colours{}, alpha{};

    explicit Frames(std::string_view bytes) {
        Dav1dSettings settings;
        dav1d_default_settings(&settings);
        settings.n_threads = settings.max_frame_delay = 1;
        Dav1dData data{};
        std::uint8_t* const to = bytes.empty() ? nullptr : dav1d_data_create(&data, bytes.size());
        Dav1dContext* decoder = nullptr;
        if (!to || dav1d_open(&decoder, &settings) != 0) return;
        std::memcpy(to, bytes.data(), bytes.size());
        dav1d_send_data(decoder, &data);
        for (Dav1dPicture picture{}; dav1d_get_picture(decoder, &picture) == 0; picture = {}) {
            Dav1dPicture& place = picture.p.layout == DAV1D_PIXEL_LAYOUT_I400 ? alpha : colours;
            dav1d_picture_unref(&place);
            place = picture;
        }
        dav1d_data_unref(&data);
        dav1d_close(&decoder);
    }
    ~Frames() {
        dav1d_picture_unref(&colours);
        dav1d_picture_unref(&alpha);
    }
    bool whole() const {
        return colours.p.layout == DAV1D_PIXEL_LAYOUT_I444 && (!alpha.data[0] || (alpha.p.w == colours.p.w && alpha.p.h == colours.p.h));
    }
};

const std::uint8_t* line(const Dav1dPicture& of, int part, int y) {
    return static_cast<const std::uint8_t*>(of.data[part]) + y * of.stride[part > 0 ? 1 : 0];
}

std::uint8_t cut(int value) { return static_cast<std::uint8_t>(std::clamp(value, 0, 255)); }

// Brightness and two differences of colour become red, green and blue (ITU-R BT.601).
void convert(const Frames& frames, std::uint8_t* to) {
    constexpr int one = 1 << 16, half = one / 2;
    for (int y = 0; y < frames.colours.p.h; ++y) {
        const std::uint8_t *const bright = line(frames.colours, 0, y), *const blue = line(frames.colours, 1, y),
                                  *const red = line(frames.colours, 2, y),
                                  *const alpha = frames.alpha.data[0] ? line(frames.alpha, 0, y) : nullptr;
        for (int x = 0; x < frames.colours.p.w; ++x, to += 4) {
            const int seen = alpha ? unpackedOpacity(alpha[x]) : 255;
            const int grey = bright[x] * one + half, u = blue[x] - 128, v = red[x] - 128;
            const std::uint8_t colour[] = {cut((grey + 91881 * v) >> 16), cut((grey - 22554 * u - 46802 * v) >> 16),
                                           cut((grey + 116130 * u) >> 16)};
            for (int part = 0; part < 3; ++part)
                to[part] = static_cast<std::uint8_t>(seen == 255 ? colour[part] : (colour[part] * seen + 127) / 255);
            to[3] = static_cast<std::uint8_t>(seen);
        }
    }
}

// Half as wide and high, in the same place.
void halve(Picture& picture) {
    const std::ptrdiff_t line = picture.width * 4;
    std::uint8_t* to = picture.pixels;
    for (int y = 0; y < picture.height; y += 2)
        for (std::ptrdiff_t x = 0; x < line; x += 8)
            for (const std::uint8_t *from = picture.pixels + y * line + x, *end = from + 4; from < end; ++from)
                *to++ = static_cast<std::uint8_t>((from[0] + from[4] + from[line] + from[line + 4] + 2) / 4);
    picture.width /= 2;
    picture.height /= 2;
}

}  // namespace

// Null when there is too little memory, or the file is damaged. Only even sizes can be halved.
extern "C" EMSCRIPTEN_KEEPALIVE const Picture* unpack(const char* file, std::size_t size, bool half) {
    static Picture picture{};
    std::free(picture.pixels);
    picture = {};
    const Frames frames(framesOf({file, size}));
    if (!frames.whole()) return nullptr;
    picture = {frames.colours.p.w, frames.colours.p.h, nullptr};
    picture.pixels = static_cast<std::uint8_t*>(std::malloc(std::size_t(picture.width) * std::size_t(picture.height) * 4));
    if (!picture.pixels) return nullptr;
    convert(frames, picture.pixels);
    if (half && picture.width % 2 == 0 && picture.height % 2 == 0) halve(picture);
    return &picture;
}

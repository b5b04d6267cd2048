#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct sf_private_tag;

namespace platform {

inline constexpr int soundRate = 44100;  // frames a second, everywhere between a file and the sound device

// The left and right side of one moment.
struct SoundFrame {
    std::int16_t left = 0, right = 0;
};

// Decodes a sound that lies in memory. Its kind is told by the content.
class SoundFile {
public:
    // Null when the bytes are no sound, or not the whole of one.
    static std::unique_ptr<SoundFile> open(std::shared_ptr<const std::string> bytes);
    ~SoundFile();

    std::size_t length() const { return length_; }  // frames
    bool exact() const { return exact_; }           // MP3 files only estimate their length
    void seek(std::size_t frame);
    // Returns fewer frames than asked for only at the sound's end. With `again` it goes on from the start there, without a seam.
    std::size_t read(SoundFrame* out, std::size_t frames, bool again = false);

private:
    explicit SoundFile(std::shared_ptr<const std::string> bytes) : bytes_(std::move(bytes)) {}

    bool decode(bool again);
    bool next(SoundFrame& frame, bool again);

    std::shared_ptr<const std::string> bytes_;
    std::int64_t cursor_ = 0;
    sf_private_tag* file_ = nullptr;
    std::size_t channels_ = 0, length_ = 0;
    bool exact_ = true;
    double step_ = 1;  // frames of the file for each one that comes out
    std::vector<SoundFrame> decoded_;
    std::size_t next_ = 0;  // in `decoded_`
    // What comes out lies between two frames of the file.
    SoundFrame before_, after_;
    double between_ = 0;
    int past_ = 0;  // how many of the two lie behind the end
};

}  // namespace platform

#include "platform/sound_file.h"

#include <ogg/ogg.h>
#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

namespace platform {
namespace {

// Each page carries a checksum, and the last one says so.
bool oggIsWhole(std::string_view bytes) {
    ogg_sync_state pages;
    ogg_sync_init(&pages);
    std::memcpy(ogg_sync_buffer(&pages, static_cast<long>(bytes.size())), bytes.data(), bytes.size());
    ogg_sync_wrote(&pages, static_cast<long>(bytes.size()));
    std::size_t good = 0;
    bool last = false;
    ogg_page page;
    for (long size = 0; (size = ogg_sync_pageseek(&pages, &page)) > 0; good += static_cast<std::size_t>(size)) last = ogg_page_eos(&page);
    ogg_sync_clear(&pages);
    return last && good == bytes.size();
}

bool waveIsWhole(std::string_view bytes) {
    if (bytes.size() < 8) return false;
    std::uint64_t size = 0;
    for (int i = 7; i >= 4; --i) size = size << 8 | static_cast<unsigned char>(bytes[static_cast<std::size_t>(i)]);
    return bytes.size() >= 8 + size;
}

// The decoders play what is left of a damaged file. Half a melody is worse than a line in the log.
bool isWhole(std::string_view bytes) {
    if (bytes.starts_with("OggS")) return oggIsWhole(bytes);
    if (bytes.starts_with("RIFF")) return waveIsWhole(bytes);
    return true;
}

}  // namespace

std::unique_ptr<SoundFile> SoundFile::open(std::shared_ptr<const std::string> bytes) {
    if (!isWhole(*bytes)) return nullptr;
    std::unique_ptr<SoundFile> sound(new SoundFile(std::move(bytes)));
    static constexpr auto self = [](void* user) -> SoundFile& { return *static_cast<SoundFile*>(user); };
    SF_VIRTUAL_IO memory{
        .get_filelen = [](void* user) { return static_cast<sf_count_t>(self(user).bytes_->size()); },
        .seek =
            [](sf_count_t offset, int whence, void* user) {
                SoundFile& file = self(user);
                const auto size = static_cast<sf_count_t>(file.bytes_->size());
                const sf_count_t from = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? file.cursor_ : size;
                return file.cursor_ = std::clamp<sf_count_t>(from + offset, 0, size);
            },
        .read =
            [](void* out, sf_count_t count, void* user) {
                SoundFile& file = self(user);
                const sf_count_t read = std::clamp<sf_count_t>(static_cast<sf_count_t>(file.bytes_->size()) - file.cursor_, 0, count);
                std::memcpy(out, file.bytes_->data() + file.cursor_, static_cast<std::size_t>(read));
                file.cursor_ += read;
                return read;
            },
        .write = nullptr,
        .tell = [](void* user) { return static_cast<sf_count_t>(self(user).cursor_); },
    };
    SF_INFO info{};
    sound->file_ = sf_open_virtual(&memory, SFM_READ, &info, sound.get());
    if (!sound->file_ || info.frames <= 0 || info.channels <= 0 || info.samplerate <= 0) return nullptr;
    if (info.frames == SF_COUNT_MAX) return nullptr;  // a FLAC file that doesn't tell its length: nobody could say whether it is whole
    sound->channels_ = static_cast<std::size_t>(info.channels);
    sound->step_ = static_cast<double>(info.samplerate) / soundRate;
    sound->length_ = static_cast<std::size_t>(std::ceil(static_cast<double>(info.frames) / sound->step_));
    sound->exact_ = (info.format & SF_FORMAT_TYPEMASK) != SF_FORMAT_MPEG;
    sound->seek(0);
    return sound;
}

SoundFile::~SoundFile() {
    if (file_) sf_close(file_);
}

void SoundFile::seek(std::size_t frame) {
    sf_seek(file_, std::llround(static_cast<double>(frame) * step_), SEEK_SET);
    decoded_.clear();
    next_ = 0;
    past_ = 0;
    between_ = 2;  // both frames are still to come
}

// Fills `decoded_` with the next piece. False at the end.
bool SoundFile::decode(bool again) {
    constexpr std::size_t piece = 1024;
    std::vector<float> samples(piece * channels_);
    sf_count_t count = sf_readf_float(file_, samples.data(), piece);
    if (count <= 0 && again && sf_seek(file_, 0, SEEK_SET) == 0) count = sf_readf_float(file_, samples.data(), piece);
    if (count <= 0) return false;
    const auto sample = [](float value) {
        return static_cast<std::int16_t>(static_cast<int>(std::clamp(value, -1.0f, 1.0f) * 32767 + 32768.5f) - 32768);
    };
    decoded_.resize(static_cast<std::size_t>(count));
    const std::size_t right = channels_ > 1 ? 1 : 0;
    const float* from = samples.data();
    for (SoundFrame& frame : decoded_) {
        frame = {sample(from[0]), sample(from[right])};
        from += channels_;
    }
    next_ = 0;
    return true;
}

bool SoundFile::next(SoundFrame& frame, bool again) {
    if (next_ == decoded_.size() && !decode(again)) return false;
    frame = decoded_[next_++];
    return true;
}

std::size_t SoundFile::read(SoundFrame* out, std::size_t frames, bool again) {
    std::size_t done = 0;
    if (step_ == 1) {
        while (done < frames && (next_ < decoded_.size() || decode(again))) {
            const std::size_t count = std::min(frames - done, decoded_.size() - next_);
            std::copy_n(&decoded_[next_], count, out + done);
            next_ += count;
            done += count;
        }
        return done;
    }
    for (; done < frames; ++done) {
        for (; between_ >= 1; --between_) {
            before_ = after_;
            if (!next(after_, again) && ++past_ >= 2) return done;
        }
        const auto blend = [&](std::int16_t a, std::int16_t b) { return static_cast<std::int16_t>(a + std::lrint((b - a) * between_)); };
        out[done] = {blend(before_.left, after_.left), blend(before_.right, after_.right)};
        between_ += step_;
    }
    return done;
}

}  // namespace platform

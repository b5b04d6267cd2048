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
    sound->channels_ = static_cast<std::size_t>(info.channels);
    sound->step_ = static_cast<double>(info.samplerate) / soundRate;
    sound->length_ = static_cast<std::size_t>(std::ceil(static_cast<double>(info.frames) / sound->step_));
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

bool SoundFile::decode(SoundFrame& frame, bool again) {
    for (int attempt = 0; next_ == decoded_.size(); ++attempt) {
        if (attempt > 0 && (!again || attempt > 1 || sf_seek(file_, 0, SEEK_SET) != 0)) return false;
        decoded_.resize(1024 * channels_);
        const sf_count_t count = sf_readf_float(file_, decoded_.data(), 1024);
        decoded_.resize(static_cast<std::size_t>(std::max<sf_count_t>(0, count)) * channels_);
        next_ = 0;
    }
    const auto sample = [](float value) { return static_cast<std::int16_t>(std::lrint(std::clamp(value, -1.0f, 1.0f) * 32767)); };
    frame = {sample(decoded_[next_]), sample(decoded_[next_ + (channels_ > 1 ? 1 : 0)])};
    next_ += channels_;
    return true;
}

std::size_t SoundFile::read(SoundFrame* out, std::size_t frames, bool again) {
    for (std::size_t i = 0; i < frames; ++i) {
        for (; between_ >= 1; --between_) {
            before_ = after_;
            if (!decode(after_, again) && ++past_ >= 2) return i;
        }
        const auto blend = [&](std::int16_t a, std::int16_t b) { return static_cast<std::int16_t>(a + std::lrint((b - a) * between_)); };
        out[i] = {blend(before_.left, after_.left), blend(before_.right, after_.right)};
        between_ += step_;
    }
    return frames;
}

}  // namespace platform

#include "controls/media/audio_player.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>

#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Weverything"
#define MA_NO_ENCODING
#define MA_NO_GENERATION
#define MINIAUDIO_IMPLEMENTATION
#include <miniaudio.h>
#pragma clang diagnostic pop

namespace tool {

bool audio::is_mute = false;

namespace {

// One connection to each of the system's sound servers, for the whole process and to its end: what their libraries take
// when they are loaded isn't all given back.
class sound_servers {
public:
    using connection = std::shared_ptr<ma_context>;

    static sound_servers& of_process() {
        static sound_servers& all = *new sound_servers;
        return all;
    }

    // On the first that has a device; null where nobody would hear it. The device needs it as long as it lives.
    connection open(const ma_device_config& wanted, ma_device& device, bool is_mute) {
        const std::lock_guard lock(mutex_);
        if (is_mute) return open_on(mute_, wanted, device);
        for (server& s : audible_) {
            if (connection on = open_on(s, wanted, device)) return on;
        }
        return nullptr;
    }

private:
    struct server {
        ma_backend kind;
        connection known = nullptr;
        bool was_asked = false;
    };

    static connection connect(server& s) {
        // Its library keeps a descriptor for each time in vain.
        if (std::exchange(s.was_asked, true) && s.kind == ma_backend_jack) return nullptr;
        auto made = std::make_unique<ma_context>();
        if (ma_context_init(&s.kind, 1, nullptr, made.get()) != MA_SUCCESS) return nullptr;
        return {made.release(), [](ma_context* c) {
                    ma_context_uninit(c);
                    delete c;
                }};
    }

    static connection open_on(server& s, const ma_device_config& wanted, ma_device& device) {
        auto has_device = [&] { return s.known && ma_device_init(s.known.get(), &wanted, &device) == MA_SUCCESS; };
        if (has_device()) return s.known;
        // This one may have been started anew; the others are found again by the next device.
        if (s.known && s.kind != ma_backend_pulseaudio) return nullptr;
        s.known = connect(s);
        return has_device() ? s.known : nullptr;
    }

    std::mutex mutex_;
    server audible_[3] = {{ma_backend_pulseaudio}, {ma_backend_alsa}, {ma_backend_jack}};
    server mute_ = {ma_backend_null};
};

// PulseAudio's library ends the program that asks for more.
constexpr ma_uint32 most_channels = 32;

}  // namespace

struct audio::output {
    const array<byte>& encoded;
    size_t position = 0;  // of what is read next
    ma_decoder decoder;
    ma_device device;
    bool has_decoder = false;
    sound_servers::connection server;  // once there is a device
    std::atomic<bool> is_paused = false;
    std::atomic<uint64_t> played = 0;
    bool has_ended = false;  // for the device's thread alone
    std::function<void()> at_end;

    explicit output(const array<byte>& sound) : encoded(sound) {}
    ~output() {
        if (server) ma_device_uninit(&device);  // waits for its thread
        if (has_decoder) ma_decoder_uninit(&decoder);
    }

    // With its own functions for reading: where a header promises what can't be played, like 255 channels,
    // ma_decoder_init_memory frees an address that nobody allocated.
    bool open_decoder() {
        has_decoder = ma_decoder_init(read, seek, this, nullptr, &decoder) == MA_SUCCESS;
        return has_decoder && decoder.outputChannels <= most_channels;
    }

    static ma_result read(ma_decoder* decoder, void* out, size_t wanted, size_t* done) {
        auto& self = *static_cast<output*>(decoder->pUserData);
        *done = std::min(wanted, size_t(self.encoded.size()) - self.position);
        std::copy_n(self.encoded.begin() + self.position, *done, static_cast<byte*>(out));
        self.position += *done;
        return *done ? MA_SUCCESS : MA_AT_END;
    }

    static ma_result seek(ma_decoder* decoder, ma_int64 offset, ma_seek_origin origin) {
        auto& self = *static_cast<output*>(decoder->pUserData);
        const ma_int64 from = origin == ma_seek_origin_current ? ma_int64(self.position) : 0;
        if (offset < -from || offset > self.encoded.size() - from) return MA_BAD_SEEK;
        self.position = size_t(from + offset);
        return MA_SUCCESS;
    }

    // On the device's thread. What isn't written stays silent.
    static void fill(ma_device* device, void* out, const void*, ma_uint32 frames) {
        auto& self = *static_cast<output*>(device->pUserData);
        if (self.is_paused || self.has_ended) return;
        ma_uint64 done = 0;
        ma_decoder_read_pcm_frames(&self.decoder, out, frames, &done);
        self.played += done;
        if (done == frames) return;
        self.has_ended = true;
        self.at_end();
    }
};

audio::audio(array<byte> encoded) : encoded_(std::move(encoded)) {}
audio::~audio() = default;

audio::problem audio::play(std::function<void()> at_end) {
    stop();
    auto made = std::make_unique<output>(encoded_);
    made->at_end = std::move(at_end);
    if (!made->open_decoder()) return unreadable;
    if (!length_) ma_decoder_get_length_in_pcm_frames(&made->decoder, &length_);

    ma_device_config wanted = ma_device_config_init(ma_device_type_playback);
    wanted.playback.format = made->decoder.outputFormat;
    wanted.playback.channels = made->decoder.outputChannels;
    wanted.sampleRate = made->decoder.outputSampleRate;
    wanted.dataCallback = output::fill;
    wanted.pUserData = made.get();
    made->server = sound_servers::of_process().open(wanted, made->device, is_mute);
    if (!made->server) return no_device;
    if (volume_ >= 0) ma_device_set_master_volume(&made->device, volume_);
    if (ma_device_start(&made->device) != MA_SUCCESS) return device_refuses;
    output_ = std::move(made);
    return none;
}

void audio::stop() {
    if (!output_) return;
    played_ = output_->played;
    output_ = nullptr;
}

void audio::set_paused(bool paused) {
    if (output_) output_->is_paused = paused;
}

std::optional<double> audio::progress() const {
    if (!length_) return {};
    return std::min(1.0, double(output_ ? output_->played.load() : played_) / double(length_));
}

float audio::volume() const {
    float now = 0;
    if (output_) ma_device_get_master_volume(&output_->device, &now);
    return now;
}

void audio::set_volume(float volume) {
    volume_ = std::max(volume, 0.0f);
    if (output_) ma_device_set_master_volume(&output_->device, volume_);
}

}  // namespace tool

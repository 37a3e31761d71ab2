// A sound that plays on the default output: WAV, FLAC or MP3, from memory.
#pragma once

#include "foundation/array.h"

#include <functional>
#include <memory>
#include <optional>

namespace tool {

// Its members are for one thread. The sound itself comes from a thread that lives as long as it plays.
class audio {
public:
    enum problem { none = 0, unreadable = -1, no_device = -2, device_refuses = -3 };

    explicit audio(array<byte> encoded);
    ~audio();

    // From the start. `at_end` is called once, on another thread, when nothing is left to play; then stop it.
    problem play(std::function<void()> at_end);
    void stop();
    bool is_playing() const { return bool(output_); }  // also while it pauses
    void set_paused(bool);

    std::optional<double> progress() const;  // from 0 to 1; none before it has played
    float volume() const;                    // 0 while it doesn't play
    void set_volume(float);                  // also for the next time

    static bool is_mute;  // plays into the void, in its own time; for tests

private:
    struct output;

    const array<byte> encoded_;
    std::unique_ptr<output> output_;
    unsigned long long length_ = 0, played_ = 0;  // in frames; when it stopped
    float volume_ = -1;                           // negative: as the device has it
};

}  // namespace tool

// Audio.load("bell.wav").then(sound => sound.play())
#include "controls/media/audio_player.h"
#include "foundation/encodings.h"
#include "tests/script/script_page.h"

#include <unistd.h>
#include <cstdio>
#include <fstream>

namespace {

// With these values a frame is one byte and a millisecond is eight bytes.
struct wave_format {
    uint32_t rate = 8000, channels = 1, bits = 8;
};

// So many milliseconds of silence, if its one channel has a byte for each frame.
std::string wave_file(int milliseconds, wave_format f = {}) {
    // 300 milliseconds give 2400 bytes. The size doesn't follow the format: with two channels of
    // 16 bits a frame has 4 bytes, so the 72 bytes for 9 milliseconds are 18 frames.
    const uint32_t size = 8 * uint32_t(milliseconds), frame = f.channels * f.bits / 8;
    // Takes the lowest bytes of the number as they lie in memory, which is the order of a WAV file
    // on little-endian machines.
    const auto number = [](uint32_t n, size_t bytes) { return std::string(reinterpret_cast<const char*>(&n), bytes); };
    // The header has 44 bytes. Its first size leaves out the 8 bytes up to and including itself,
    // hence 36 more than the data. Samples of 8 bits have no sign, so 0x80 is their middle,
    // silence.
    return "RIFF" + number(36 + size, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(f.channels, 2) +
           number(f.rate, 4) + number(f.rate * frame, 4) + number(frame, 2) + number(f.bits, 2) + "data" +
           number(size, 4) + std::string(size, '\x80');
}

struct Audio : testing::Test {
    // Declared before the page, whose text contains the name. The stream is a temporary, so the
    // file is complete and closed before the name is returned.
    const std::string file = [] {
        tool::audio::is_mute = true;
        const std::string name = testing::TempDir() + "sound" + std::to_string(::getpid()) + ".wav";
        std::ofstream(name) << wave_file(300);
        return name;
    }();
    ~Audio() override { std::remove(file.c_str()); }
    tests::script_page page{"<body><script>said = []; address = 'file://" + file + "'</script>"};

    // Until the text gives true, or for some seconds.
    void wait_for(const char* text) {
        // The text is evaluated in each round and once more for the result, so it must bear being
        // repeated.
        for (int i = 0; i < 300 && page.eval(text) != "true"; ++i) {
            page.view->dispatch().wait(10);
            page.settle(10);
        }
        EXPECT_EQ(page.eval(text), "true") << text;
    }
};

TEST_F(Audio, PlaysMoreThanOnce) {
    // The last `1` keeps the promise from being the result of the text. Each of the two rounds
    // waits for `play()` and notes whether the sound stood at its end.
    page.eval(
        "Audio.load(address).then(async a => { sound = a; for (let i = 0; i < 2; i++) { const same = await a.play(); "
        "said.push(a.progress == 1) } said.push('end') }); 1");
    // `sound` doesn't exist before the file is loaded, and its bare name would throw until then.
    wait_for("!!globalThis.sound && sound.progress > 0");
    page.expect({{"sound.volume", "1"}});
    wait_for("said.length == 3");
    page.expect({{"said.join()", "true,true,end"}, {"sound.volume", "0"}});
    EXPECT_EQ(page.take_messages(), "");
}

TEST_F(Audio, StopsAndPauses) {
    page.eval(
        "Audio.load(address).then(a => { sound = a; a.volume = 0.5; a.play().then(() => said.push('stopped')); "
        "a.pause() }); 1");
    wait_for("!!globalThis.sound && sound.volume > 0");
    // Pausing doesn't keep the promise of `play()`, so nothing has been said yet.
    page.expect({{"[sound.progress < 0.5, sound.volume, said.length].join()", "true,0.5,0"},
                 // Once more from the start: the earlier promise is kept.
                 {"sound.play().then(() => said.push('again')); sound.resume()", "true"}});
    wait_for("said.join() == 'stopped'");
    // Stopping keeps the promise that is still open; it doesn't break it.
    page.expect({{"sound.stop()", "true"}});
    wait_for("said.join() == 'stopped,again'");
}

TEST(AudioPlayer, RefusesWhatNoDevicePlays) {
    tool::audio::is_mute = true;
    const tool::audio::problem none = tool::audio::none, unreadable = tool::audio::unreadable;
    // Of the 44 bytes of the header, 40 lack the size of the data, which is refused. With 50
    // bytes, 6 of the promised 72 are there, and these are played.
    const struct {
        std::string name, file;
        tool::audio::problem expected;
    } rows[] = {
        {"two channels", wave_file(9, {.channels = 2, .bits = 16}), none},
        {"as many channels as servers know", wave_file(9, {.channels = 32}), none},
        {"more than that", wave_file(9, {.channels = 33}), unreadable},
        {"more than the decoder knows", wave_file(9, {.channels = 255, .bits = 16}), unreadable},
        {"no channel", wave_file(9, {.channels = 0}), unreadable},
        {"no bits", wave_file(9, {.bits = 0}), unreadable},
        {"no rate", wave_file(9, {.rate = 0}), unreadable},
        {"a rate beyond all devices", wave_file(9, {.rate = ~0u}), unreadable},
        {"only a header", wave_file(9).substr(0, 40), unreadable},
        {"fewer frames than promised", wave_file(9).substr(0, 50), none},
        {"nothing", "", unreadable},
    };
    for (const auto& row : rows) {
        // Each row has a sound of its own, and only the answer to `play` matters, so the callback
        // does nothing.
        tool::audio sound(tool::array<tool::byte>(tool::bytes_of(row.file)));
        EXPECT_EQ(sound.play([] {}), row.expected) << row.name;
    }
}

TEST_F(Audio, SaysWhatIsWrong) {
    page.eval(
        "Audio.load(address + 'x').catch(e => said.push(e)); "
        "Audio.load('data:,no sound').then(a => a.play()).catch(e => said.push(e)); 1");
    // The two failures may come in either order. Sorted as text, "-1" stands before "404": the
    // address that leads nowhere fails while loading, the text that is no sound when it is played.
    wait_for("said.sort().join() == '-1,404'");
}

}  // namespace

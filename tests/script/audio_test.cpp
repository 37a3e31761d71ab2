// Audio.load("bell.wav").then(sound => sound.play())
#include "controls/media/audio_player.h"
#include "tests/script/script_page.h"

#include <unistd.h>
#include <cstdio>
#include <fstream>

namespace {

// So many milliseconds of silence.
std::string wave_file(int milliseconds) {
    const uint32_t rate = 8000, size = rate * uint32_t(milliseconds) / 1000;
    const auto number = [](uint32_t n, size_t bytes) { return std::string(reinterpret_cast<const char*>(&n), bytes); };
    return "RIFF" + number(36 + size, 4) + "WAVEfmt " + number(16, 4) + number(1, 2) + number(1, 2) + number(rate, 4) +
           number(rate, 4) + number(1, 2) + number(8, 2) + "data" + number(size, 4) + std::string(size, '\x80');
}

struct Audio : testing::Test {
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
        for (int i = 0; i < 300 && page.eval(text) != "true"; ++i) {
            page.view->dispatch().wait(10);
            page.settle(10);
        }
        EXPECT_EQ(page.eval(text), "true") << text;
    }
};

TEST_F(Audio, PlaysMoreThanOnce) {
    page.eval(
        "Audio.load(address).then(async a => { sound = a; for (let i = 0; i < 2; i++) { const same = await a.play(); "
        "said.push(a.progress == 1) } said.push('end') }); 1");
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
    page.expect({{"[sound.progress < 0.5, sound.volume, said.length].join()", "true,0.5,0"},
                 // Once more from the start: the earlier promise is kept.
                 {"sound.play().then(() => said.push('again')); sound.resume()", "true"}});
    wait_for("said.join() == 'stopped'");
    page.expect({{"sound.stop()", "true"}});
    wait_for("said.join() == 'stopped,again'");
}

TEST_F(Audio, SaysWhatIsWrong) {
    page.eval(
        "Audio.load(address + 'x').catch(e => said.push(e)); "
        "Audio.load('data:,no sound').then(a => a.play()).catch(e => said.push(e)); 1");
    wait_for("said.sort().join() == '-1,404'");
}

}  // namespace

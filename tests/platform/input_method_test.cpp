// Text composed from several keys, with what the desktop's composer says of each.
#include "platform/x11/input_method.h"
#include "tests/platform/event_log.h"
#include "tests/platform/x11_desktop.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>

namespace x11 {
namespace {

// Answers when the test does.
class fake_composer final : public composer {
public:
    explicit fake_composer(std::string& log) : log_(log) {}
    void focus(bool on) override { log_ += on ? "focus " : "blur "; }
    void process(KeySym, const key_stroke& k, std::function<void(bool)> taken) override {
        if (k.down)
            pending.push_back(std::move(taken));
        else
            taken(false);
    }
    void place(const gool::rect& caret) override { log_ += "at " + std::to_string(caret.left) + " "; }
    void reset(std::function<void()> done) override {
        log_ += "reset ";
        has_forgotten = std::move(done);
    }
    void wait(const std::function<bool()>&, int) override {}
    bool has_ended() const override { return false; }
    bool is_silent() const override { return false; }

    std::vector<std::function<void(bool)>> pending;
    std::function<void()> has_forgotten;

private:
    std::string& log_;
};

// A window where people write with it.
struct composing_window {
    composing_window() {
        log->answer = [](wing::window_event& e) {
            if (e.kind == wing::event_kind::text_input) e.text_input.caret = {20, 0, 21, 10};
            return true;
        };
        method.set_composer(std::unique_ptr<x11::composer>(composer));
        method.follow_focus(window.get());
        log->take();
    }
    void press() { method.offer(*window, {.scan_code = g, .down = true}); }
    void compose(const tool::ustring& text) {
        press();
        method.show(text, 1);
        composer->pending.back()(true);
    }

    tool::handle<tests::event_log> log = new tests::event_log;
    tool::handle<wing::window> window = wing::open_window({.position = gool::point{100, 0}, .size = {100, 100}}, *log);
    keyboard keys{*connection::current()};
    input_method method{keys};
    std::string composer_log;
    fake_composer* const composer = new fake_composer(composer_log);
    const int g = keys.scan_code('G');
};

TEST(InputMethod, ComposesHangul) {
    wing::terminate();
    tests::x11_desktop desktop(false);
    composing_window w;
    auto& [log, window, keys, method, composer_log, composer, g] = w;

    // g, k, s, r: the fourth key ends the first syllable. The composer shows the next one before it hands that over.
    for (int i = 0; i < 2; ++i) w.press();
    method.show(u"하", 1);
    composer->pending[0](true);
    method.show(u"ㄱ", 9);
    method.commit(u"한");
    composer->pending[1](true);
    EXPECT_EQ(log->take(),
              "composition starts \"\" -1\ncomposition changes \"하\" 1\n"
              "composition commits \"한\" -1\ncomposition starts \"\" -1\ncomposition changes \"ㄱ\" -1\n");
    EXPECT_NE(composer_log.find("at 120"), composer_log.npos);

    // The first key waits for the answer, and the second for the first.
    for (int i = 0; i < 2; ++i) w.press();
    composer->pending[3](false);
    EXPECT_EQ(log->take(), "");
    composer->pending[2](true);
    EXPECT_EQ(log->take(), "key 71 press 0x0\ncharacter g\n");

    // The mouse is pressed, and nobody has answered. Whatever the composer still says of it is late.
    w.press();
    method.catch_up();
    EXPECT_EQ(log->take(), "composition ends \"ㄱ\" -1\nkey 71 repeat 0x0\ncharacter g\n");
    method.commit(u"ㄱ");
    composer->has_forgotten();
    method.flush();
    EXPECT_EQ(log->take(), "");

    method.forward({.scan_code = g, .down = false});
    method.flush();
    EXPECT_EQ(log->take(), "key 71 release 0x0\n");

    const gool::rect next_field{10, 10, 11, 20};
    for (const gool::rect* caret : {&next_field, static_cast<const gool::rect*>(nullptr)}) {
        w.compose(u"ㄱ");
        log->take();
        method.set_caret(*window, caret);
        EXPECT_EQ(log->take(), "composition ends \"ㄱ\" -1\n");
        composer->has_forgotten();
    }
    EXPECT_TRUE(composer_log.ends_with("blur ")) << composer_log;

    // Nothing is left of a word that people delete. When they go on to another program, the composer gives it up before
    // anybody tells us of that: it stays.
    method.set_caret(*window, &next_field);
    for (const auto& [focused, expected] :
         {std::pair{XID(PointerRoot), "composition ends \"\" -1\n"}, {none, "composition ends \"ㄱ\" -1\n"}}) {
        w.compose(u"ㄱ");
        log->take();
        XSetInputFocus(desktop.user(), focused, RevertToParent, 0);
        XSync(desktop.user(), false);
        method.show({}, -1);
        method.flush();
        EXPECT_EQ(log->take(), expected);
    }
}

// The next field may be a stranger's.
TEST(InputMethod, KeepsWhatComesLateFromTheNextField) {
    wing::terminate();
    tests::x11_desktop desktop(false);
    composing_window w;
    const gool::rect next_field{10, 10, 11, 20};
    const auto say_all = [&] {
        w.method.commit(u"비밀");
        w.method.show(u"비밀", 1);
        w.method.forward({.scan_code = w.g, .down = true});
        w.method.flush();
        return w.log->take();
    };
    for (const char16_t* shown : {u"비밀", u""}) {
        w.compose(shown);
        w.method.catch_up();
        w.method.set_caret(*w.window, &next_field);
        w.composer->has_forgotten();
        w.log->take();
        EXPECT_EQ(say_all(), "");
    }
    // By a key, and nothing has been shown yet.
    w.compose(u"");
    w.method.set_caret(*w.window, &next_field);
    EXPECT_EQ(say_all(), "");

    // Who writes quickly has hit the next keys before the page leads there.
    w.press();
    w.method.set_caret(*w.window, &next_field);
    w.method.show(u"ㄱ", 1);
    w.composer->pending.back()(true);
    EXPECT_EQ(w.log->take(), "composition starts \"\" -1\ncomposition changes \"ㄱ\" 1\n");
}

// Without a composer. An accent that the next letter doesn't take is written before it.
TEST(Keyboard, WritesAccentsAndTheirLetters) {
    wing::terminate();
    tests::x11_desktop desktop(false);
    const std::string german = std::string("setxkbmap -display ") + DisplayString(desktop.user()) + " de";
    ASSERT_EQ(std::system(german.c_str()), 0);
    tool::handle<tests::event_log> log = new tests::event_log;
    tool::handle<wing::window> window = wing::open_window({.size = {100, 100}}, *log);
    keyboard keys(*connection::current());
    std::string written;
    for (const char* name :
         {"dead_acute", "e", "dead_acute", "x", "dead_acute", "BackSpace", "dead_circumflex", "space"}) {
        log->take();
        const int code = XKeysymToKeycode(desktop.user(), XStringToKeysym(name));
        keys.deliver(*window, {.scan_code = code, .down = true});
        const std::string events = log->take().c_str();
        for (size_t at = 0; (at = events.find("character ", at)) != events.npos;) {
            at += strlen("character ");
            written += events.substr(at, events.find('\n', at) - at) + " ";
        }
    }
    EXPECT_EQ(written, "U+E9 U+B4 x ^ ");
}

}  // namespace
}  // namespace x11

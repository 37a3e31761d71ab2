// How soon programs show a page in a window, and what a key press in a field costs them until its pixels are there.
//
//     window_speed ROUNDS NAME=COMMAND…
//
// needs a display of its own (xvfb-run). Each command shows form.html, whose field has the focus. It is seen from
// outside, by the screen's pixels and the processor time of all its processes, so that everybody is measured alike.
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include <fcntl.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>

namespace {

// The colour form.html is known by: measure takes the first frame as shown when the pixel at (640,
// 380) has it, and the screen as empty when it hasn't. Whatever lies behind the window must have
// another colour there.
constexpr unsigned long page_color = 0x2468ac;
// The patience holds for one wait_until, not for a whole measurement, which has a wait for each of
// its 60 keys.
constexpr int keys = 60, patience_ms = 20'000;

struct sample {
    double first_frame_ms, key_processor_ms, key_to_pixels_ms;
};

// The monotonic clock isn't moved when the time of day is set. processor_ms passes the clock of a
// process instead. 2 s and 500,000 ns give 2000.5.
double now_ms(clockid_t clock = CLOCK_MONOTONIC) {
    timespec t;
    clock_gettime(clock, &t);
    return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
}

// Splits at white space only. Quotes mean nothing here, so a word of a command can't hold a space.
std::vector<std::string> words_of(const std::string& command) {
    std::istringstream in(command);
    return {std::istream_iterator<std::string>(in), {}};
}

// ---- Processes

pid_t start(const std::vector<std::string>& command) {
    std::vector<char*> words;
    // The pointers lead into the strings of command, which therefore have to live until the
    // program is spawned.
    for (const std::string& word : command) words.push_back(const_cast<char*>(word.c_str()));
    words.push_back(nullptr);
    posix_spawn_file_actions_t quiet;
    posix_spawn_file_actions_init(&quiet);
    for (int output : {1, 2}) posix_spawn_file_actions_addopen(&quiet, output, "/dev/null", O_WRONLY, 0);
    pid_t id = 0;
    // Looks the program up in PATH, and returns an error number, not -1, when that fails.
    if (posix_spawnp(&id, words[0], &quiet, nullptr, words.data(), environ)) {
        std::fprintf(stderr, "%s can't be started\n", words[0]);
        std::exit(1);
    }
    posix_spawn_file_actions_destroy(&quiet);
    return id;
}

// This process's children and theirs.
std::vector<pid_t> descendants() {
    // Processes by their parent, from one pass over /proc. The tree is then walked from this
    // process down, without reading anything twice.
    std::multimap<pid_t, pid_t> children;
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        std::ifstream file(entry.path() / "stat");
        std::string line;
        // A process can end between the listing and the reading; its file then gives no line and
        // it is passed over.
        if (!std::isdigit(entry.path().filename().string()[0]) || !std::getline(file, line)) continue;
        pid_t parent = 0;
        // The name stands in parentheses and may itself hold spaces or parentheses, so reading
        // starts at the last one: "7 (a b) S 5" gives 5.
        std::sscanf(line.c_str() + line.rfind(')'), ") %*c %d", &parent);
        children.emplace(parent, std::stoi(entry.path().filename()));
    }
    std::vector<pid_t> found{getpid()};
    // The list grows while it is walked, level by level, hence an index: push_back would make
    // iterators invalid.
    for (size_t i = 0; i < found.size(); ++i) {
        const auto [begin, end] = children.equal_range(found[i]);
        for (auto child = begin; child != end; ++child) found.push_back(child->second);
    }
    found.erase(found.begin());
    return found;
}

double processor_ms(const std::vector<pid_t>& processes) {
    double sum = 0;
    for (pid_t id : processes) {
        clockid_t clock;
        // An id whose process is gone has no clock and adds nothing.
        if (!clock_getcpuclockid(id, &clock)) sum += now_ms(clock);
    }
    return sum;
}

// As main makes this process the reaper of orphans, wait collects grandchildren too, and fails
// only when no child is left.
void end_all() {
    for (pid_t id : descendants()) kill(id, SIGKILL);
    while (wait(nullptr) > 0) {
    }
}

// ---- The screen

class screen {
public:
    screen() : display_(XOpenDisplay(nullptr)) {
        if (display_) return;
        std::fputs("there is no display: xvfb-run window_speed …\n", stderr);
        std::exit(1);
    }

    // Reads from the root window, where the image includes the windows that lie on it. The mask
    // drops what is above the 24 bits of colour.
    unsigned long pixel(int x, int y) const {
        XImage* image = XGetImage(display_, DefaultRootWindow(display_), x, y, 1, 1, AllPlanes, ZPixmap);
        const unsigned long color = XGetPixel(image, 0, 0) & 0xffffff;
        XDestroyImage(image);
        return color;
    }

    // The bytes of one row of the screen, as wide as the display. They are only good for comparing
    // with another such row.
    std::string pixels_around(int y) const {
        const unsigned width = unsigned(DisplayWidth(display_, 0));
        XImage* image = XGetImage(display_, DefaultRootWindow(display_), 0, y, width, 1, AllPlanes, ZPixmap);
        std::string pixels(image->data, size_t(image->bytes_per_line));
        XDestroyImage(image);
        return pixels;
    }

    void click(int x, int y) {
        Window root, window;
        int unused;
        unsigned mask;
        XTestFakeMotionEvent(display_, -1, x, y, 0);
        XSync(display_, False);
        XQueryPointer(display_, DefaultRootWindow(display_), &root, &window, &unused, &unused, &unused, &unused, &mask);
        // The focus is set here, so no window manager is needed for the keys to arrive. Over the
        // bare root there is no such window.
        if (window) XSetInputFocus(display_, window, RevertToPointerRoot, CurrentTime);
        for (int down : {True, False}) XTestFakeButtonEvent(display_, 1, down, 0);
        XSync(display_, False);
    }

    void type(KeySym key) {
        for (int down : {True, False}) XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, key), down, 0);
        // Without this the events could stay in Xlib's buffer while measure already waits for
        // their effect.
        XFlush(display_);
    }

private:
    Display* display_;
};

// Asks at once, then again after each 200 µs, so a time measured with it is coarser by that and by
// one reading of the screen. When patience ends, the started programs are ended before this one
// exits.
void wait_until(const char* what, const std::function<bool()>& condition) {
    for (const double begin = now_ms(); !condition(); usleep(200)) {
        if (now_ms() < begin + patience_ms) continue;
        std::fprintf(stderr, "%s doesn't come\n", what);
        end_all();
        std::exit(1);
    }
}

// ---- One start of a program

sample measure(screen& screen, const std::vector<std::string>& command) {
    constexpr int x = 640, bottom = 380, settle_us = 1'000'000, pause_us = 50'000;
    sample found{};
    // Taken before the start, so that making the process and loading its libraries count towards
    // the first frame.
    double begin = now_ms();
    start(command);
    wait_until("the first frame", [&] { return screen.pixel(x, bottom) == page_color; });
    found.first_frame_ms = now_ms() - begin;

    // Going down from the top, the field is the first thing that is white.
    int field_y = 0;
    usleep(settle_us);
    wait_until("the field", [&] {
        for (field_y = 0; field_y < bottom && screen.pixel(x, field_y) != 0xffffff;) ++field_y;
        return field_y < bottom;
    });
    // Some way below the field's upper edge, so that the click hits the field and the row of
    // pixels runs through its letters.
    const int text_y = field_y + 15;
    screen.click(x, text_y);
    usleep(settle_us);

    // Listed after the program has settled, and used for both sums, so that the work of starting
    // cancels out.
    const std::vector<pid_t> processes = descendants();
    std::vector<double> waits;
    const double used_before = processor_ms(processes);
    for (int i = 0; i < keys; ++i) {
        const std::string before = screen.pixels_around(text_y);
        begin = now_ms();
        screen.type(XK_m);
        wait_until("a letter", [&] { return screen.pixels_around(text_y) != before; });
        waits.push_back(now_ms() - begin);
        // Work done after the pixels have changed, within this pause, counts as processor time but
        // not as waiting.
        usleep(pause_us);
    }
    found.key_processor_ms = (processor_ms(processes) - used_before) / keys;
    // Only the middle element has to be in its place: of 60 waits that is the one with 30 before
    // it. One slow key doesn't move it much.
    std::nth_element(waits.begin(), waits.begin() + keys / 2, waits.end());
    found.key_to_pixels_ms = waits[keys / 2];
    end_all();
    // Otherwise the next program's first frame could be seen in what is left of this one.
    wait_until("an empty screen", [&] { return screen.pixel(x, bottom) != page_color; });
    return found;
}

}  // namespace

int main(int count, char** words) {
    // Too few words, or a number that atoi reads as 0, both lead to the usage line.
    const int rounds = count > 2 ? std::atoi(words[1]) : 0;
    if (rounds < 1) return std::fputs("usage: window_speed ROUNDS NAME=COMMAND…\n", stderr), 1;
    // Helpers of a program that has ended come here, and are ended too.
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    screen screen;
    std::map<std::string, std::vector<sample>> samples;
    // The commands take turns within a round, so that a slow spell of the machine doesn't fall on
    // one of them alone.
    for (int round = 0; round < rounds; ++round) {
        for (int i = 2; i < count; ++i) {
            const std::string word = words[i];
            const size_t equals = word.find('=');
            // Without an equals sign, find gives npos and npos + 1 is 0, so the whole word is both
            // name and command.
            samples[word.substr(0, equals)].push_back(measure(screen, words_of(word.substr(equals + 1))));
        }
    }
    std::puts("medians, ms        first frame  key press, processor  key press to pixels");
    for (auto& [name, all] : samples) {
        // Reorders the samples for each member anew, so the three numbers of a line may come from
        // different rounds. Of 5 rounds it takes the third smallest.
        const auto median = [&](double sample::* member) {
            std::ranges::nth_element(all, all.begin() + rounds / 2, {}, member);
            return all[size_t(rounds / 2)].*member;
        };
        std::printf("%-16s %13.1f %21.2f %20.1f\n", name.c_str(), median(&sample::first_frame_ms),
                    median(&sample::key_processor_ms), median(&sample::key_to_pixels_ms));
    }
}

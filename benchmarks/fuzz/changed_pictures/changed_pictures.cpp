// Finds what isn't painted again after a page has changed. The scripts beside it make cases, build this program and run
// it on them; WORDs choose cases, and then build/changed_pictures/pictures shows those that fail:
//   benchmarks/fuzz/changed_pictures/properties.py [WORD…]    declarations, set and removed in many surroundings
//   …/attributes.py [WORD…]                                   attributes, set and removed
//   …/matching.py [WORD…]                                     selectors match, and no longer do
//   …/texts.py [WORD…]                                        a part of a text changes; what boxes inherit
//   …/motion.py [WORD…]                                       hiding, moving, fading; transitions and animations
//   …/resizing.py [WORD…]                                     lengths by the window, and the project's pages
//   …/random_pages.py FIRST_SEED LAST_SEED [WITHOUT]          random pages, made small when they fail
//   …/real_pages.py FIRST_SEED LAST_SEED [PAGE…]              random changes of real pages
//
// changed_pictures CASES [FOLDER] shows pages, changes them, and paints only what the view calls dirty over the earlier
// picture. It compares that picture with one that is painted as a whole ("part"), and that one with the changed page
// loaded anew ("anew"). It prints a line for each case; the pictures of those that differ go into FOLDER. CASES has
//   @@case NAME                        for each, then
//   @@view 300x200 96 file:///a.html   its size, pixels per inch, and the address of the page
//   @@page                             and the page in the lines below
//   @@script TEXT, @@size 200x200, @@resolution 144, @@time MS, @@move X Y, @@click X Y    change it, step by step
//   @@anew                             and below it the page that it must look like in the end, with the mouse where it
//                                      is; may be left out
#include "foundation/dispatch.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_codec.h"
#include "platform/application.h"
#include "script/host_calls.h"
#include "script/script_view.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using namespace html;
using picture = tool::handle<gool::bitmap>;

struct step {
    std::string kind, text;
};

struct change_case {
    std::string name, page, anew, address = "file:///case.html";
    gool::size size{300, 200};
    int dots_per_inch = 96;
    std::vector<step> steps;
};

std::string messages;  // of scripts

class message_keeper final : public debug_output {
    void message(debug_subsystem, debug_severity, const tool::ustring& text) override {
        messages += tool::utf8::from_wchars(text).view();
        messages += ' ';
    }
};

// Until the page has loaded, no timer is due soon, and no animation now.
void settle(view& v) {
    constexpr int timer_wait = 400, loading_wait = 2400;
    const int64_t start = tool::async::clock_ms();
    const auto waits = [&] {
        const int64_t passed = tool::async::clock_ms() - start;
        if ((v.root() && v.root()->is_loading()) || !v.next_due_ms()) return passed < loading_wait;
        const int64_t due = v.dispatch().next_due_ms();
        return due >= 0 && passed + due < timer_wait;
    };
    while (v.update() || waits()) v.dispatch().wait(5);
}

tool::handle<qjs::xview> show(const change_case& c, const std::string& page, gool::size size, int dots_per_inch) {
    tool::handle<qjs::xview> v = new qjs::xview;
    v->on_size(size);
    if (dots_per_inch != 96) v->on_resolution_changed({dots_per_inch, dots_per_inch});
    v->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, c.address.c_str());
    settle(*v);
    return v;
}

picture paint(view& v, gool::size size) {
    picture p = new gool::bitmap(size, false);
    v.render(*v.application().create_graphics_for_image(*p, gool::color(255, 255, 255)), {});
    return p;
}

picture paint_changes(view& v, const picture& earlier, gool::size size) {
    if (earlier->get_size() != size) return paint(v, size);
    v.flush_updates();
    const gool::rect area = v.dirty_area().intersect(gool::rect::at({}, size));
    picture p = new gool::bitmap(*earlier);
    if (area.is_empty()) return p;
    p->fill_rect(area, 0xFFFFFFFFu);
    v.render(*v.application().create_graphics_for_image(*p, gool::application::keep_pixels), area);
    return p;
}

void take_step(view& v, const step& s, gool::size& size, int& dots_per_inch) {
    int x = 0, y = 0;
    if (s.kind == "script") {
        const std::string text = "try {" + s.text + "\n} catch (e) { console.log('THROWN', String(e)) }";
        qjs::eval_text(*v.root(), tool::string(text.c_str()));
    } else if (s.kind == "size") {
        std::sscanf(s.text.c_str(), "%dx%d", &size.width, &size.height);
        v.on_size(size);
    } else if (s.kind == "resolution") {
        dots_per_inch = std::atoi(s.text.c_str());
        v.on_resolution_changed({dots_per_inch, dots_per_inch});
    } else if (s.kind == "time") {
        v.set_frame_time(std::atoi(s.text.c_str()));
    } else if (std::sscanf(s.text.c_str(), "%d %d", &x, &y) == 2) {
        v.on_mouse(mouse_code::move, 0, 0, {x, y});
        if (s.kind == "click") {
            settle(v);
            v.on_mouse(mouse_code::down, 1, 0, {x, y});
            settle(v);
            v.on_mouse(mouse_code::up, 1, 0, {x, y});
        }
    }
    settle(v);
}

struct difference {
    int pixels = 0;
    gool::rect area;
};

difference compare(gool::bitmap& a, gool::bitmap& b) {
    constexpr int tolerance = 15;  // edges that are turned or round are smoothed by what else is painted with them
    const gool::size size = a.get_size();
    difference d;
    if (b.get_size() != size) return {size.width * size.height, gool::rect::at({}, size)};
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
            const uint32_t p = a.row(y)[x], q = b.row(y)[x];
            int most = 0;
            for (int shift = 0; shift < 24; shift += 8)
                most = std::max(most, std::abs(int(p >> shift & 255) - int(q >> shift & 255)));
            if (most <= tolerance) continue;
            const gool::rect pixel{x, y, x + 1, y + 1};
            d.area = d.pixels++ ? d.area.unite(pixel) : pixel;
        }
    }
    return d;
}

std::string describe(const gool::rect& r) {
    return std::to_string(r.left) + "," + std::to_string(r.top) + " " + std::to_string(r.width()) + "x" +
           std::to_string(r.height());
}

void collect_boxes(view& v, element& e, std::vector<std::string>& out) {
    if (!e.is_visible(v)) return;
    out.push_back(std::string(e.debug_name().c_str()) + " " + describe(e.get_border_box(v, origin::document)) +
                  ", content " + describe(e.get_content_box(v, origin::document)));
    for (const tool::handle<node>& child : e.children())
        if (element* inner = child->as_element()) collect_boxes(v, *inner, out);
}

std::string first_different_box(view& changed, view& anew) {
    std::vector<std::string> a, b;
    collect_boxes(changed, *changed.root(), a);
    collect_boxes(anew, *anew.root(), b);
    const size_t count = std::max(a.size(), b.size());
    a.resize(count, "nothing");
    b.resize(count, "nothing");
    const size_t at = size_t(std::mismatch(a.begin(), a.end(), b.begin()).first - a.begin());
    return at < count ? a[at] + " anew " + b[at] : "";
}

void save(gool::bitmap& p, const std::string& folder, std::string name, const char* suffix) {
    for (char& c : name)
        if (!std::isalnum(static_cast<unsigned char>(c))) c = '_';
    const auto png = gool::encode_png(p);
    std::ofstream(folder + "/" + name.substr(0, 200) + suffix, std::ios::binary)
        .write(reinterpret_cast<const char*>(png.data()), png.size());
}

void run(const change_case& c, const std::string& folder) {
    messages.clear();
    gool::size size = c.size;
    int dots_per_inch = c.dots_per_inch;
    const tool::handle<qjs::xview> v = show(c, c.page, size, dots_per_inch);
    picture part = paint(*v, size);
    const step* mouse = nullptr;
    for (const step& s : c.steps) {
        if (s.kind == "move") mouse = &s;
        take_step(*v, s, size, dots_per_inch);
        part = paint_changes(*v, part, size);
    }
    const picture whole = paint(*v, size);
    const difference in_part = compare(*part, *whole);

    picture other = whole;
    std::string box;
    if (!c.anew.empty()) {
        const tool::handle<qjs::xview> w = show(c, c.anew, size, dots_per_inch);
        if (mouse) take_step(*w, *mouse, size, dots_per_inch);
        other = paint(*w, size);
        box = first_different_box(*v, *w);
        w->close();
    }
    const difference from_anew = compare(*whole, *other);
    v->close();

    const bool differs = in_part.pixels || from_anew.pixels || !box.empty();
    std::replace(messages.begin(), messages.end(), '\n', ' ');
    std::printf("%s\t%s\tpart %d at %s\tanew %d at %s\t%s\t%s\n", differs ? "DIFFERS" : "same", c.name.c_str(),
                in_part.pixels, describe(in_part.area).c_str(), from_anew.pixels, describe(from_anew.area).c_str(),
                box.c_str(), messages.substr(0, 200).c_str());
    std::fflush(stdout);
    if (!differs || folder.empty()) return;
    save(*part, folder, c.name, ".1part.png");
    save(*whole, folder, c.name, ".2whole.png");
    save(*other, folder, c.name, ".3anew.png");
}

std::vector<change_case> read_cases(const char* path) {
    std::vector<change_case> all;
    std::ifstream file(path);
    std::string* text = nullptr;
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with("@@")) {
            if (text) *text += line + '\n';
            continue;
        }
        const size_t space = std::min(line.find(' '), line.size());
        const std::string kind = line.substr(2, space - 2), rest = line.substr(std::min(space + 1, line.size()));
        if (kind == "case") {
            all.emplace_back().name = rest;
            text = nullptr;
            continue;
        }
        change_case& c = all.back();
        if (kind == "view") {
            char cross;
            std::istringstream(rest) >> c.size.width >> cross >> c.size.height >> c.dots_per_inch >> c.address;
        } else if (kind == "page" || kind == "anew") {
            text = kind == "page" ? &c.page : &c.anew;
        } else {
            text = &c.steps.emplace_back(step{kind, rest}).text;
        }
    }
    return all;
}

}  // namespace

int main(int count, char** words) {
    if (count < 2) return 1;
    message_keeper keeper;
    set_process_debug_output(&keeper);
    const std::vector<change_case> all = read_cases(words[1]);
    const std::string folder = count > 2 ? words[2] : "";
    // Another process goes on after a crash or a hang.
    for (size_t next = 0; next < all.size();) {
        int ends[2];
        if (pipe(ends)) return 1;
        const pid_t child = fork();
        if (!child) {
            for (; next < all.size(); ++next) {
                const itimerval longest{{}, {20, 0}};  // of its own time: other programs may be busy
                setitimer(ITIMER_PROF, &longest, nullptr);
                run(all[next], folder);
                if (write(ends[1], "", 1) != 1) break;
            }
            _exit(0);
        }
        close(ends[1]);
        for (char done; read(ends[0], &done, 1) == 1;) ++next;
        close(ends[0]);
        int status = 0;
        waitpid(child, &status, 0);
        if (next == all.size()) break;
        std::printf("%s\t%s\n", WTERMSIG(status) == SIGPROF ? "HANGS" : "CRASHES", all[next++].name.c_str());
        std::fflush(stdout);
    }
}

#include "examples/render_page/timings.h"

#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "graphics/bitmap.h"
#include "graphics/drawing_interface.h"
#include "net/request.h"
#include "platform/application.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>
#include <vector>

namespace {

// Of this thread alone, so that other work on the machine counts little.
double processor_ms() {
    timespec t;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
}

// The median of up to 50 runs that follow one to warm up. What prepares a run isn't counted.
void measure(const char* name, const std::function<void(int)>& work, const std::function<void()>& prepare = {}) {
    constexpr double enough_ms = 500;
    std::vector<double> times;
    const double begin = processor_ms();
    for (int run = 0; run < 3 || (run <= 50 && processor_ms() - begin < enough_ms); ++run) {
        if (prepare) prepare();
        const double start = processor_ms();
        work(run);
        if (run) times.push_back(processor_ms() - start);
    }
    std::nth_element(times.begin(), times.begin() + long(times.size() / 2), times.end());
    std::printf("%s %.3f\n", name, times[times.size() / 2]);
}

void drop_layouts(html::element& e, html::view& v) {
    for (const tool::handle<html::node>& child : e.children()) {
        if (html::element* inner = child->as_element()) drop_layouts(*inner, v);
    }
    e.drop_layout(&v);
}

// Read again: the page has given it back.
tool::array<tool::byte> markup_of(html::view& v, const tool::string& url) {
    const tool::handle<html::request> file = new html::request(url, html::request::data_type::data);
    file->set_consumed();
    v.issue_request(file, true);
    return tool::array<tool::byte>(file->data_bytes());
}

}  // namespace

void print_timings(html::view& v, gool::size size) {
    const tool::string url = v.root()->url().source;
    const tool::array<tool::byte> markup = markup_of(v, url);
    measure("load", [&](int) { v.load_markup(markup, url); });
    measure("parse", [&](int) {
        tool::handle<html::document> page = new html::document(url);
        html::parse_markup(*page, markup, {url, {}});
    });
    measure("style", [&](int) { v.root()->resolve_subtree_styles(v); }, [&] { v.root()->reset_subtree_style(); });
    measure("layout", [&](int) { v.flush_updates(); }, [&] { drop_layouts(*v.root(), v); });

    tool::handle<gool::bitmap> picture = new gool::bitmap(size, false);
    tool::handle<gool::graphics> graphics =
        v.application().create_graphics_for_image(*picture, gool::color(255, 255, 255));
    measure("paint", [&](int) { v.render(*graphics, {}); });
    measure("relayout_width", [&](int run) {
        v.on_size({705 + run * 7 % 60, size.height});
        v.flush_updates();
    });
    v.on_size(size);
    v.flush_updates();
    html::element* text = v.root()->find_by_id(u"bench-text");
    if (!text) return;
    measure("relayout_text", [&](int run) {
        text->set_text(run % 2 ? u"A changed text of another length" : u"Short", &v);
        v.flush_updates();
    });
}

// render_page INPUT [OUTPUT.png] [OPTION…]: draws a page into a picture, and writes what is in between into files.
#include "examples/render_page/options.h"
#include "examples/render_page/pdf_output.h"
#include "examples/render_page/timings.h"
#include "foundation/dispatch.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "graphics/image_codec.h"
#include "net/network_options.h"
#include "net/request.h"
#include "platform/application.h"
#include "platform/desktop/engine_window.h"
#include "platform/engine_options.h"
#include "platform/wing/errors.h"
#include "script/script_view.h"
#include "view/window_params.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string_view>

namespace {

struct arguments {
    const char *input = nullptr, *output = nullptr;
    std::optional<gool::size> size;
    int dots_per_inch = 0;
    int frame_time = -1;
    bool timings = false, in_window = false;
    std::vector<std::pair<const page_option*, const char*>> options;  // each with its file
};

int fail(const char* format, const char* what) {
    std::fprintf(stderr, format, what);
    return 1;
}

int show_usage() {
    std::fputs(
        "usage: render_page FILE_OR_ADDRESS [OUTPUT.png | OUTPUT.pdf] [OPTION…]\n"
        "  --window         shows the page in a window until that is closed\n"
        "  --trusted        lets the page's scripts use files, programs and sockets\n"
        "  --size 1280x800  the view's size; without it, a window is as large as its page says\n"
        "  --dpi 192        pixels per inch; 96 without it\n"
        "  --time MS        the moment that animations are drawn at\n"
        "  --own-client     loads from servers by the engine's own client, not by the system's\n"
        "  --timings        prints how long each step takes, in milliseconds of warm processor time\n",
        stderr);
    for (const page_option* option : page_option::all())
        std::fprintf(stderr, "  %-16s %s\n", (std::string(option->name) + " FILE").c_str(), option->help);
    return 1;
}

bool read_arguments(int count, char** words, arguments& out) {
    for (int i = 1; i < count; ++i) {
        std::string_view word = words[i];
        const char* value = i + 1 < count ? words[i + 1] : "";
        auto known = std::find_if(page_option::all().begin(), page_option::all().end(),
                                  [&](const page_option* option) { return word == option->name; });
        if (known != page_option::all().end()) {
            if (!*value) return false;
            out.options.emplace_back(*known, value);
            ++i;
        } else if (word == "--timings") {
            out.timings = true;
        } else if (word == "--window") {
            out.in_window = true;
        } else if (word == "--trusted") {
            platform::options().script_features = ~0u;
        } else if (word == "--own-client") {
            html::change_network_options([](html::network_options& o) { o.uses_own_client = true; });
        } else if (word == "--size") {
            gool::size size;
            if (std::sscanf(value, "%dx%d", &size.width, &size.height) != 2) return false;
            out.size = size;
            ++i;
        } else if (word == "--dpi") {
            if (std::sscanf(value, "%d", &out.dots_per_inch) != 1 || out.dots_per_inch <= 0) return false;
            ++i;
        } else if (word == "--time") {
            if (std::sscanf(value, "%d", &out.frame_time) != 1) return false;
            ++i;
        } else if (word.starts_with("--") || out.output) {
            return false;
        } else {
            (out.input ? out.output : out.input) = words[i];
        }
    }
    return out.input && (out.output || out.in_window || !out.options.empty());
}

class stderr_output final : public html::debug_output {
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        std::fputs(tool::utf8::from_wchars(text).c_str(), stderr);
    }
};

bool load(html::view& view, tool::chars input) {
    const bool is_address = input.index_of("://") > 0;
    const auto path = [&] {
        return tool::utf8::to_wide_string(tool::chars(std::filesystem::absolute(input.view()).string()));
    };
    tool::handle<html::request> page = new html::request(
        is_address ? tool::string(input) : tool::url::path_to_file_url(path()), html::request::data_type::html);
    view.issue_request(page, true);
    return view.root();
}

// Without a size, the page decides.
int show(tool::chars input, const std::optional<gool::size>& size) {
    const tool::handle<xwing::view<qjs::xview>> view = new xwing::view<qjs::xview>;
    html::window_params window{.caption = tool::utf8::to_wide_string(input), .is_main = true, .is_client_area = true};
    if (size) window.width = size->width, window.height = size->height;
    if (!view->host().open(window))
        return fail("render_page: there can be no window: %s\n", wing::last_error().text.c_str());
    if (!load(*view, input)) return fail("render_page: %s can't be read\n", tool::string(input).c_str());
    view->host().show();
    return xwing::application::instance().run();
}

// Until everything that the page asks for has come, or doesn't come. Timers of its scripts get a second.
void complete(html::view& view, bool moves_clock = true) {
    constexpr int patience_ms = 10'000, timers_ms = 1000;
    const int64_t start = tool::async::clock_ms();
    auto waits = [&] {
        const int64_t now = tool::async::clock_ms();
        if (view.is_waiting(*view.root()) || view.root()->is_loading()) return now < start + patience_ms;
        return view.dispatch().next_due_ms() >= 0 && now + view.dispatch().next_due_ms() < start + timers_ms;
    };
    auto settle = [&] {
        while (view.update() || waits()) view.dispatch().wait(100);
    };
    settle();
    // Scripts often change a page some frames after it is loaded.
    constexpr int most_frames = 10, frame = 16;
    const auto* page = tool::as<qjs::xview>(&view);
    for (int i = 0; moves_clock && i < most_frames && page && page->waits_for_frame(); ++i) {
        view.set_frame_time(view.frame_time() + frame);
        settle();
    }
}

tool::handle<gool::bitmap> draw(html::view& view, gool::size size) {
    tool::handle<gool::bitmap> picture = new gool::bitmap(size, false);
    view.render(*view.application().create_graphics_for_image(*picture, gool::color(255, 255, 255)), {});
    return picture;
}

// Frame by frame, as in a window, the last one right at the end. A picture that moves begins when it is drawn.
void play_until(html::view& view, int end, gool::size size) {
    constexpr int frame = 16;
    draw(view, size);
    for (int time = end % frame; time < end; time += frame) {
        view.set_frame_time(time);
        view.update();
    }
    view.set_frame_time(end);
}

}  // namespace

std::vector<const page_option*>& page_option::all() {
    static std::vector<const page_option*> options;
    return options;
}

page_option::page_option(const char* name, const char* help, std::function<tool::string(html::view&)> run)
    : name(name), help(help), run(std::move(run)) {
    all().push_back(this);
}

int main(int count, char** words) {
    arguments wanted;
    if (!read_arguments(count, words, wanted)) return show_usage();
    stderr_output messages;
    html::set_process_debug_output(&messages);

    if (wanted.in_window) return show(tool::chars(std::string_view(wanted.input)), wanted.size);

    const gool::size size = wanted.size.value_or(gool::size(1280, 800));
    const bool as_pdf = wanted.output && std::string_view(wanted.output).ends_with(".pdf");
    tool::handle<html::print_view> paper = as_pdf ? make_paper_view() : nullptr;
    tool::handle<html::view> view = paper ? &paper->paper() : new qjs::xview;
    if (wanted.frame_time >= 0) view->set_frame_time(0);
    if (!paper) view->on_size(size);
    if (wanted.dots_per_inch) view->on_resolution_changed({wanted.dots_per_inch, wanted.dots_per_inch});
    if (!load(*view, wanted.input)) return fail("render_page: %s can't be read\n", wanted.input);
    complete(*view, wanted.frame_time < 0);
    if (wanted.frame_time >= 0) {
        play_until(*view, wanted.frame_time, size);
        complete(*view, false);
    }
    for (auto [option, path] : wanted.options) {
        if (!(std::ofstream(path, std::ios::binary) << option->run(*view).view()).flush())
            return fail("render_page: %s can't be written\n", path);
    }
    if (!wanted.output) {
        view->close();
        return 0;
    }

    tool::array<tool::byte> picture = paper ? make_pdf(*paper) : gool::encode_png(*draw(*view, size));
    std::ofstream file(wanted.output, std::ios::binary);
    if (!file.write(reinterpret_cast<const char*>(picture.data()), picture.size()).flush())
        return fail("render_page: %s can't be written\n", wanted.output);
    file.close();
    if (wanted.timings) print_timings(*view, size);
    // The system takes all memory back at once; freeing the page node by node would only take time.
    std::fflush(nullptr);
    std::_Exit(0);
}

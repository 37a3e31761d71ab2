// A letter typed, and a selection extended by one, in texts of 1 KB and of 1 MB; a letter among 100 and 10,000
// paragraphs, and among 1,000 and 10,000 lines of plain text, which are opened, too.
#include "dom/document.h"
#include "graphics/bitmap.h"
#include "view/input/key_codes.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

namespace {

using namespace html;

// A focused text area with its caret in the middle, laid out and painted once, so that the
// benchmarks time only what comes after a key.
class text_page {
public:
    explicit text_page(int64_t length) {
        std::u16string text;
        while (int64_t(text.size()) < length) text += u"Seven words stand on each of these lines.\n";
        constexpr std::string_view markup = "<textarea spellcheck=no style='width: 600px; height: 400px'></textarea>";
        shown->on_size({800, 600});
        shown->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        shown->on_activate(true);
        field = shown->root()->select_first(u"textarea");
        field->set_text(text, shown.get());
        shown->set_focus(field.get());
        // Start and end are equal, which sets a caret and selects nothing. The text is at least
        // length characters long, as whole lines of 42 are added (1050 for 1024), so that half of
        // length always lies inside it.
        method_call select{255, u"setSelection", {int(length / 2), int(length / 2)}, {}};
        field->call_behavior_method(*shown, select);
        paint();
    }
    ~text_page() { shown->close(); }
    // Updates first, so that the picture shows the layout after the latest key.
    void paint() { shown->update(), shown->render_to_image(*picture); }

    // The view and the picture are made by their initializers, before the body of the constructor
    // uses them. Members are released in reverse order, so the view's handle goes last, after the
    // destructor has closed the view.
    const tool::handle<view> shown = new view;
    tool::handle<element> field;

private:
    const tool::handle<gool::bitmap> picture = new gool::bitmap({800, 600}, false);
};

// Backspace takes the letter out again, so that the text keeps its length however many iterations
// run. Both keys share one update, and nothing is painted.
void TypeLetter(benchmark::State& state) {
    text_page page(state.range(0));
    for (auto _ : state) {
        page.shown->on_key(event_key::character, 'x', 0);
        page.shown->on_key(event_key::down, key::backspace, 0);
        page.shown->update();
    }
}

// The selection isn't taken back: each iteration starts from the one that the last has left.
// Painting is part of the time here.
void ExtendSelection(benchmark::State& state) {
    text_page page(state.range(0));
    for (auto _ : state) {
        page.shown->on_key(event_key::down, key::right, key_modifier::shift);
        page.paint();
    }
}

// In the middle of a document, with layout and painting.
void TypeAmongParagraphs(benchmark::State& state) {
    std::string markup = "<htmlarea spellcheck=no style='width: 600px; height: 400px'>";
    for (int i = 0; i < state.range(0); ++i) markup += "<p>Seven words stand in <b>each</b> of these paragraphs.";
    const tool::handle<view> shown = new view;
    const tool::handle<gool::bitmap> picture = new gool::bitmap({800, 600}, false);
    shown->on_size({800, 600});
    shown->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    shown->on_activate(true);
    element* editor = shown->root()->select_first(u"htmlarea");
    shown->set_focus(editor);
    // Moves the caret away from the start of the document. The update below does the work that
    // these keys leave, so that it isn't counted in the first iteration.
    for (int i = 0; i < 20; ++i) shown->on_key(event_key::down, key::page_down, 0);
    shown->update();
    for (auto _ : state) {
        // Two changes, but one update and one painting: the time is that of a letter and its
        // removal together.
        shown->on_key(event_key::character, 'x', 0);
        shown->on_key(event_key::down, key::backspace, 0);
        shown->update();
        shown->render_to_image(*picture);
    }
    shown->close();
}

// Makes the text but doesn't put it into the editor: OpenPlainText times just that, and
// TypeInPlainText first adds a line to it.
struct plain_text_page {
    explicit plain_text_page(int64_t lines) {
        for (int64_t i = 0; i < lines; ++i) text += u"Seven words stand on each of these lines.\n";
        constexpr std::string_view markup = "<plaintext style='width: 600px; height: 400px'></plaintext>";
        shown->on_size({800, 600});
        shown->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        shown->on_activate(true);
        shown->update();
        editor = shown->root()->select_first(u"plaintext");
    }
    ~plain_text_page() { shown->close(); }

    const tool::handle<view> shown = new view;
    std::u16string text;
    tool::handle<element> editor;
};

// From the second iteration on, setting the text also replaces the same text set before.
void OpenPlainText(benchmark::State& state) {
    plain_text_page page(state.range(0));
    for (auto _ : state) {
        page.editor->set_text(page.text, page.shown.get());
        page.shown->update();
    }
}

// Into a line that isn't the longest one: that gives all others their width, so that they are laid out with it.
void TypeInPlainText(benchmark::State& state) {
    plain_text_page page(state.range(0));
    // The other lines have 41 characters, this one 20,000. The letters typed below stay in the
    // text, and thousands of them fit into a line before it becomes the longest.
    page.text.insert(0, std::u16string(20'000, u'-') + u'\n');
    page.editor->set_text(page.text, page.shown.get());
    page.shown->set_focus(page.editor.get());
    for (int i = 0; i < 20; ++i) page.shown->on_key(event_key::down, key::page_down, 0);
    page.shown->update();
    for (auto _ : state) {
        page.shown->on_key(event_key::character, 'x', 0);
        page.shown->update();
    }
}

BENCHMARK(OpenPlainText)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(TypeInPlainText)->Arg(1000)->Arg(10000)->Unit(benchmark::kMicrosecond);
BENCHMARK(TypeAmongParagraphs)->Arg(100)->Arg(10000)->Unit(benchmark::kMicrosecond);
BENCHMARK(TypeLetter)->Arg(1 << 10)->Arg(1 << 20)->Unit(benchmark::kMicrosecond);
BENCHMARK(ExtendSelection)->Arg(1 << 10)->Arg(1 << 20)->Unit(benchmark::kMicrosecond);

}  // namespace

// What one row of a long list costs when it comes, goes, or changes. The time for 20,000 rows, against that for 200,
// tells how much of it goes over all of them.
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/bitmap.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

using html::element;

// The markup of a list in three parts; long_list repeats the middle one as often as there are
// rows.
struct kind_of_list {
    const char *start, *row, *end;
};
constexpr kind_of_list blocks = {"<section>", "<div>A row of text</div>", "</section>"};
// The line break after each item puts white space between the elements, which the other kinds
// don't have.
constexpr kind_of_list items = {"<ul>", "<li>A row of text</li>\n", "</ul>"};
constexpr kind_of_list options = {"<select size=10>", "<option>A row of text</option>", "</select>"};
constexpr kind_of_list rows = {"<table><tbody>", "<tr><td>A row</td><td>of text</td></tr>", "</table>"};

// A loaded page with one list, updated and painted once before a benchmark's loop starts. The loop
// changes the list and then calls measure, or show if painting is to count as well.
class long_list {
public:
    long_list(const kind_of_list& kind, int64_t count) {
        // The class other changes a colour only, while high changes a row's height and so moves
        // the rows after it. The hover rule gives MoveOverRows something to repaint.
        std::string markup = std::string(
                                 "<style>.other { color: red } .high { padding-top: 9px } "
                                 "div:hover, li:hover, tr:hover { background: #eee }</style>") +
                             kind.start;
        for (int64_t i = 0; i < count; ++i) markup += kind.row;
        markup += kind.end;
        view->on_size({1000, 800});
        view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
        // One update can leave work for another, so it is repeated until it reports none.
        while (view->update()) {
        }
        // The table's body is chosen rather than the table, so that the rows are direct children
        // of the list for all kinds.
        list = view->root()->select_first(u"section, ul, select, tbody");
        row = list->first_element();
        show();
    }
    ~long_list() { view->close(); }

    // Brings the page up to date without painting.
    void measure() { view->flush_updates(); }
    void show() {
        while (view->update()) {
        }
        view->render_to_image(*picture_);
    }
    // The child in the middle must be an element, as it is where no white space stands between the
    // rows. The benchmarks that call this use only such lists.
    element& middle() { return *list->children()[size_t(list->child_count() / 2)]->as_element(); }

    // Declared before the handles to its elements, so it is destroyed after them.
    const tool::handle<html::view> view = new html::view;
    tool::handle<element> list, row;

private:
    // A small part of the page, so that it doesn't hide what else there is to do.
    const tool::handle<gool::bitmap> picture_ = new gool::bitmap({100, 40}, true);
};

void AddRow(benchmark::State& state, const kind_of_list& kind, bool in_the_middle) {
    long_list page(kind, state.range(0));
    // Dividing first makes the place even: 200 children give 100, and 203 give 100 too. Where
    // white space follows each row, an even place is that of a row, not of the space behind it.
    const int place = in_the_middle ? page.list->child_count() / 4 * 2 : page.list->child_count();
    for (auto _ : state) {
        const tool::handle<html::node> fresh = page.row->clone();
        page.list->insert_child(place, fresh, page.view.get());
        page.measure();
        // Taking the row out again keeps the list's length, and with it the place, the same for
        // the next iteration. One iteration thus costs a copy, an insertion and a removal.
        fresh->remove(true, page.view.get());
        page.measure();
    }
}

void ChangeClass(benchmark::State& state, const kind_of_list& kind, const char16_t* name) {
    long_list page(kind, state.range(0));
    element& row = page.middle();
    bool is_set = false;
    for (auto _ : state) {
        // Sets and empties the class in turn, so that each iteration is a real change.
        row.set_attribute(html::attr::class_, (is_set = !is_set) ? name : u"", page.view.get());
        page.measure();
    }
}

void ShowChangedRow(benchmark::State& state, const kind_of_list& kind) {
    long_list page(kind, state.range(0));
    // The first row, as the picture is only 40 pixels high and a row in the middle would lie
    // outside it.
    element& row = *page.row;
    bool is_set = false;
    for (auto _ : state) {
        row.set_attribute(html::attr::class_, (is_set = !is_set) ? u"high" : u"", page.view.get());
        page.show();
    }
}

void MoveOverRows(benchmark::State& state, const kind_of_list& kind) {
    long_list page(kind, state.range(0));
    int y = 0;
    for (auto _ : state) {
        // y goes 40, 0, 40 and so on, so the pointer jumps between heights 140 and 100 and the
        // hover moves with it.
        page.view->on_mouse(html::mouse_code::move, 0, 0, {30, 100 + (y = 40 - y)});
        page.show();
    }
}

// Put after a benchmark's registration, it adds both sizes to it. The argument arrives as
// state.range(0).
#define OF_ROWS ->ArgName("rows")->Arg(200)->Arg(20'000)->Unit(benchmark::kMicrosecond)
BENCHMARK_CAPTURE(AddRow, at_the_end_of_blocks, blocks, false) OF_ROWS;
BENCHMARK_CAPTURE(AddRow, at_the_end_of_items, items, false) OF_ROWS;
BENCHMARK_CAPTURE(AddRow, at_the_end_of_options, options, false) OF_ROWS;
BENCHMARK_CAPTURE(AddRow, at_the_end_of_a_table, rows, false) OF_ROWS;
BENCHMARK_CAPTURE(AddRow, amid_blocks, blocks, true) OF_ROWS;
BENCHMARK_CAPTURE(AddRow, amid_table_rows, rows, true) OF_ROWS;
BENCHMARK_CAPTURE(ChangeClass, high_among_blocks, blocks, u"high") OF_ROWS;
BENCHMARK_CAPTURE(ChangeClass, high_in_a_table, rows, u"high") OF_ROWS;
BENCHMARK_CAPTURE(ChangeClass, red_among_blocks, blocks, u"other") OF_ROWS;
BENCHMARK_CAPTURE(ShowChangedRow, among_blocks, blocks) OF_ROWS;
BENCHMARK_CAPTURE(ShowChangedRow, among_options, options) OF_ROWS;
BENCHMARK_CAPTURE(ShowChangedRow, in_a_table, rows) OF_ROWS;
BENCHMARK_CAPTURE(MoveOverRows, among_blocks, blocks) OF_ROWS;
BENCHMARK_CAPTURE(MoveOverRows, in_a_table, rows) OF_ROWS;

}  // namespace

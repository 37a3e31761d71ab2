// Tables of ten columns: the time for a cell must not grow with them.
#include "layout/layout_record.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

// The number is ((row * 37) % 1000) * column: row 30 gives 110, and its last cell 990. So the
// cells of a column differ in width, except for the first, which holds 0 in all rows.
std::string make_table(int64_t rows) {
    std::string markup = "<html><body><table>";
    for (int64_t row = 0; row < rows; ++row) {
        markup += "<tr>";
        for (int column = 0; column < 10; ++column) markup += "<td>cell " + std::to_string(row * 37 % 1000 * column);
    }
    return markup;
}

// Returns the view laid out. The caller has to close it, as both benchmarks do after their loops.
tool::handle<html::view> load_table(int64_t rows) {
    const std::string markup = make_table(rows);
    tool::handle<html::view> view = new html::view;
    view->on_size({1280, 800});
    view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    view->update();
    return view;
}

// Everything is measured again, as after a change of the window's font.
void LayOutTable(benchmark::State& state) {
    tool::handle<html::view> view = load_table(state.range(0));
    for (auto _ : state) {
        // Marks each element, not just the table, or results kept further down could be used
        // again.
        for (const tool::handle<html::element>& e : view->root()->select_all(u"*")) e->invalidate_layout();
        view->root()->invalidate_layout();
        view->update();
    }
    // Counts cells, ten to a row: 500 rows make 5000 items per iteration. The rate should
    // therefore stay level from 50 rows to 5000.
    state.SetItemsProcessed(state.iterations() * state.range(0) * 10);
    view->close();
}
BENCHMARK(LayOutTable)->Arg(50)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

void ChangeCell(benchmark::State& state) {
    tool::handle<html::view> view = load_table(state.range(0));
    tool::handle<html::element> cell = view->root()->select_first(u"td");
    bool is_high = false;
    for (auto _ : state) {
        // The height alternates between 30 and 40 pixels, beginning with 30, so each update finds
        // the first row changed.
        cell->set_attribute(html::attr::style, (is_high = !is_high) ? u"height:30px" : u"height:40px", view.get());
        view->update();
    }
    view->close();
}
BENCHMARK(ChangeCell)->Arg(50)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

}  // namespace

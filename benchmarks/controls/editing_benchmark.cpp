// A letter typed at the end of a paragraph of an editor, before anything is laid out.
#include "controls/editor/core/text_actions.h"
#include "tests/controls/editor/random_edits.h"

#include <benchmark/benchmark.h>

namespace {

void InsertLetter(benchmark::State& state) {
    std::string markup = "<p>";
    while (int64_t(markup.size()) < state.range(0)) markup += "seven words ";
    tests::laid_out_page page(markup + "x</p>");
    tests::plain_editor editor(*page.find(u"body"));
    html::node& text = *page.find(u"p")->children()[0];
    for (auto _ : state) {
        html::behavior::range_action entry(editor, u"insert text");
        html::behavior::insert_text(*page.view, entry, text.end_position(), u"x");
        entry.revert_to(*page.view, 0);
    }
}

BENCHMARK(InsertLetter)->Arg(100)->Arg(100'000);

}  // namespace

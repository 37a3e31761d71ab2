// A letter typed at the end of a paragraph of an editor, before anything is laid out; all paragraphs made bold.
#include "controls/editor/commands/span_formatting.h"
#include "controls/editor/core/text_actions.h"
#include "tests/controls/editor/random_edits.h"

#include <benchmark/benchmark.h>

namespace {

void InsertLetter(benchmark::State& state) {
    // Grows by 12 characters at a time until the wanted length is reached: for 100, from 3 to 111.
    std::string markup = "<p>";
    while (int64_t(markup.size()) < state.range(0)) markup += "seven words ";
    tests::laid_out_page page(markup + "x</p>");
    tests::plain_editor editor(*page.find(u"body"));
    html::node& text = *page.find(u"p")->children()[0];
    for (auto _ : state) {
        html::behavior::range_action entry(editor, u"insert text");
        // The end of the text is asked for in each round. Reverting the entry to 0 then takes the
        // letter out again, so that the paragraph doesn't grow with the iterations.
        html::behavior::insert_text(*page.view, entry, text.end_position(), u"x");
        entry.revert_to(*page.view, 0);
    }
}

// Only the transaction is timed. Undoing it and updating the view happen while the clock stands,
// and give each iteration the same paragraphs without bold, already laid out.
void MakeAllBold(benchmark::State& state) {
    std::string markup;
    for (int i = 0; i < state.range(0); ++i) markup += "<p>Seven words stand in <i>each</i> of these paragraphs.</p>";
    tests::laid_out_page page(markup);
    tests::plain_editor editor(*page.find(u"body"));
    // The range runs from the start to the end of the editor's root, and so spans all paragraphs.
    const html::element& all = *editor.root();
    for (auto _ : state) {
        editor.history.run_transaction(*page.view, u"apply span", [&](html::behavior::range_action& entry) {
            return apply_span(*page.view, editor, entry, {all.start_position(), all.end_position()}, html::tag::b);
        });
        state.PauseTiming();
        editor.history.undo(*page.view);
        page.view->update();
        state.ResumeTiming();
    }
}

BENCHMARK(InsertLetter)->Arg(100)->Arg(100'000);
BENCHMARK(MakeAllBold)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}  // namespace

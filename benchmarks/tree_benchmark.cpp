// What the tree does for each element, on small and large documents: the time for one item must not grow with them.
#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/text_convert.h"

#include <benchmark/benchmark.h>

namespace {

using namespace html;
using tool::handle;

// Ten children on each level, alternately .a and .b, until there are enough.
handle<element> make_page(int64_t count) {
    handle<element> root = new document("");
    // A queue of elements still to be given children. With 1,000 elements the root gets 10, those
    // get 100, and the first 89 of these get the other 890.
    tool::array<handle<element>> open = {root};
    for (int next = 0; count > 0; ++next) {
        // A handle of its own, not a reference into the array, since push may move the elements
        // while the parent is in use.
        handle<element> parent = open[next];
        for (int i = 0; i < 10 && count > 0; ++i, --count) {
            handle<element> child = new element(i % 2 ? tag::div : tag::p);
            child->set_attribute(attr::class_, i % 3 ? u"a" : u"b c");
            // Children 0, 3, 6 and 9 get "b c", the others "a".
            child->set_attribute(attr::id, tool::widen_ascii("e" + std::to_string(count)));
            parent->append_child(child);
            open.push(child);
        }
    }
    return root;
}

handle<element> make_list(int64_t count) {
    handle<element> list = new element(tag::ul);
    while (count--) list->append_child(new element(tag::li));
    return list;
}

// Counts the element itself too, so a page made with 1,000 gives 1,001. The recursion goes as deep
// as the tree.
int walk(const element& e) {
    int count = 1;
    for (element* child = e.first_element(); child; child = child->next_element()) count += walk(*child);
    return count;
}

// Suits only work that handles range(0) items in each round, as that number is what the rate is
// based on.
template <class Work>
void measure(benchmark::State& state, Work&& work) {
    for (auto _ : state) work();
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void BuildPage(benchmark::State& state) {
    measure(state, [&] { benchmark::DoNotOptimize(make_page(state.range(0))); });
}

void FindById(benchmark::State& state) {
    handle<element> page = make_page(state.range(0));
    tool::array<tool::ustring> ids;
    // The ids are gathered beforehand, so reading attributes is not part of the measured time.
    // Four in ten elements qualify.
    for (const auto& e : page->select_all(u".b")) ids.push(e->get_attribute(attr::id));
    int i = 0;
    for (auto _ : state) benchmark::DoNotOptimize(page->get_document()->find_by_id(ids[i++ % ids.size()]));
    // One search is one item, whatever the size of the page.
    state.SetItemsProcessed(state.iterations());
}

void Walk(benchmark::State& state) {
    handle<element> page = make_page(state.range(0));
    measure(state, [&] { benchmark::DoNotOptimize(walk(*page)); });
}

void Match(benchmark::State& state) {
    handle<element> page = make_page(state.range(0));
    tool::array<handle<element>> all = page->select_all(u"*");
    // Parsed once, outside the loop. Of the four children with class c only the first can match,
    // so most elements are turned down.
    handle<style_def> selector = parse_selector_list(u".a .b > .c:first-child")[0];
    measure(state, [&] {
        for (const auto& e : all) benchmark::DoNotOptimize(e->matches(*selector));
    });
}

void ClearList(benchmark::State& state) {
    for (auto _ : state) {
        // Making the list is left out of the time, which covers only taking it apart.
        state.PauseTiming();
        handle<element> list = make_list(state.range(0));
        state.ResumeTiming();
        while (list->has_children()) list->children()[0]->remove();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void RemoveWhileWalking(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        handle<element> list = make_list(state.range(0));
        state.ResumeTiming();
        for (handle<node> n = list->children()[0], next; n; n = next) {
            // Taken before n may be removed, because a removed node no longer leads to the rest of
            // the list. The handle keeps n alive until the step is over.
            next = n->next_sibling();
            // The index is asked for between removals, when the positions of the later items have
            // just shifted.
            if (n->index() % 2) n->remove();
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void InsertAtFront(benchmark::State& state) {
    measure(state, [&] {
        handle<element> list = new element(tag::ul);
        // Each new item goes before all the others, the worst place for a list that has to move or
        // renumber what follows.
        for (int64_t i = state.range(0); i > 0; --i) list->insert_child(0, new element(tag::li));
        benchmark::DoNotOptimize(list->element_count());
    });
}

BENCHMARK(BuildPage)->Arg(1'000)->Arg(100'000);
BENCHMARK(FindById)->Arg(1'000)->Arg(100'000);
BENCHMARK(Walk)->Arg(1'000)->Arg(100'000);
BENCHMARK(Match)->Arg(1'000)->Arg(100'000);
BENCHMARK(ClearList)->Arg(1'000)->Arg(100'000);
BENCHMARK(RemoveWhileWalking)->Arg(1'000)->Arg(100'000);
BENCHMARK(InsertAtFront)->Arg(1'000)->Arg(100'000);

}  // namespace

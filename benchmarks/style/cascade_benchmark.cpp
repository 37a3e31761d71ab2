// How long the styles of a page take with Bootstrap's 2,843 rules, and those that one change asks for.
#include "dom/document.h"
#include "style/matched_rules.h"
#include "style/style_bag.h"
#include "view/view.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <iterator>

namespace {

std::string read_file(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

tool::handle<html::view> open_page(int copies) {
    std::string markup = "<style>" + read_file(WEB_SHEETS "/dist/css/bootstrap.css") + "</style>";
    for (int i = 0; i < copies; ++i) markup += read_file(SOURCE_FOLDER "/tests/style/components.html");
    tool::handle<html::view> view = new html::view;
    view->on_size({1280, 800});
    view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    view->update();
    return view;
}

// Which rules match each element. Without the index, every rule is tried.
void FindRules(benchmark::State& state) {
    tool::handle<html::view> view = open_page(10);
    html::document& page = *view->root();
    page.styles().make_index(state.range(0));
    auto all = page.select_all(u"*");
    for (auto _ : state) {
        for (const auto& e : all) {
            html::matched_rules rules;
            benchmark::DoNotOptimize(page.styles().collect_matching_rules(page, *e, rules));
        }
    }
    state.SetItemsProcessed(state.iterations() * all.size());
    view->close();
}
BENCHMARK(FindRules)->ArgName("index")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// The same, and what they say applied.
void ResolveStyles(benchmark::State& state) {
    tool::handle<html::view> view = open_page(10);
    html::document& page = *view->root();
    page.styles().make_index(state.range(0));
    auto all = page.select_all(u"*");
    for (auto _ : state) {
        page.reset_subtree_style();
        for (const auto& e : all) benchmark::DoNotOptimize(&e->used_style(*view));
    }
    state.SetItemsProcessed(state.iterations() * all.size());
    view->close();
}
BENCHMARK(ResolveStyles)->ArgName("index")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// In a page of more than 10,000 elements, one gets a class and loses it again.
void ChangeOneClass(benchmark::State& state) {
    tool::handle<html::view> view = open_page(75);
    auto all = view->root()->select_all(u"*");
    tool::handle<html::element> e = all[all.size() / 2];
    while (e->first_element()) e = e->first_element();
    bool on = false;
    for (auto _ : state) {
        e->set_attribute(html::attr::class_, (on = !on) ? u"text-danger" : u"text-primary", view.get());
        benchmark::DoNotOptimize(&e->used_style(*view));
    }
    state.counters["elements"] = double(all.size());
    view->close();
}
BENCHMARK(ChangeOneClass)->Unit(benchmark::kMicrosecond);

// Each paragraph asks for all before it and above it: four times as many take four times as long.
void StyleLongList(benchmark::State& state) {
    std::string markup = "<style>p:hover ~ p, p:empty ~ p, p:has(b:hover) ~ p, div:has(u) p { color: red }</style>";
    for (int depth = 0; depth < 100; ++depth) markup += "<div>";
    for (int i = 0; i < state.range(0); ++i) markup += "<p>x</p>";
    tool::handle<html::view> view = new html::view;
    view->on_size({1280, 800});
    view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, "");
    for (auto _ : state) {
        view->root()->reset_subtree_style();
        view->request_restyle(*view->root());
        view->update();
    }
    view->close();
}
BENCHMARK(StyleLongList)->Arg(2000)->Arg(8000)->Unit(benchmark::kMillisecond);

}  // namespace

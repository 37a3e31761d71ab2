// Reading and writing a page of 1 MB. With libgumbo-dev installed, another parser reads the same page beside it.
#include "dom/markup.h"

#include <benchmark/benchmark.h>

#include <string>

#if __has_include(<gumbo.h>)
#include <gumbo.h>
#endif

namespace {

// Builds one page of just over 1,000,000 bytes in memory, then times parsing it into a document
// and writing a parsed document back as markup. The page is made once, before main runs, and the
// benchmarks only read it, so both parsers get the same bytes. The rates are all worked out from
// the size of that page.
std::string make_page() {
    std::string page =
        "<!DOCTYPE html><html lang=en><head><meta charset=utf-8><title>News &amp; notes</title></head><body>\n";
    // The size is tested before an article is appended, so the page ends a little above the limit
    // and its last article is whole.
    for (int i = 0; page.size() < 1'000'000; ++i) {
        std::string n = std::to_string(i);
        page +=
            "<article class=\"entry entry-wide\" id=\"entry-" + n + "\">\n  <h2><a href=\"/notes/" + n +
            "?from=index&amp;page=2\" title='Entry'>Entry number " + n +
            "</a></h2>\n"
            "  <p>Some <b>bold</b> and <em>stressed</em> words, an&nbsp;entity &eacute; or two, and a sentence that "
            "goes on for a while, as sentences do in articles that people write for each other.\n"
            "  <ul><li>First<li class=done>Second with <code>a &lt; b</code></ul>\n"
            "  <table><tr><td>1</td><td>22</td></tr><tr><td colspan=2>\xC3\xBC\xC3\xB6\xC3\xA4</table>\n</article>\n";
    }
    return page + "</body></html>";
}

const std::string page = make_page();

// The result points into page and owns nothing, which holds because page lives until the process
// ends.
tool::bytes page_bytes() { return {reinterpret_cast<const tool::byte*>(page.data()), page.size()}; }

tool::handle<html::document> read_page() {
    tool::handle<html::document> document = new html::document("http://host/page.html");
    parse_markup(*document, page_bytes(), {"http://host/page.html"});
    return document;
}

void ReadMarkup(benchmark::State& state) {
    for (auto _ : state) {
        tool::handle<html::document> document = read_page();
        state.PauseTiming();
        // The handle is dropped while the clock stands still. Left to the end of the block, its
        // release would be counted as reading.
        document.reset();
        state.ResumeTiming();
    }
    state.SetBytesProcessed(int64_t(state.iterations()) * int64_t(page.size()));
}
BENCHMARK(ReadMarkup)->Unit(benchmark::kMillisecond);

#if __has_include(<gumbo.h>)
void ReadMarkupWithGumbo(benchmark::State& state) {
    for (auto _ : state) {
        GumboOutput* output = gumbo_parse_with_options(&kGumboDefaultOptions, page.data(), page.size());
        state.PauseTiming();
        // The tree is destroyed outside the measured time here too, so both parsers are charged
        // for parsing alone.
        gumbo_destroy_output(&kGumboDefaultOptions, output);
        state.ResumeTiming();
    }
    state.SetBytesProcessed(int64_t(state.iterations()) * int64_t(page.size()));
}
BENCHMARK(ReadMarkupWithGumbo)->Unit(benchmark::kMillisecond);
#endif

void WriteMarkup(benchmark::State& state) {
    tool::handle<html::document> document = read_page();
    for (auto _ : state) benchmark::DoNotOptimize(outer_markup(*document));
    // Counts the bytes of the page that was read, not the length of the markup written.
    state.SetBytesProcessed(int64_t(state.iterations()) * int64_t(page.size()));
}
BENCHMARK(WriteMarkup)->Unit(benchmark::kMillisecond);

}  // namespace

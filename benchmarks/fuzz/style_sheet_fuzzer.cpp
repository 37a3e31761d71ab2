// Any text may be a style sheet, and what it declares reaches a style. benchmarks/CMakeLists.txt says how to build it.
//   build/fuzz/bin/style_sheet_fuzzer -max_total_time=600 -max_len=4096 build/corpus/sheets $WEB_SHEETS
#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "platform/system_services.h"
#include "style/evaluation_context.h"
#include "view/view.h"

namespace {

// The page has no view, so that nothing is loaded for it.
struct surroundings {
    surroundings() { platform::set_system(&services); }
    platform::fixed_services services;
    tool::handle<html::view> view = new html::view;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace html;
    static surroundings& around = *new surroundings;
    tool::array<char16_t> text;
    tool::utf8::decode({data, size}, text);

    tool::handle<document> page = new document("http://h/");
    tool::handle<element> e = new element(tag::div);
    page->append_child(e);
    sheet_source source;
    source.url = "http://h/s.css";
    parse_style_sheet(page->styles(), *page, source, text);
    style s;
    element_context context(around.view.get(), page.get(), *e, &s);
    for (const tool::handle<style_def>& rule : page->styles().rules()) {
        for (bool important : {false, true}) rule->declarations->apply_variables(context, s, important);
        rule->declarations->apply(context, s, merge_parts::all, false);
    }
    s.definition();
    s.inherit_from(*around.view, *e, style());

    style_prop_list list;
    parse_style_declarations(list, page.get(), source.url, text);
    parse_selector_list(text);
    return 0;
}

// A style that declarations are applied to, and what it reads back.
#pragma once

#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "platform/system_services.h"
#include "style/evaluation_context.h"
#include "view/view.h"

#include <gtest/gtest.h>

namespace html {

inline std::string text_of(const tool::value& v) {
    using tool::value;
    if (v.is(value::kind::enumeration) && v.to_string().is_empty()) return std::to_string(v.units());  // several flags
    if (!v.is(value::kind::array)) return std::string(tool::utf8::from_wchars(v.to_css_string()).view());
    std::string text = "[";
    for (const value& item : v.style_items()) text += (text.size() > 1 ? " " : "") + text_of(item);
    return text + "]";
}

class AppliedProperties : public testing::Test {
protected:
    AppliedProperties() {
        platform::set_system(&services);
        v = new view;
        page = new document("http://h/");
        e = new element(tag::div);
        page->append_child(e);
    }
    ~AppliedProperties() override { platform::set_system(nullptr); }

    // All that the style has then, as it reads back.
    std::string applied(const std::string& declarations, style& s) {
        tool::handle<style_prop_list> list = new style_prop_list;
        parse_style_declarations(*list, page.get(), "http://h/", tool::utf8::to_wide_string(tool::chars(declarations)));
        element_context context(v.get(), page.get(), *e, &s);
        list->apply_variables(context, s, false);
        list->apply(context, s, merge_parts::all, false);
        std::string text;
        s.for_each_property([&](const tool::string& name, const tool::value& v) {
            text += std::string(text.empty() ? "" : "; ") + std::string(name.view()) + ": " + text_of(v);
        });
        return text;
    }
    std::string applied(const std::string& declarations) {
        style s;
        return applied(declarations, s);
    }

    platform::fixed_services services;
    tool::handle<view> v;
    tool::handle<document> page;
    tool::handle<element> e;
};

}  // namespace html

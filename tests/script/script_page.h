// A page with scripts in a view without a window, and what it says.
#pragma once

#include "foundation/dispatch.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "script/host_calls.h"
#include "script/script_view.h"
#include "source_folder.h"

#include <gtest/gtest.h>

namespace tests {

class script_page final : html::debug_output {
public:
    // Without markup, it is that of the file. Addresses are relative to tests/script/site.
    explicit script_page(std::string_view markup = "<body>", const char* address = "page.html",
                         tool::handle<qjs::xview> shown_in = new qjs::xview)
        : view(std::move(shown_in)) {
        html::set_process_debug_output(this);
        view->on_size({300, 200});
        const tool::string url = tool::url::combine(site, address);
        if (markup.empty())
            view->load_url(url);
        else
            view->load_markup({reinterpret_cast<const tool::byte*>(markup.data()), markup.size()}, url);
    }
    ~script_page() override {
        view->close();
        html::set_process_debug_output(nullptr);
    }

    // Updates until nothing is left to do, or for that long.
    void settle(int milliseconds = 2000) {
        const int64_t deadline = tool::async::clock_ms() + milliseconds;
        while (view->update() || (view->next_due_ms() >= 0 && tool::async::clock_ms() < deadline))
            view->dispatch().wait(10);
    }
    // What a text gives, as text.
    std::string eval(const char* text) {
        tool::value answer;
        if (!qjs::eval_text(*view->root(), text, &answer)) return "no scripts here";
        return answer.to_string_utf8().c_str();
    }
    struct answer {
        const char *text, *gives;
    };
    // What each text gives, or what it throws.
    void expect(std::initializer_list<answer> answers) {
        for (const answer& a : answers) {
            const std::string text = std::string("try { ") + a.text + " } catch (e) { String(e) }";
            EXPECT_EQ(eval(text.c_str()), a.gives) << a.text;
        }
    }
    // With the names of the site's files alone.
    std::string take_messages() {
        for (size_t at; (at = said_.find(site)) != std::string::npos;) said_.erase(at, std::size(site) - 1);
        return std::exchange(said_, {});
    }

    const tool::handle<qjs::xview> view;

private:
    static constexpr char site[] = "file://" SOURCE_FOLDER "/tests/script/site/";

    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        said_ += tool::utf8::from_wchars(text).view();
    }

    std::string said_;
};

}  // namespace tests

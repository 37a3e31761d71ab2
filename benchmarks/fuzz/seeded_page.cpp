// Shows component_changes.html, or one of its neighbours, which tell what they do, and prints what they say, until they
// have said something and have no element "busy".
//   ninja -C build/dev component_changes && build/dev/bin/component_changes [SEED]
//   ninja -C build/dev stored_changes && seq 100 | xargs -n 1 -P 2 build/dev/bin/stored_changes
#include "foundation/dispatch.h"
#include "foundation/text_convert.h"
#include "platform/engine_options.h"
#include "script/script_view.h"

#include <cstdio>

namespace {

struct printer final : html::debug_output {
    void message(html::debug_subsystem from, html::debug_severity, const tool::ustring& text) override {
        if (from != html::debug_subsystem::script) return;  // what random markup looks like is no news
        std::printf("%s", tool::utf8::from_wchars(text).c_str());
        std::fflush(stdout);
        has_said = true;
    }
    bool has_said = false;
};

}  // namespace

int main(int count, char** words) {
    platform::options().script_features = platform::engine_options::files;
    printer output;
    html::set_process_debug_output(&output);
    const tool::handle<qjs::xview> view = new qjs::xview;
    view->on_size({800, 600});
    view->load_url(tool::string("file://" PAGE "#") + (count > 1 ? words[1] : "1"));
    while (!output.has_said || view->root()->find_by_id(u"busy")) {
        if (!view->update()) view->dispatch().wait(10);
    }
    view->close();
    html::set_process_debug_output(nullptr);
}

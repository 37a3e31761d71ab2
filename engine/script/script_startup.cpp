/*
 * Runs the script elements of a page once its markup has been read. run_page_scripts lists them
 * first and then takes them one by one: inline text is evaluated at once, while a file is waited
 * for and holds up the scripts behind it. Both end in eval_in_page, which reports errors and
 * answers false, so a failing script doesn't stop the next one. The init script is shared by all
 * threads under a lock, and trusted pages alone run it.
 */
#include "script/script_startup.h"

#include "css/media_condition.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "net/request.h"
#include "script/context_parts.h"
#include "script/events/window_events.h"
#include "script/script_files.h"
#include "script/script_runtime.h"
#include "view/page_rights.h"
#include "view/view.h"

#include <mutex>

namespace qjs {

namespace {

std::mutex init_script_lock;
tool::string init_script;

enum class script_kind { none, classic, module };

// No type attribute means a classic script. A type other than the two below, such as
// application/json, gives none, and find_scripts then leaves the element out as mere data.
script_kind kind_of(const html::element& e) {
    if (!e.has_attribute(html::attr::type)) return script_kind::classic;
    const tool::wchars type = e.get_attribute(html::attr::type);
    return type == u"module"            ? script_kind::module
           : type == u"text/javascript" ? script_kind::classic
                                        : script_kind::none;
}

// A missing or blank media attribute fits every medium. The line number only places the condition
// in its source; it is 1 where the element has no extras.
bool is_for_this_medium(const html::element& e, html::document& page) {
    const tool::ustring& media = e.get_attribute(html::attr::media);
    if (media.to_slice().trim().is_empty()) return true;
    const int line = e.extras_if_any() ? e.extras_if_any()->source_line : 1;
    return html::media_condition(media, nullptr, nullptr, page.url().source, line).evaluate_alone(page);
}

// Asked for when the tag was read (document::request_script).
tool::handle<html::request> requested_file(const html::element& e, const tool::string& url) {
    // Null is an ordinary answer: run_script_element then loads the file itself. The address is
    // compared because src may have changed since the tag was read.
    if (!e.extras_if_any()) return nullptr;
    for (const tool::handle<tool::resource>& r : e.extras_if_any()->resources) {
        auto* load = tool::as<html::request>(r.get());
        if (load && load->type == html::request::data_type::script && load->url == url) return load;
    }
    return nullptr;
}

void run_script_element(html::view& v, html::document& page, html::element& e) {
    const bool is_module = kind_of(e) == script_kind::module;
    if (!is_for_this_medium(e, page)) return;
    const tool::handle<context> c = context::of(page);
    const tool::string url = e.get_url_attribute(html::attr::src);
    if (url.is_empty()) {
        // Reached only without a src: an element with both runs its file, and its text is ignored.
        const html::node* text = e.first_content_child();
        const int line = e.extras_if_any() ? e.extras_if_any()->source_line : 1;
        if (text) eval_in_page(*c, tool::utf8::from_wchars(text->chars()), page.url().source, is_module, line);
        return;
    }
    // begin claims the address for this page. Of two elements with the same src, the first gets
    // true and goes on, and the second stops here.
    if ((is_module && c->parts().files.is_imported(url)) || !c->parts().files.begin(url)) return;  // it has run
    tool::handle<html::request> load = requested_file(e, url);
    if (load)
        wait_for(v, *load);
    else
        load = load_script_file(*c, url);
    load->set_consumed();
    if (c->is_closed()) return;  // meanwhile, by the host
    // A file that didn't arrive gives its claim back, so a later element with the same address can
    // try again.
    if (has_arrived(*load, is_module))
        eval_in_page(*c, script_text(*load), url, is_module);
    else
        c->parts().files.forget(url);
}

// What scripts have left on the document for this moment.
void call_ready(context& page) {
    // Reading the property can itself run a getter that throws, so this happens inside reported,
    // too. Anything but a function is passed over.
    reported(page, [&] {
        const hvalue self = page.document_object();
        const hvalue ready(JS_GetPropertyStr(page, self.get(), "ready"));
        if (JS_IsException(ready.get())) throw exec_exception();
        if (JS_IsFunction(page, ready.get())) page.call(ready.get(), self.get());
    });
}

using elements = std::vector<tool::handle<html::element>>;

// Those that stand in the page now, whatever the first ones make of it.
elements find_scripts(html::document& page) {
    // The handles keep elements alive that an earlier script removes from the page. Documents
    // inside this one are skipped, since each gets its own call when its markup has been read.
    elements scripts;
    html::element_walker walk(page);
    while (html::element* e = walk.next()) {
        if (e->is_document() || html::is_editor(*e))  // what people edit stays a text
            walk.skip_content();
        else if (e->tag == html::tag::script && kind_of(*e) != script_kind::none && !html::is_quoted(*e))
            scripts.emplace_back(e);
    }
    return scripts;
}

bool has_init_script() {
    std::lock_guard guard(init_script_lock);
    return !init_script.is_empty();
}

}  // namespace

void run_page_scripts(html::view& v, html::document& page) {
    if (!page.scripts_enabled) return;
    // Scripts may drop the last other handle to their page while this function still uses it.
    const tool::handle<html::document> keep(&page);
    const elements scripts = find_scripts(page);
    if (!html::runs_scripts(page)) {
        if (!scripts.empty())
            html::debug_printf(html::debug_subsystem::script, html::debug_severity::ignored,
                               "the scripts of %s don't run: it is in a sandbox without \"allow-scripts\"\n",
                               page.url().to_printable());
        return;
    }
    // Makes the context even if the page has no script elements, as the init script needs one to
    // run in.
    if (has_init_script() && html::is_trusted(&page)) context::of(page);
    for (const tool::handle<html::element>& e : scripts) {
        if (v.is_closing() || page.load_state == html::document::progress::unloaded) return;
        run_script_element(v, page, *e);
    }
    // Null if nothing has made a context so far; such a page still gets listen_for_body, but a
    // closed one doesn't. The closed state is asked for again at each step, because the step
    // before may have run scripts.
    const tool::handle<context> c = context::existing(page);
    if (c) style_bound_scripts::apply_to_page(*c);
    if (c && !c->is_closed()) call_ready(*c);
    if (!c || !c->is_closed()) listen_for_body(page);
}

void set_init_script(tool::string text) {
    std::lock_guard guard(init_script_lock);
    init_script = std::move(text);
}

// It is for the program's pages, and may tell or do what strangers shouldn't.
void run_init_script(context& c) {
    if (!c.is_trusted()) return;
    // The text is copied and the lock released before it runs. The mutex isn't recursive: a script
    // that led back to has_init_script or set_init_script on this thread would otherwise block
    // forever.
    std::unique_lock guard(init_script_lock);
    const tool::string text = init_script;
    guard.unlock();
    if (!text.is_empty()) eval_in_page(c, text, "fenlow:init", true);
}

bool eval_in_page(const xcontext& c, const tool::string& text, const tool::string& url, bool is_module,
                  int first_line) {
    auto run = [&] {
        const hvalue result = c.eval(text, url, is_module ? JS_EVAL_TYPE_MODULE : JS_EVAL_TYPE_GLOBAL, first_line);
        // A module that fails may return a rejected promise instead of throwing; this turns it
        // into an exception that reported can see.
        if (is_module) c.throw_if_rejected(result.get());
    };
    return reported(c, run, dropped_nodes::may_end);
}

}  // namespace qjs

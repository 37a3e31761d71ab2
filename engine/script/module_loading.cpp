#include "script/module_loading.h"

#include "dom/early_files.h"
#include "dom/module_addresses.h"
#include "dom/page_changes.h"
#include "foundation/dispatch.h"
#include "foundation/scope.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "platform/desktop/desktop_application.h"
#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/scalar_conversion.h"
#include "script/script_files.h"
#include "script/script_runtime.h"
#include "view/awaited_files.h"
#include "view/page_rights.h"
#include "view/posted_work.h"
#include "view/strangers_work.h"
#include "view/view.h"

namespace qjs {

namespace {

// ---- From names to addresses

tool::string folder_of(const tool::string& address) {
    const std::string_view text = address.view();
    return tool::chars(text.substr(0, text.rfind('/') + 1).empty() ? text : text.substr(0, text.rfind('/') + 1));
}

tool::string page_address(const xcontext& c) {
    return c.document() ? c.document()->resolution_url().source : tool::string();
}

// The frame element that shows the page may have a resolver of its own.
context* page_around(const xcontext& c) {
    html::document* page = c.document();
    html::element* host = !page ? nullptr : c.page().is_sandboxed() ? page->host_element() : html::frame_of(*page);
    const bool is_heard = host && html::may_direct(host->get_document(), *page);
    return is_heard ? context::existing(*host->get_document()) : nullptr;
}
hvalue resolver_of_frame(const xcontext& around, const html::document& page) {
    return around.get(hvalue(wrap_node(around, html::frame_of(page))).get(), name::resolveModuleUrl);
}

// What the resolvers make of the name; the name itself when they have nothing to say, and nothing when one fails.
tool::string resolved_by_scripts(const xcontext& c, const tool::string& base, const tool::string& name) {
    tool::string found = name;
    auto ask = [&](const xcontext& home, const hvalue& resolver) {
        if (!JS_IsFunction(home, resolver.get())) return false;
        const hvalue answer =
            home.call(resolver.get(), JS_UNDEFINED,
                      {hvalue(make_string_utf8(home, name)), hvalue(make_string_utf8(home, folder_of(page_address(c)))),
                       hvalue(make_string_utf8(home, folder_of(base)))});
        if (JS_IsString(answer.get())) found = to_string(home, answer.get());
        return bool(JS_IsString(answer.get()));
    };
    bool is_found = false;
    const context* outer = page_around(c);
    const bool ok =
        (!outer || reported(*outer, [&] { is_found = ask(*outer, resolver_of_frame(*outer, *c.document())); })) &&
        (is_found || reported(c, [&] { ask(c, c.page().module_url_resolver()); }));
    return ok ? found : tool::string();
}

// Resolvers are asked once for each import, also where its file is fetched before.
std::string import_key(const tool::string& base, const tool::string& name) {
    return std::string(base.view()) + '\n' + name.c_str();
}

tool::string resolve_early(const xcontext& c, const tool::string& base, const tool::string& name) {
    const std::string key = import_key(base, name);
    const auto& known = c.page().parts().names_resolved_early;
    if (const auto found = known.find(key); found != known.end()) return found->second;
    const tool::string address = resolved_by_scripts(c, base, name);  // which may close the page
    return c.page().parts().names_resolved_early[key] = address;
}

tool::string resolve(const xcontext& c, const tool::string& base, const tool::string& name) {
    const auto early = c.page().parts().names_resolved_early.extract(import_key(base, name));
    return early ? early.mapped() : resolved_by_scripts(c, base, name);
}

tool::string find_package(const xcontext& c, const tool::string& name) {
    const tool::string folder = tool::url::combine(page_address(c), html::package_folder(name));
    const tool::handle<html::request> description =
        load_script_file(c, folder + "package.json", true, html::request::data_type::data);
    return html::first_module_of_package(
        folder, has_arrived(*description) ? tool::utf8::to_wide_string(script_text(*description)) : tool::ustring());
}

tool::string module_address(const xcontext& c, const tool::string& base, const tool::string& wanted) {
    const tool::string name = resolve(c, base, wanted);
    if (name.is_empty()) return name;
    if (html::has_path(name)) return html::find_module(base, name);
    return name[0] == '@' ? name : find_package(c, name);
}

char* normalize(JSContext* context, const char* base, const char* name, void*) {
    char* copy = nullptr;
    guarded(context, [&] {
        const tool::string place = xcontext(context).page().parts().files.place_of(base);
        const tool::string address = module_address(context, place, name);
        if (!address.is_empty()) copy = js_strndup(context, address.c_str(), size_t(address.length()));
        return address.is_empty() ? JS_ThrowReferenceError(context, "Unknown module '%s'", name) : JS_UNDEFINED;
    });
    return copy;
}

// ---- From addresses to modules

JSModuleDef* load(JSContext* context, const char* name, void*) {
    JSModuleDef* module = nullptr;
    guarded(context, [&] {
        if (name[0] == '@') return JS_ThrowReferenceError(context, "Unknown built-in module '%s'", name);
        const tool::handle<html::request> file = load_script_file(context, name, true);
        if (file->status == html::request::withheld)
            return JS_ThrowTypeError(context, "'%s' isn't called a script, or not for this page", name);
        if (!has_arrived(*file, true)) return JS_ThrowReferenceError(context, "Unknown module '%s'", name);
        xcontext(context).page().parts().files.note_place(name, file->get_final_url());
        const tool::string text = script_text(*file);
        script_call_scope scope(xcontext(context).view());
        const hvalue compiled(script_eval(context, text.c_str(), size_t(text.length()), name,
                                          JS_EVAL_TYPE_MODULE | JS_EVAL_FLAG_COMPILE_ONLY, 1));
        // The context keeps what it has loaded.
        if (JS_IsException(compiled.get())) return JS_UNDEFINED;
        module = static_cast<JSModuleDef*>(JS_VALUE_GET_PTR(compiled.get()));
        xcontext(context).page().parts().files.note_import(name);
        return JS_UNDEFINED;
    });
    return module;
}

// What import() wants of a server is fetched while everything else goes on. For the modules that a page names in its
// markup, resolvers are asked when these run, and their files are waited for: it is the scripts before them that bring
// the resolvers, and none can run while the markup is read.
int import_waits(JSContext* context, JSJobFunc* job, JSValueConst* arguments) {
    const xcontext c(context);
    html::document* const page = c.document();
    if (!page || !JS_IsString(arguments[2]) || !JS_IsString(arguments[3])) return 0;
    page->early().resolve_name = [self = tool::weak_handle<html::document>(page)](const auto& base, const auto& name) {
        const tool::handle<html::document> page = self.lock();
        const tool::handle<qjs::context> c = page ? qjs::context::existing(*page) : nullptr;
        return c && !c->is_closed() ? resolve_early(xcontext(*c), base, name) : name;
    };
    page->early().ask_for_module(to_string(c, arguments[2]), to_string(c, arguments[3]));
    if (!page->early().is_waiting()) return 0;
    auto& late = c.page().parts().late_imports;
    late.push_back({hvalue::hold(arguments[0]), hvalue::hold(arguments[1]), hvalue::hold(arguments[2]),
                    hvalue::hold(arguments[3])});
    if (late.size() > 1) return 1;
    page->early().when_all_are_there([self = tool::weak_handle<html::document>(page), job] {
        const tool::handle<html::document> page = self.lock();
        const tool::handle<qjs::context> c = page ? qjs::context::existing(*page) : nullptr;
        if (!c || c->is_closed()) return;
        for (const auto& import : std::exchange(c->parts().late_imports, {})) {
            JSValueConst values[] = {import[0].get(), import[1].get(), import[2].get(), import[3].get()};
            JS_EnqueueJob(*c, job, int(std::size(values)), values);
        }
        xcontext(*c).request_pending_jobs();
    });
    return 1;
}

// Resolvers are scripts, too; but one module is loaded at a time.
void refuse_within_load(const xcontext& c) {
    if (c.runtime().loading_modules) throw om::error("a module resolver can't load modules");
}

// ---- Modules that wait

bool is_settled(const xcontext& c, JSValueConst promise) { return JS_PromiseState(c, promise) != JS_PROMISE_PENDING; }

// Whoever loads a page on paper prints it at once, and others could show another one there meanwhile. Nor does a
// function of the program, which has called a stranger, expect its own timers in between.
bool waits_alone(const xcontext& c, const html::view& v) {
    return v.is_print_view() || (!c.page().is_trusted() && script_runs_at(engine_runtime()));
}

void go_on_alone(const xcontext& c, html::view& v) {
    constexpr int a_moment_ms = 1;
    const tool::auto_state alone(v.posted().waiting_scripts, v.posted().waiting_scripts + 1);
    v.dispatch().wait(a_moment_ms);
    v.dispatch().pump();
    c.request_pending_jobs();  // last: whoever waits ends when nothing else is left
    v.update();
}

// Lets everything else of the view go on meanwhile: anything may settle the promise. Ends early when nothing is left
// that might. Programs may wait as long as they like: they have no user yet.
void wait_until_settled(const xcontext& c, JSValueConst promise) {
    const html::patient_wait patience(!c.page().is_trusted());
    const int64_t deadline = c.page().is_bootstrap() ? INT64_MAX : patience.deadline();
    const tool::handle<html::view> v = c.view();
    const tool::auto_state awaited(c.runtime().awaited_promise, JS_VALUE_GET_PTR(promise));
    const bool is_alone = v && waits_alone(c, *v);
    const bool has_jobs_of_others = is_alone && c.page().is_trusted();
    while (!is_settled(c, promise)) {
        if (!has_jobs_of_others && c.runtime().has_jobs()) {
            c.runtime().run_jobs();
            continue;
        }
        const int64_t left = deadline - tool::async::clock_ms();
        if (left <= 0 || (v && v->is_closing()) || !expects_anything(c)) return;
        if (!v) {
            xwing::application::instance().run_once(deadline);
            continue;
        }
        if (is_alone) {
            go_on_alone(c, *v);
            continue;
        }
        v->dispatch().wait(v->next_due_ms() ? int(left) : 0);  // what is ready may have woken it before
        v->update();
    }
}

}  // namespace

bool expects_anything(const xcontext& c) {
    const tool::async::dispatch* of_page = c.dispatch();
    if (!of_page) return false;
    const tool::async::dispatch& loop = c.view() ? c.view()->dispatch() : *of_page;
    auto is_any = [](tool::async::entity&) { return true; };
    return loop.next_due_ms() >= 0 || loop.find_entity(is_any) || of_page->find_entity(is_any) ||
           (c.document() && c.document()->is_loading()) || (c.view() && html::awaits_answers(*c.view()));
}

void install_module_loader(JSRuntime* engine) {
    JS_SetModuleLoaderFunc(engine, normalize, load, nullptr);
    static_cast<ScriptRuntime*>(JS_GetRuntimeOpaque(engine))->import_waits = import_waits;
}

hvalue import_from(const xcontext& c, const tool::string& base, const tool::string& name) {
    refuse_within_load(c);
    script_call_scope scope(c.view());
    const hvalue promise(JS_LoadModule(c, base.c_str(), name.c_str()));
    if (JS_IsException(promise.get())) throw exec_exception();
    wait_until_settled(c, promise.get());
    c.throw_if_rejected(promise.get());
    return is_settled(c, promise.get()) ? hvalue(JS_PromiseResult(c, promise.get())) : hvalue();
}

hvalue import_module(const xcontext& c, tool::chars relative) {
    refuse_within_load(c);
    context& page = c.page();
    const tool::string url = page.document() ? page.document()->resolve_url(relative) : tool::string(relative);
    if (!page.parts().files.begin(url)) return page.parts().files.exports(url);
    struct retry {  // what couldn't be loaded may be tried again
        context& page;
        const tool::string& url;
        bool is_needed = true;
        ~retry() {
            if (is_needed) page.parts().files.forget(url);
        }
    } failed{page, url};
    const hvalue exports = import_from(c, page_address(c), url);
    if (exports.is_empty()) return exports;
    failed.is_needed = false;
    page.parts().files.set_exports(url, exports);
    return exports;
}

hvalue eval_module(const xcontext& c, const tool::string& text, const tool::string& url) {
    refuse_within_load(c);
    script_call_scope scope(c.view());
    const hvalue compiled(script_eval(c, text.c_str(), size_t(text.length()), url.c_str(),
                                      JS_EVAL_TYPE_MODULE | JS_EVAL_FLAG_COMPILE_ONLY, 1));
    if (JS_IsException(compiled.get())) throw exec_exception();
    const hvalue promise(JS_EvalFunction(c, hvalue(compiled).release()));
    if (JS_IsException(promise.get())) throw exec_exception();
    wait_until_settled(c, promise.get());
    c.throw_if_rejected(promise.get());
    return hvalue(script_module_exports(c, compiled.get()));
}

}  // namespace qjs

// qjs::runtime: what the scripts of one thread share that trust each other.
#pragma once

#include "foundation/value.h"
#include "script/asset_names.h"
#include "script/events/event_interest.h"
#include "script/fixed_names.h"
#include "script/language/script_translation.h"
#include "script/script_value.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace qjs {

class context;
class node_keeper;
enum class dropped_nodes;

// For a class of native objects, once for the process.
JSClassID new_class_id();

// All pages of a thread that are trusted have one together. Each other page has one to itself, with its own memory and
// its own garbage: no value comes from there, or goes there (script/foreign_page.h).
class runtime final : public ScriptRuntime {
    runtime& programs_;  // perhaps itself; it has what is to be freed for all
    const int number_;   // of the thread's runtimes; that of the programs has 0
    JSRuntime* const engine_;

public:
    const std::unique_ptr<node_keeper> nodes;  // script/dom/wrapper_cache.h

    // That of the calling thread's programs, made for its first script.
    static runtime& current();
    static runtime* existing();
    // One for a page that nobody trusts; null where there are too many. It is free again when nothing is left of the
    // page's context.
    static runtime* find_free();
    context* stranger = nullptr;  // whose it is
    // With the thread: pages that only scripts have held go with it, and tell nobody.
    static bool is_ending();
    static runtime& of(JSRuntime* engine) {
        return *static_cast<runtime*>(static_cast<ScriptRuntime*>(JS_GetRuntimeOpaque(engine)));
    }
    static runtime& of(JSContext* c) { return of(JS_GetRuntime(c)); }
    static runtime& of(JSValueConst object);
    runtime();
    ~runtime();
    runtime(const runtime&) = delete;

    JSRuntime* engine() const { return engine_; }

    // Lent; they live as long as the runtime does.
    JSAtom operator[](name n) const { return names_[size_t(n)]; }
    JSAtom operator[](symbol s) const { return symbols_[size_t(s)]; }
    JSAtom atom_of(JSContext*, int process_name);  // foundation/process_names.h

    // ---- Jobs: what promises have left to do. Runs up to so many, and answers whether there are more.
    bool run_jobs(int most = 32);
    bool has_jobs() const;
    static std::vector<runtime*> all();  // of the thread, by their numbers; none once it ends
    void run_jobs_soon();                // from the thread's own loop, for scripts without a view

    // ---- For script contexts. Rejected promises are reported when no job is left that might still take them.
    const void* awaited_promise = nullptr;  // by native code, which takes what it is rejected with
    void forget_rejection(JSValueConst promise);
    void forget_rejections_of(JSContext*);
    // When the thread's loop goes on. Until then, native code may be in the middle of the page, between two scripts.
    void free_later(JSContext*);
    // When no script runs: the engine ends contexts in the middle of garbage collections.
    void delete_later(context&);
    void drop_shared_values();  // which hold contexts
    // By itself, a runtime looks for garbage only while its scripts run.
    void collect_later();
    // For finalizers: an object of the host may run scripts when it ends.
    void end_later(tool::value held) { programs_.ended_values_.push_back(std::move(held)); }

    // Around all that scripts do on this thread; script_call_scope calls them.
    static void enter_scripts(dropped_nodes);
    static void leave_scripts();
    static bool runs_scripts();
    static bool is_called_by_script();  // whoever asks, on the way to another one or not
    static bool may_end_nodes();  // all callers have said so
    // While a program waits in its loop, what closes goes as if no script ran: none of a page does.
    class program_loop {
    public:
        program_loop();
        ~program_loop();
        program_loop(const program_loop&) = delete;

    private:
        const int waiting_, waiting_without_nodes_;
    };

    event_interest interest;  // of the programs' runtime: that of all
    asset_name_tables assets;

    // The host's; new pages of the thread get them as globals. They stay when the runtime ends.
    static thread_local tool::dictionary<tool::ustring, tool::value> variables;

    // ---- What the scripts of all windows of the thread have in common
    std::map<std::string, hvalue> shared_objects;  // Window.share, by the origin of pages from the network
    hvalue module_url_resolver;
    script_translation translation;

private:
    struct rejection {
        JSContext* realm;
        hvalue promise, reason;
    };
    static JSHostPromiseRejectionTracker rejection_changed;
    void make_names();
    void report_rejections();
    void clean_up();
    void free_closed();
    void free_closed_soon();
    bool has_leavings() const;
    bool is_held();
    bool is_needed();

    JSAtom names_[size_t(name::count)], symbols_[size_t(symbol::count)];
    std::vector<JSAtom> process_names_;  // by their numbers
    std::vector<rejection> rejections_;
    bool jobs_are_posted_ = false, frees_closed_soon_ = false;
    std::vector<JSContext*> closed_contexts_;
    std::vector<JSRuntime*> to_collect_;
    std::vector<context*> ended_contexts_;
    std::vector<tool::value> ended_values_;
};

// Whoever shows pages holds one, on its thread. When nobody does any more, the runtime ends with the outermost script
// call. A thread without scripts never makes a runtime.
class runtime_use {
public:
    runtime_use();
    ~runtime_use();
    runtime_use(const runtime_use&) = delete;
};

}  // namespace qjs

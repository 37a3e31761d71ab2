/*
 * Keeps the script engines of a thread, the first for programs and further ones for strangers, and
 * decides when what scripts leave behind is freed. enter_scripts and leave_scripts count the calls
 * under way. Closed contexts, ended contexts and engines to collect queue up in the first runtime;
 * as the outermost call leaves, clean_up empties the queues, except that closed contexts wait for
 * a posted task. Promise jobs run from posted tasks as well. After the last runtime_use the first
 * runtime ends and takes the others along, unless a running script or a held object still needs
 * it.
 */
#include "script/script_runtime.h"

#include "foundation/dispatch.h"
#include "foundation/patience.h"
#include "foundation/process_names.h"
#include "foundation/thread_stack.h"
#include "script/document_context.h"
#include "script/dom/wrapper_cache.h"
#include "script/module_loading.h"
#include "script/script_calls.h"
#include "view/strangers_work.h"

#include <algorithm>
#include <mutex>
#include <stdexcept>

namespace qjs {

namespace {

// The first runtime's engine. Null before there is one and once the teardown has begun to free the
// engines, which tells handles to leave them alone.
thread_local JSRuntime* engine_of_thread;
thread_local std::vector<runtime*> runtimes;              // by their numbers
thread_local std::unique_ptr<runtime> runtime_of_thread;  // the first of them
thread_local int users, running_scripts;
thread_local bool ends;
thread_local int scripts_without_nodes;  // of the running ones, from the outermost on: their callers hold only handles
thread_local bool is_left;               // by its last user; it ends when no script runs any more

// What scripts may take of the stack, from here on. The last quarter is for the native functions that they call.
size_t stack_for_scripts() {
    constexpr size_t most = 64 << 20;  // of a stack without a limit
    // With 8 MB left, scripts get 6; with no limit, 64 MB are assumed and they get 48.
    return std::min(tool::stack_left(), most) / 4 * 3;
}

// Whose script has called the native function that runs now; null when none has, or none below that place on the stack.
const runtime* find_caller(const void* below = nullptr) {
    const runtime* innermost = nullptr;
    const void* lowest = below;
    for (const runtime* r : runtimes) {
        const void* place = script_runs_at(r->engine());
        // The stack grows downwards, so the lowest place belongs to the innermost call.
        if (place && (!lowest || std::less<>()(place, lowest))) innermost = r, lowest = place;
    }
    return innermost;
}

std::optional<const html::document*> find_calling_stranger() {
    const runtime* caller = find_caller(html::put_off_by::since);
    if (!caller) return html::put_off_by::now;
    return caller->stranger ? std::optional<const html::document*>(caller->stranger->document()) : std::nullopt;
}

// Asked each time that some thousand steps are done. Programs have all the time; what a stranger has their scripts do,
// as listeners of its frame, is its own work.
int is_endless(JSRuntime* engine, void*) {
    using html::strangers_work;
    const context* stranger = script_runs_at(engine) ? runtime::of(engine).stranger : nullptr;
    if (!stranger) return strangers_work::pause(), false;
    const auto is_full = [engine] {
        size_t taken = strangers_work::memory();
        for (const runtime* r : runtimes) {
            if (r->stranger && r->engine() != engine) taken += script_memory_of(r->engine());
        }
        const size_t most = html::most_memory_of_strangers, least = most / 64;  // however much others have
        // Strangers share one allowance, and the limit follows what the others hold at the moment.
        // If most were 640 MB and the others had 600, this engine could have 40; if they had all
        // 640, it could still have 10.
        JS_SetMemoryLimit(engine, std::max(least, most - std::min(taken, most)));
        return script_is_full(engine);
    };
    if (is_full() && is_full()) return true;  // the first time has ended what was held by garbage
    // Answering true makes the engine break off the running script.
    return strangers_work::is_over() || (stranger->document() && html::is_at_its_end(*stranger->document()));
}

}  // namespace

thread_local tool::dictionary<tool::ustring, tool::value> runtime::variables;

JSRuntime* engine_runtime() { return engine_of_thread; }

void hvalue::let_go() {
    // Once the engines are gone the count isn't touched either, since it lies in their memory. The
    // value is freed by the engine it belongs to, which needn't be the thread's first.
    if (!engine_of_thread || --static_cast<JSRefCountHeader*>(JS_VALUE_GET_PTR(value_))->ref_count > 0) return;
    const int number = script_runtime_of(value_);
    if (number >= 0) __JS_FreeValueRT(runtimes[size_t(number)]->engine(), value_);
}
void hatom::let_go() {
    if (engine_of_thread) JS_FreeAtomRT(runtime_, atom_);
}

JSClassID new_class_id() {
    // Each thread has its own engines, but class numbers are handed out for the whole process,
    // hence the lock. The id must start as 0, or the engine keeps the given one.
    static std::mutex lock;
    std::lock_guard guard(lock);
    JSClassID id = 0;
    return JS_NewClassID(&id);
}

// ---- Its life

runtime& runtime::current() {
    if (!runtime_of_thread) runtime_of_thread = std::make_unique<runtime>();
    return *runtime_of_thread;
}

runtime* runtime::existing() { return runtime_of_thread.get(); }
bool runtime::is_ending() { return ends; }

// The number is the place in runtimes, and runtime::of finds an object's runtime by it. So the
// order there must not change while the engines live.
runtime::runtime()
    : ScriptRuntime(),
      programs_(runtimes.empty() ? *this : *runtimes.front()),
      number_(int(runtimes.size())),
      engine_(script_new_runtime(number_, html::most_memory_of_strangers)),
      nodes(new node_keeper(*this)) {
    if (!engine_) throw std::runtime_error("qjs: Cannot create runtime");
    runtimes.push_back(this);
    engine_of_thread = programs_.engine_;
    JS_SetRuntimeOpaque(engine_, static_cast<ScriptRuntime*>(this));
    JS_SetMaxStackSize(engine_, stack_for_scripts());
    JS_SetHostPromiseRejectionTracker(engine_, rejection_changed, nullptr);
    ScriptRuntime::find_entity = context::find_entity;
    ScriptRuntime::handler_named = [](ScriptRuntime* r, const char* name, int length) {
        static_cast<runtime*>(r)->programs_.interest.add_handler({name, size_t(length)});
    };
    install_module_loader(engine_);
    JS_SetInterruptHandler(engine_, is_endless, nullptr);
    html::find_calling_stranger = find_calling_stranger;
    html::strangers_work::is_script_waiting = [](const void* below) {
        return std::ranges::any_of(runtimes, [below](const auto* r) {
            const void* place = r->stranger ? script_runs_at(r->engine()) : nullptr;
            return place && (!below || std::less<>()(place, below));
        });
    };
    tool::patience::ask = [](int more_ms) {
        const runtime* caller = find_caller();
        if (!caller || !caller->stranger) return false;
        return more_ms ? html::strangers_work::is_over(more_ms) : bool(script_is_over(*caller->stranger));
    };
    make_names();
}

runtime* runtime::find_free() {
    // Makes sure that place 0 is taken by the programs' runtime, which the search below skips. A
    // new runtime enters itself in the list, and the first one deletes it at the end. Null when
    // all places are taken by strangers.
    current();
    const auto free = std::find_if(runtimes.begin() + 1, runtimes.end(), [](const runtime* r) { return !r->stranger; });
    if (free != runtimes.end()) return *free;
    return runtimes.size() < SCRIPT_MOST_RUNTIMES ? new runtime : nullptr;
}

runtime& runtime::of(JSValueConst object) { return *runtimes[size_t(script_runtime_of(object))]; }
std::vector<runtime*> runtime::all() { return ends ? std::vector<runtime*>() : runtimes; }

runtime::~runtime() {
    // Only the first tears things down. The others are deleted further below, when their engines
    // have been dealt with.
    if (number_) return;
    ends = true;
    ++running_scripts;  // the last view may go with what is freed here, and doesn't end the runtime a second time
    clean_up();
    drop_shared_values();
    // The engines take their names along. What is held beyond the end of the thread can't be freed any more.
    const bool is_left = !is_held();
    engine_of_thread = nullptr;
    const std::vector<runtime*> ended = std::exchange(runtimes, {});
    // Backwards, so that the programs' engine goes last.
    if (is_left) std::for_each(ended.rbegin(), ended.rend(), [](const runtime* r) { JS_FreeRuntime(r->engine_); });
    nodes->let_go();
    std::for_each(ended.begin() + 1, ended.end(), std::default_delete<runtime>());
    --running_scripts;
    ends = false;
}

void runtime::make_names() {
#define NAME(id) #id,
#define NAME_AS(id, text) text,
#define SYMBOL(id) "Symbol." #id,
    static constexpr const char* names[] = {SCRIPT_NAMES(NAME, NAME_AS)};
    static constexpr const char* symbols[] = {SCRIPT_SYMBOLS(SYMBOL)};
#undef NAME
#undef NAME_AS
#undef SYMBOL
    // Names belong to the engine, not to the context that makes them, so a bare context will do
    // and can go straight away.
    JSContext* maker = JS_NewContextRaw(engine_);
    if (!maker) throw std::bad_alloc();
    std::transform(std::begin(names), std::end(names), names_,
                   [&](const char* text) { return JS_NewAtom(maker, text); });
    std::transform(std::begin(symbols), std::end(symbols), symbols_,
                   [&](const char* text) { return script_new_key(maker, text); });
    JS_FreeContext(maker);
}

runtime_use::runtime_use() {
    ++users;
    is_left = false;
}

runtime_use::~runtime_use() {
    if (--users) return;
    is_left = true;
    // With no script running, this pair ends the runtime here. Otherwise the outermost call does
    // so when it leaves, unless a new runtime_use has cleared is_left by then.
    runtime::enter_scripts(dropped_nodes::wait);
    runtime::leave_scripts();
}

void runtime::enter_scripts(dropped_nodes dropped) {
    // Counts only as long as all calls further out count too. For may_end, wait, may_end it stays
    // at 1 while running_scripts goes to 3, so nodes wait until the inner two have left.
    if (dropped == dropped_nodes::may_end && may_end_nodes()) ++scripts_without_nodes;
    if (!running_scripts++) html::strangers_work::pause();
}

bool runtime::runs_scripts() { return running_scripts > 0; }
bool runtime::is_called_by_script() { return find_caller(); }
bool runtime::may_end_nodes() { return scripts_without_nodes == running_scripts; }

// Inside the loop the counts start from 0, so that a call made there is an outermost one and
// cleans up when it leaves. If 2 scripts were waiting, the 2 is put back afterwards.
runtime::program_loop::program_loop()
    : waiting_(std::exchange(running_scripts, 0)), waiting_without_nodes_(std::exchange(scripts_without_nodes, 0)) {}
runtime::program_loop::~program_loop() {
    // The loop has ended with the last window.
    if (const script_call_scope scope(nullptr); runtime_of_thread) runtime_of_thread->free_closed();
    running_scripts = waiting_;
    scripts_without_nodes = waiting_without_nodes_;
}

void runtime::leave_scripts() {
    // Lowered before the clean-up, while running_scripts stays at 1 until after it. So calls made
    // by what is freed neither clean up a second time nor end nodes early.
    if (may_end_nodes()) --scripts_without_nodes;
    if (running_scripts > 1 || !runtime_of_thread) {
        --running_scripts;
        return;
    }
    // What is freed here may come back here.
    runtime_of_thread->clean_up();
    // The mark is cleared as it is read: if the runtime is still needed, it isn't asked again
    // before another last user has gone.
    const bool ends = std::exchange(is_left, false) && !runtime_of_thread->is_needed();
    if (ends)
        runtime_of_thread = nullptr;
    else
        runtime_of_thread->free_closed_soon();
    --running_scripts;
}

// Once its last user has gone. An object that somebody still holds keeps it for the next window.
bool runtime::is_needed() {
    // Script objects kept here would count as held and keep the runtime alive by themselves.
    variables.remove_if([](const auto& variable) { return variable.value.is(tool::value::kind::script_object); });
    drop_shared_values();
    return is_held();
}

void runtime::drop_shared_values() {
    shared_objects.clear();
    module_url_resolver.clear();
    translation.clear();
    rejections_.clear();
}

bool runtime::is_held() {
    auto is_any_held = [] {
        // Counts instead of stopping at the first, so that each engine is asked.
        return std::ranges::count_if(runtimes, [](const runtime* r) { return script_is_held(r->engine_); }) > 0;
    };
    while (is_any_held()) {
        // With nothing left to free, the holder must be somebody outside.
        if (!has_leavings() && closed_contexts_.empty()) return true;
        free_closed();  // this may have held the rest
    }
    clean_up();
    return false;
}

bool runtime::has_leavings() const {
    return nodes->has_parting() || !to_collect_.empty() || !ended_contexts_.empty() || !ended_values_.empty();
}

void runtime::clean_up() {
    // Freeing one thing may queue others, so this goes on until nothing is left. Each list is
    // taken out before it is walked, and new entries go into a fresh one.
    while (has_leavings()) {
        nodes->let_go();
        for (JSRuntime* engine : std::exchange(to_collect_, {})) JS_RunGC(engine);
        for (context* ended : std::exchange(ended_contexts_, {})) ended->end();
        std::exchange(ended_values_, {}).clear();
    }
}

void runtime::free_closed() {
    for (JSContext* closed : std::exchange(closed_contexts_, {})) {
        // Looked up first, as the context may be gone after the next line. A stranger's engine is
        // queued for the collection that clean_up does below.
        runtime& its = of(closed);
        JS_FreeContext(closed);
        if (its.number_) its.collect_later();
    }
    clean_up();
}

// A window may run a loop in the middle of a script: they wait for the end of that, too.
void runtime::free_closed_soon() {
    // The flag keeps it to one posted task, however many contexts are closed meanwhile.
    if (closed_contexts_.empty() || std::exchange(frees_closed_soon_, true)) return;
    tool::async::dispatch::current()->post([] {
        if (!runtime_of_thread) return;
        const script_call_scope scope(nullptr);
        runtime_of_thread->frees_closed_soon_ = false;
        // The scope above counts as 1. If it is more, a script is waiting further out, and
        // leave_scripts posts the task again when that has ended.
        if (running_scripts == 1) runtime_of_thread->free_closed();
    });
}

void runtime::free_later(JSContext* closed) {
    programs_.closed_contexts_.push_back(closed);
    // While scripts run nothing is posted here: the outermost leave_scripts sees to it.
    if (!running_scripts) programs_.free_closed_soon();
}

void runtime::collect_later() {
    std::vector<JSRuntime*>& all = programs_.to_collect_;
    if (std::ranges::find(all, engine_) != all.end()) return;
    all.push_back(engine_);
    // The empty scope is enough: when it is the outermost, leaving it runs clean_up.
    tool::async::dispatch::current()->post([] { script_call_scope(nullptr); });
}

void runtime::delete_later(context& ended) { programs_.ended_contexts_.push_back(&ended); }

// ---- Names

JSAtom runtime::atom_of(JSContext* c, int process_name) {
    if (process_name < 0) return JS_ATOM_NULL;
    // A table by process name, filled on demand: name 5 makes an empty table 6 long. Each runtime
    // has its own, since an atom is valid only in the engine that made it.
    if (size_t(process_name) >= process_names_.size()) process_names_.resize(size_t(process_name) + 1, JS_ATOM_NULL);
    JSAtom& atom = process_names_[size_t(process_name)];
    if (atom == JS_ATOM_NULL) atom = JS_NewAtom(c, tool::process_name_text(process_name).c_str());
    return atom;
}

// ---- Promises

bool runtime::has_jobs() const { return JS_IsJobPending(engine_) || !rejections_.empty(); }

bool runtime::run_jobs(int most) {
    script_call_scope scope(nullptr, dropped_nodes::may_end);
    for (; most > 0 && JS_IsJobPending(engine_); --most) {
        JSContext* realm = nullptr;
        if (JS_ExecutePendingJob(engine_, &realm) < 0) xcontext(realm).report_exception();
        JS_FreeContext(realm);
    }
    // Only when the queue is empty, since a job still in it may handle the rejection and so take
    // it off the list.
    if (!JS_IsJobPending(engine_)) report_rejections();
    return has_jobs();
}

void runtime::run_jobs_soon() {
    if (std::exchange(jobs_are_posted_, true)) return;
    tool::async::dispatch::current()->post([] {
        script_call_scope scope(nullptr, dropped_nodes::may_end);  // a job may let go of the last window
        for (runtime* r : all()) {
            // The flag is cleared before the jobs run, so that a request made by one of them posts
            // a new task. Jobs beyond the limit wait for another task, which lets the thread do
            // other work in between.
            if (std::exchange(r->jobs_are_posted_, false) && r->run_jobs()) r->run_jobs_soon();
        }
    });
}

void runtime::rejection_changed(JSContext* realm, JSValueConst promise, JSValueConst reason, JS_BOOL is_handled,
                                void*) {
    // A handler added late takes the rejection off again, if it hasn't been reported yet. The
    // promise that native code awaits is left out, or its failure would be reported here as well.
    if (is_handled)
        of(realm).forget_rejection(promise);
    else if (JS_VALUE_GET_PTR(promise) != of(realm).awaited_promise)
        of(realm).rejections_.push_back({realm, hvalue::hold(promise), hvalue::hold(reason)});
}

void runtime::forget_rejection(JSValueConst promise) {
    std::erase_if(rejections_,
                  [&](const rejection& r) { return JS_VALUE_GET_PTR(r.promise.get()) == JS_VALUE_GET_PTR(promise); });
}

void runtime::report_rejections() {
    // Taken out first: rejections that come up during a report join a new list, not the one being
    // walked.
    for (const rejection& r : std::exchange(rejections_, {})) xcontext(r.realm).report_rejection(r.reason.get());
}

void runtime::forget_rejections_of(JSContext* realm) {
    std::erase_if(rejections_, [&](const rejection& r) { return r.realm == realm; });
}

}  // namespace qjs

#include "script/uv/processes.h"

#include "foundation/environment_variables.h"
#include "script/object_properties.h"
#include "script/uv/child_signal.h"
#include "script/uv/file_work.h"
#include "script/uv/streams.h"

#include <sys/wait.h>
#include <thread>

namespace qjs {

namespace {

// Lives until its program has ended, whoever holds it.
class child_process final : public tool::resource_x<child_process, native_handle<uv_process_t>> {
public:
    using resource_x::resource_x;

    // What the options don't have yet, they get here.
    int start(std::vector<tool::string> arguments, std::vector<tool::string> environment,
              std::array<uv_stdio_container_t, 3> streams, uv_process_options_t options = {}) {
        std::vector<char*> argument_list = tool::pointers_to(arguments), variables = tool::pointers_to(environment);
        options.file = argument_list[0];
        options.args = argument_list.data();
        options.env = variables.data();
        options.stdio = streams.data();
        options.stdio_count = int(streams.size());
        options.exit_cb = [](uv_process_t* p, int64_t status, int signal) {
            static_cast<child_process&>(owner_of(p)).ended(int(status), signal);
        };
        share_child_signal();
        const int status = open([&](uv_loop_t* l, uv_process_t* p) { return uv_spawn(l, p, &options); }, true);
        runs_ = status == 0;
        if (status) close();
        return status;
    }
    bool runs() const { return runs_; }
    hvalue wait(call& c) {
        if (!runs_) return settled_promise(c.context, result(c.context));
        return waiting_.emplace_back().start(c.context, c.self);
    }

private:
    void ended(int status, int signal) {
        runs_ = false;
        status_ = status;
        signal_ = signal;
        for (pending_promise& one : std::exchange(waiting_, {}))
            one.resolve([keep = tool::handle<child_process>(this)](const xcontext& c) { return keep->result(c); });
        close();
    }
    hvalue result(const xcontext& c) const {
        hvalue made(JS_NewObjectProto(c, JS_NULL));
        for (const char* key : {"exit_status", "exitCode"})
            JS_DefinePropertyValueStr(c, made.get(), key, JS_NewInt32(c, status_), JS_PROP_C_W_E);
        for (const char* key : {"term_signal", "terminationSignal"})
            JS_DefinePropertyValueStr(c, made.get(), key, JS_NewInt32(c, signal_), JS_PROP_C_W_E);
        return made;
    }
    // The page closes before the program ends: then somebody else has to hear of its end, or it stays as a dead one.
    void on_closing() override {
        if (runs_) std::thread([pid = native.pid] { waitpid(pid, nullptr, 0); }).detach();
    }

    bool runs_ = false;
    int status_ = 0, signal_ = 0;
    std::vector<pending_promise> waiting_;
};

// ---- What is started, and how

tool::string text_for_program(const xcontext& c, JSValueConst given) { return text_for_system(to_wstring(c, given)); }

std::vector<tool::string> command_in(call& c, JSValueConst given) {
    if (JS_IsString(given)) return {text_for_program(c.context, given)};
    if (JS_IsArray(c.context, given) <= 0) throw om::type_error("only string and array are allowed");
    std::vector<tool::string> all;
    for (int i = 0, length = length_of_array(c.context, given); i < length; ++i)
        all.push_back(text_for_program(c.context, item_of_array(c.context, given, i).get()));
    if (all.empty()) throw om::type_error("no executable name");
    return all;
}

std::vector<tool::string> variables_in(const xcontext& c, JSValueConst given) {
    std::vector<tool::string> all;
    for_each_property(c, given, [&](JSAtom name, const hvalue& value) {
        all.push_back(atom_text(c, name) + "=" + text_for_program(c, value.get()));
    });
    return all;
}

constexpr const char* stream_names[] = {"stdin", "stdout", "stderr"};

uv_stdio_container_t own_stream(int number) {
    uv_stdio_container_t made{UV_INHERIT_FD, {}};
    made.data.fd = number;
    return made;
}

// One of the program's streams. A pipe becomes a property of the process.
uv_stdio_container_t stream_for(call& c, const hvalue& wish, int number, JSValueConst process) {
    uv_stdio_container_t made = own_stream(number);
    const tool::string how = JS_IsString(wish.get()) ? to_string(c.context, wish.get()) : tool::string();
    if (how == "ignore") made.flags = UV_IGNORE;
    if (how != "pipe") return made;
    const tool::handle<stream> pipe = new stream(loop_for_handles(c.context), stream::kind::pipe);
    checked(pipe->open_pipe());
    JS_DefinePropertyValueStr(c.context, process, stream_names[number], wrap(c.context, pipe), JS_PROP_ENUMERABLE);
    made.flags = uv_stdio_flags(UV_CREATE_PIPE | (number == 0 ? UV_READABLE_PIPE : UV_WRITABLE_PIPE));
    made.data.stream = &pipe->native.stream;  // the property holds it
    return made;
}

hvalue spawn(call& c, JSValueConst command, JSValueConst given) {
    const std::vector<tool::string> arguments = command_in(c, command);
    const auto wish = [&](const char* key) {
        return JS_IsObject(given) ? c.context.get(given, key) : hvalue(JS_UNDEFINED);
    };
    const hvalue variables = wish("env"), folder = wish("cwd"), user = wish("uid"), group = wish("gid"),
                 streams[] = {wish(stream_names[0]), wish(stream_names[1]), wish(stream_names[2])};
    const std::vector<tool::string> environment =
        JS_IsObject(variables.get()) ? variables_in(c.context, variables.get()) : tool::all_variables();
    const tool::string folder_path = folder.is_defined() ? text_for_program(c.context, folder.get()) : tool::string();

    uv_process_options_t options{};
    if (folder.is_defined()) options.cwd = folder_path.c_str();
    if (user.is_defined()) {
        options.flags |= UV_PROCESS_SETUID;
        options.uid = uv_uid_t(to_int(c.context, user.get()));
    }
    if (group.is_defined()) {
        options.flags |= UV_PROCESS_SETGID;
        options.gid = uv_gid_t(to_int(c.context, group.get()));
    }
    const tool::handle<child_process> made = new child_process(loop_for_handles(c.context));
    hvalue process(wrap(c.context, made));
    checked(made->start(arguments, environment,
                        {stream_for(c, streams[0], 0, process.get()), stream_for(c, streams[1], 1, process.get()),
                         stream_for(c, streams[2], 2, process.get())},
                        options));
    return process;
}

constinit const auto spawn_function = functions(method<spawn>("spawn", 2));

// ---- Members

void kill(child_process& p, std::optional<int> signal) {
    if (!p.runs()) throw system_error(UV_ESRCH);
    checked(uv_process_kill(&p.native, signal.value_or(SIGTERM)));
}
hvalue wait(call& c, child_process& p) { return p.wait(c); }
int pid(child_process& p) { return p.native.pid; }

constinit const auto process_members =
    members(tag("Process"), method<kill>("kill", 1), method<wait>("wait", 0), getter<pid>("pid"));

}  // namespace

constinit const script_class process_class{
    .name = "Process", .published_on = nullptr, .holds = holds<child_process>, .members = process_members};

hvalue make_spawn(const xcontext& c) {
    declare(c, process_class);
    declare(c, pipe_class);
    const hvalue owner(JS_NewObject(c));
    install(c, owner.get(), spawn_function);
    return c.get(owner.get(), "spawn");
}

int start_program(const xcontext& c, const std::vector<tool::ustring>& arguments) {
    std::vector<tool::string> names;
    for (const tool::ustring& one : arguments) names.push_back(text_for_system(one));
    const tool::handle<child_process> made = new child_process(loop_for_handles(c));
    return -made->start(std::move(names), tool::all_variables(), {own_stream(0), own_stream(1), own_stream(2)});
}

}  // namespace qjs

// The class Directory, and what makes, reads or removes folders.
#include "script/uv/file_work.h"
#include "script/uv/files.h"

#include <deque>

namespace qjs {

namespace {

struct folder_entry {
    tool::string name;
    int type = 0;
};

// Closed when no script has it any more.
struct script_folder final : opened_file {
    script_folder(uv_dir_t* stream, const char* path) : stream(stream), path(path) {}
    ~script_folder() override { close(); }

    // The next one, on any thread; without a name at the end. It reads several at a time.
    int read(folder_entry& out);
    // One that was read already.
    bool take(folder_entry& out);
    int close() {
        uv_dir_t* const open = stream.exchange(nullptr);
        uv_fs_t request;
        return open ? uv_fs_closedir(nullptr, &request, open, nullptr) : int(UV_EBADF);
    }

    std::atomic<uv_dir_t*> stream;  // null once closed
    const tool::string path;
    bool is_done = false;

private:
    std::mutex lock_;
    std::deque<folder_entry> read_;
};

bool script_folder::take(folder_entry& out) {
    std::lock_guard locked(lock_);
    if (!stream || read_.empty()) return false;
    out = std::move(read_.front());
    read_.pop_front();
    return true;
}

int script_folder::read(folder_entry& out) {
    out = {};
    if (take(out)) return 0;
    uv_dir_t* const open = stream;
    if (!open) return UV_EBADF;
    uv_dirent_t some[256];
    open->dirents = some;
    open->nentries = std::size(some);
    uv_fs_t request;
    const int count = uv_fs_readdir(nullptr, &request, open, nullptr);
    {
        std::lock_guard locked(lock_);
        for (int i = 0; i < count; ++i) read_.push_back({some[i].name, some[i].type});
    }
    uv_fs_req_cleanup(&request);
    take(out);
    return std::min(count, 0);
}

hvalue entry_object(const xcontext& c, const folder_entry& e) {
    hvalue made(JS_NewObjectProto(c, JS_NULL));
    JS_DefinePropertyValueStr(c, made.get(), "name", file_name_text(c, e.name).release(), JS_PROP_C_W_E);
    JS_DefinePropertyValueStr(c, made.get(), "type", JS_NewInt32(c, e.type), JS_PROP_C_W_E);
    return made;
}

// What an iterator answers; an entry without a name is the end.
hvalue iterator_step(const xcontext& c, const folder_entry& e) {
    hvalue step(JS_NewObjectProto(c, JS_NULL));
    JS_DefinePropertyValueStr(c, step.get(), "done", JS_NewBool(c, e.name.is_empty()), JS_PROP_C_W_E);
    if (!e.name.is_empty())
        JS_DefinePropertyValueStr(c, step.get(), "value", entry_object(c, e).release(), JS_PROP_C_W_E);
    return step;
}

// ---- Functions

file_work read_folder(call& c, file_path path) {
    struct content {
        tool::handle<script_folder> folder;
        std::vector<folder_entry> entries;
    };
    const auto found = std::make_shared<content>();
    const bool is_whole = c.number == file_work::now;
    return {[=](uv_fs_t* r) {
                const int status = uv_fs_opendir(nullptr, r, path.c_str(), nullptr);
                if (status < 0) return status;
                found->folder = new script_folder(static_cast<uv_dir_t*>(r->ptr), path.c_str());
                folder_entry next;
                int error = is_whole ? found->folder->read(next) : 0;
                for (; !next.name.is_empty() && !error; error = found->folder->read(next))
                    found->entries.push_back(next);
                return error;
            },
            [=](const xcontext& c, const uv_fs_t&) {
                if (!is_whole) return hvalue(wrap(c, found->folder));
                hvalue all(new_array(c));
                int index = 0;
                for (const folder_entry& e : found->entries)
                    add_item(c, all.get(), index++, entry_object(c, e).release());
                return all;
            }};
}

file_work make_folder(const xcontext& c, file_path path, JSValueConst mode) {
    const int rights = JS_IsNumber(mode) ? to_int(c, mode) : 0777;
    return {[=](uv_fs_t* r) { return uv_fs_mkdir(nullptr, r, path.c_str(), rights, nullptr); }};
}
file_work remove_folder(file_path path) {
    return {[=](uv_fs_t* r) { return uv_fs_rmdir(nullptr, r, path.c_str(), nullptr); }};
}
file_work make_temporary(tool::string pattern) {
    return {[=](uv_fs_t* r) { return uv_fs_mkdtemp(nullptr, r, pattern.c_str(), nullptr); },
            [](const xcontext& c, const uv_fs_t& r) { return file_name_text(c, r.path); }};
}

constinit const auto both =
    functions(method<read_folder>("readdir", 1), method<make_folder>("mkdir", 2), method<remove_folder>("rmdir", 1));
constinit const auto others = functions(method<make_temporary>("mkdtemp", 1));

// ---- Members: for await (const entry of folder)

hvalue next(call& c, script_folder& f) {
    if (f.is_done) return hvalue(JS_UNDEFINED);
    if (folder_entry ready; f.take(ready)) return settled_promise(c.context, iterator_step(c.context, ready));
    const auto found = std::make_shared<folder_entry>();
    return hvalue(to_script(c, file_work{[=, &f](uv_fs_t*) { return f.read(*found); },
                                         [=, &f](const xcontext& c, const uv_fs_t&) {
                                             f.is_done |= found->name.is_empty();
                                             return iterator_step(c, *found);
                                         },
                                         &f}));
}

file_work close(script_folder& f) {
    return {[&f](uv_fs_t*) { return f.close(); }, {}, &f};
}
hvalue path(const xcontext& c, script_folder& f) { return f.stream ? file_name_text(c, f.path) : hvalue(JS_UNDEFINED); }
same_object iterate(script_folder&) { return {}; }

constinit const auto folder_members = members(tag("Dir"), method<next>("next", 0), method<close>("close", 0),
                                              getter<path>("path"), method<iterate>("[Symbol.asyncIterator]", 0));

}  // namespace

constinit const file_function_group folder_functions{both, others};
constinit const script_class folder_class{
    .name = "Directory", .published_on = nullptr, .holds = holds<script_folder>, .members = folder_members};

}  // namespace qjs

// The class WatchFS: fs.watch(path, (name, events, status) => …)
#include "script/document_context.h"
#include "script/uv/file_work.h"
#include "script/uv/files.h"

namespace qjs {

namespace {

// Goes on until a script closes it, or the page does: its object stays as long.
class file_watch final : public tool::resource_x<file_watch, native_handle<uv_fs_event_t>> {
public:
    using resource_x::resource_x;

    // A handle that couldn't be opened must not be started, so the first error is answered as it
    // is.
    int start(const file_path& path) {
        const int status = open([](uv_loop_t* l, uv_fs_event_t* watch) { return uv_fs_event_init(l, watch); });
        return status ? status : uv_fs_event_start(&native, told, path.c_str(), 0);
    }
    // Value 0 is the script's object and value 1 its callback. The watch holds its own object
    // through this, which keeps both alive until on_closing lets go.
    tool::handle<values_of_page> object_and_callback;

private:
    static void told(uv_fs_event_t* h, const char* name, int events, int status) {
        const auto& watch = static_cast<file_watch&>(owner_of(h));
        // Empty until `watch` has filled it, and without a page once it has been let go.
        if (!watch.object_and_callback || !watch.object_and_callback->page()) return;
        // The script isn't called from within libuv's callback but from a task of the page. The
        // task has its own copy of the name, which libuv keeps only during the callback, and its
        // own handle to the values. A null name becomes an empty text.
        watch.object_and_callback->page()->post(
            [held = watch.object_and_callback, name = tool::string(name ? name : ""), events, status] {
                // Between the posting and this moment a script may have closed the watch; its
                // callback must then not be called any more.
                if (!held->page()) return;  // closed meanwhile
                const context& c = *held->page();
                reported(c, [&] {
                    c.call((*held)[1].get(), (*held)[0].get(),
                           {file_name_text(c, name), hvalue(JS_NewInt32(c, events)),
                            hvalue(JS_NewInt32(c, documented_error(status)))});
                });
            });
    }
    // Ends the circle of watch and object; otherwise neither would ever be freed.
    void on_closing() override {
        if (object_and_callback) object_and_callback->let_go();
    }
};

hvalue watch(call& c, file_path path, JSValueConst callback) {
    if (!JS_IsFunction(c.context, callback)) throw om::type_error("no callback function provided");
    const tool::handle<file_watch> made = new file_watch(loop_for_handles(c.context));
    const hvalue object(wrap(c.context, made));  // which closes it, whatever goes wrong
    // The values are held only after the start has succeeded. A failed start throws while nothing
    // but the local object refers to the watch.
    checked(made->start(path));
    made->object_and_callback = new values_of_page(c.context, {object, hvalue::hold(callback)});
    return object;
}

void close(file_watch& w) { w.close(); }

tool::string path(file_watch& w) {
    w.require_open();
    tool::string text;
    size_t size = 0;
    // With no room given, libuv answers ENOBUFS and the size it needs, counting the final zero:
    // "/tmp" needs 5, so the text's length is 4. Any other answer means there is no path to tell,
    // and the result is empty.
    if (uv_fs_event_getpath(&w.native, nullptr, &size) != UV_ENOBUFS) return {};
    text.set_length(int(size) - 1);
    checked(uv_fs_event_getpath(&w.native, text.mutable_chars(), &size));
    return text;
}

constinit const auto watch_members = members(tag("WatchFS"), method<close>("close", 0), getter<path>("path"));
constinit const auto others = functions(method<watch>("watch", 1));

}  // namespace

// The first list is empty: watching has no form that is done now.
constinit const file_function_group watch_functions{{}, others};
constinit const script_class file_watch_class{.name = "WatchFS",
                                              .published_on = nullptr,
                                              .holds = holds<file_watch>,
                                              .members = watch_members,
                                              .finalizer = close_with_object<file_watch>};

}  // namespace qjs

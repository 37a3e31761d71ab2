/*
 * Builds the object with the file functions for scripts out of four groups and a table of
 * constants. Functions that exist in both forms are installed as they are, then made again from
 * the same table rows with another number, file_work::now, which makes them finish before they
 * return. Those second forms go under extra names on the object itself and into its `sync` object.
 */
#include "script/uv/files.h"

#include "script/uv/file_work.h"

#include <sys/stat.h>

namespace qjs {

namespace {

// Neither writable nor configurable, so scripts can list these but not change them.
constexpr uint8_t read_only = JS_PROP_ENUMERABLE;

constinit const auto constants = functions(
    constant("UV_DIRENT_UNKNOWN", UV_DIRENT_UNKNOWN, read_only), constant("UV_DIRENT_FILE", UV_DIRENT_FILE, read_only),
    constant("UV_DIRENT_DIR", UV_DIRENT_DIR, read_only), constant("UV_DIRENT_LINK", UV_DIRENT_LINK, read_only),
    constant("UV_DIRENT_FIFO", UV_DIRENT_FIFO, read_only), constant("UV_DIRENT_SOCKET", UV_DIRENT_SOCKET, read_only),
    constant("UV_DIRENT_CHAR", UV_DIRENT_CHAR, read_only), constant("UV_DIRENT_BLOCK", UV_DIRENT_BLOCK, read_only),
    constant("UV_FS_COPYFILE_EXCL", UV_FS_COPYFILE_EXCL, read_only),
    constant("UV_FS_COPYFILE_FICLONE", UV_FS_COPYFILE_FICLONE, read_only),
    constant("UV_FS_COPYFILE_FICLONE_FORCE", UV_FS_COPYFILE_FICLONE_FORCE, read_only),
    constant("S_IFMT", S_IFMT, read_only), constant("S_IFIFO", S_IFIFO, read_only),
    constant("S_IFCHR", S_IFCHR, read_only), constant("S_IFDIR", S_IFDIR, read_only),
    constant("S_IFBLK", S_IFBLK, read_only), constant("S_IFREG", S_IFREG, read_only),
    constant("S_IFSOCK", S_IFSOCK, read_only), constant("S_IFLNK", S_IFLNK, read_only));

// The C function is the row's own; only its magic number differs, and that is what the function
// sees as the way it was called.
void add_form_done_now(JSContext* c, JSValueConst object, const member& row, const std::string& name) {
    const JSValue function = JS_NewCFunctionMagic(c, row.u.func.cfunc.generic_magic, name.c_str(), row.u.func.length,
                                                  JS_CFUNC_generic_magic, file_work::now);
    JS_DefinePropertyValueStr(c, object, name.c_str(), function, hidden);
}

}  // namespace

hvalue make_file_functions(const xcontext& c) {
    for (const script_class* one : {&file_class, &folder_class, &file_watch_class}) declare(c, *one);
    hvalue all(JS_NewObject(c)), at_once(JS_NewObject(c));
    install(c, all.get(), constants);
    for (const file_function_group* group : {&path_functions, &file_functions, &folder_functions, &watch_functions}) {
        install(c, all.get(), group->in_both_forms);
        install(c, all.get(), group->others);
        // "open" becomes sync.open, $open and openSync, next to the plain open.
        for (const member& row : group->in_both_forms.members) {
            const std::string name = row.name;
            add_form_done_now(c, at_once.get(), row, name);
            add_form_done_now(c, all.get(), row, "$" + name);
            add_form_done_now(c, all.get(), row, name + "Sync");
        }
    }
    // These have a form done now only in `sync`, without the "$" and "Sync" names. The other
    // groups' `others` have none.
    for (const member& row : path_functions.others.members) add_form_done_now(c, at_once.get(), row, row.name);
    JS_DefinePropertyValueStr(c, all.get(), "sync", at_once.release(), listed);
    return all;
}

}  // namespace qjs

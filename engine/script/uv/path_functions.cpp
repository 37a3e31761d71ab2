// What scripts do with files by their paths alone.
#include "script/uv/file_work.h"
#include "script/uv/files.h"
#include "script/uv/stat_object.h"

namespace qjs {

namespace {

// Asks a function of libuv that wants nothing but paths.
template <auto Function, class... Path>
auto ask(const Path&... paths) {
    return [=](uv_fs_t* r) { return Function(nullptr, r, paths.c_str()..., nullptr); };
}

file_work stat(file_path path) { return {ask<uv_fs_stat>(path), stat_object, nullptr, true}; }
file_work lstat(file_path path) { return {ask<uv_fs_lstat>(path), stat_object, nullptr, true}; }

file_work real_path(file_path path) {
    return {ask<uv_fs_realpath>(path),
            [](const xcontext& c, const uv_fs_t& r) { return file_name_text(c, static_cast<const char*>(r.ptr)); }};
}

file_work unlink(file_path path) { return {ask<uv_fs_unlink>(path)}; }
file_work rename(file_path from, file_path to) { return {ask<uv_fs_rename>(from, to)}; }

file_work chmod(file_path path, int mode) {
    return {[=](uv_fs_t* r) { return uv_fs_chmod(nullptr, r, path.c_str(), mode, nullptr); },
            [](const xcontext&, const uv_fs_t&) { return hvalue(JS_UNDEFINED); }};
}

file_work copy(const xcontext& c, file_path from, file_path to, JSValueConst flags) {
    const int how = JS_IsNumber(flags) ? to_int(c, flags) : 0;
    return {[=](uv_fs_t* r) { return uv_fs_copyfile(nullptr, r, from.c_str(), to.c_str(), how, nullptr); }};
}

// ---- Texts

std::vector<tool::string> split_path(file_path path) {
    const std::string_view all = path.text.view();
    const size_t name = all.rfind('/') + 1;
    return {all.substr(0, name), all.substr(name)};
}

bool match(call& c, tool::string text, tool::string pattern) {
    if (c.count < 2) throw om::type_error("text and pattern expected");
    return text.like(pattern.c_str());
}

constinit const auto both = functions(
    method<stat>("stat", 1), method<lstat>("lstat", 1), method<real_path>("realpath", 1), method<unlink>("unlink", 1),
    method<chmod>("chmod", 2), method<copy>("copyfile", 3), method<copy>("copyFile", 3));
constinit const auto others =
    functions(method<rename>("rename", 2), method<split_path>("splitpath", 1), method<match>("match", 2));

}  // namespace

constinit const file_function_group path_functions{both, others};

}  // namespace qjs

// The module "@path": paths as text. Both kinds of slashes separate names where a path is taken apart.
#include "foundation/resource_archive.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "script/object_properties.h"
#include "script/web/web_objects.h"

namespace qjs {

namespace {

using tool::ustring;
using text = std::u16string_view;

ustring with_slashes(ustring path) {
    path.replace_char(u'\\', u'/');
    return path;
}
// Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole path is the name. The
// result is a view into the path, which must outlive it.
text last_name(text path) { return path.substr(path.rfind(u'/') + 1); }
// With its dot. Names that only begin with one have none, nor have those that end with it.
text extension(text path) {
    // Only the last name is searched: "a.tar.gz" gives ".gz", and "lib.d/file" gives nothing.
    const text name = last_name(path);
    const size_t dot = name.rfind(u'.');
    return dot == name.npos || dot == 0 || dot + 1 == name.size() ? text() : name.substr(dot);
}

ustring base_name(const xcontext& c, ustring path, JSValueConst ending) {
    // Stored back into the parameter because name is a view into it, and must stay valid until the
    // return copies it.
    path = with_slashes(path);
    text name = last_name(path.view());
    const ustring end = JS_IsString(ending) ? to_wstring(c, ending) : ustring();
    // An ending is cut only where it matches: "a/b.txt" with ".txt" gives "b", with ".md" it gives
    // "b.txt". An ending that is no string is ignored.
    if (!end.is_empty() && name.ends_with(end.view())) name.remove_suffix(end.view().size());
    return name;
}

ustring dir_name(ustring path) {
    path = with_slashes(path);
    text rest = path.view();
    // One slash at the end doesn't count as a separator, so "a/b/" gives "a", just as "a/b" does.
    if (rest.ends_with(u'/')) rest.remove_suffix(1);
    return rest.substr(0, rest.rfind(u'/'));
}

ustring ext_name(ustring path) { return extension(path.view()); }
bool is_absolute(tool::wchars path) { return !tool::is_relative_path(path); }
ustring normalize(tool::wchars path) { return tool::normalize_path(path); }

ustring join(rest<ustring> parts) {
    ustring all;
    for (size_t i = 0; i < parts.size(); ++i) {
        // A slash is added only if neither side brings one: "a" with "b" and "a/" with "b" both
        // give "a/b".
        if (i && !parts[i].to_slice().starts_with(u"/") && !all.to_slice().ends_with(u"/")) all += u'/';
        all += parts[i];
    }
    return tool::normalize_path(all);
}

// The library takes the target first, so the arguments change places.
tool::string relative(tool::string from, tool::string to) { return tool::url::relative_path(to, from); }

// ---- Parts: {root, dir, base, ext, name}

hvalue parse(const xcontext& c, ustring path) {
    // Views into path, which lives until the object is made. For "/home/a.txt" the parts are root
    // "/", dir "/home", base "a.txt", ext ".txt" and name "a".
    const text all = path.view(), base = last_name(all), ext = extension(all);
    const size_t slash = all.rfind(u'/');
    const text root = all.starts_with(u'/') ? u"/" : u"";
    const struct {
        const char* key;
        text value;
    } parts[] = {{"root", root},
                 {"dir", slash == all.npos ? text() : all.substr(0, std::max(slash, root.size()))},
                 {"base", base},
                 {"ext", ext},
                 {"name", base.substr(0, base.size() - ext.size())}};
    hvalue made(JS_NewObject(c));
    for (const auto& part : parts)
        JS_DefinePropertyValueStr(c, made.get(), part.key, make_string(c, ustring(part.value)), JS_PROP_C_W_E);
    return made;
}

ustring format(const xcontext& c, JSValueConst parts) {
    if (!JS_IsObject(parts)) throw om::type_error("path object expected");
    const auto part = [&](const char* key) {
        // Reading may run a getter, whose exception is passed on. A part that is missing counts as
        // empty.
        const hvalue given(JS_GetPropertyStr(c, parts, key));
        if (JS_IsException(given.get())) throw exec_exception();
        return given.is_defined() ? to_wstring(c, given.get()) : ustring();
    };
    const ustring base = part("base"), ext = part("ext");
    // The dir wins over the root, and below, a base wins over name and ext. {dir: "/a", name: "b",
    // ext: "txt"} gives "/a/b.txt", the dot being added.
    ustring all = part("dir");
    if (all.is_empty()) all = part("root");
    if (!all.is_empty() && !all.to_slice().ends_with(u"/")) all += u'/';
    if (!base.is_empty()) return all + base;
    all += part("name");
    if (!ext.is_empty() && !ext.to_slice().starts_with(u".")) all += u'.';
    return all + ext;
}

constinit const auto path_exports =
    functions(constant("delimeter", ":"), constant("sep", "/"), method<base_name>("basename", 2),
              method<dir_name>("dirname", 1), method<ext_name>("extname", 1), method<format>("format", 1),
              method<is_absolute>("isAbsolute", 1), method<join>("join", 1), method<normalize>("normalize", 1),
              method<parse>("parse", 1), method<relative>("relative", 2));

}  // namespace

constinit const builtin_module path_module{.name = "@path", .exports = path_exports, .has_default = true};

}  // namespace qjs

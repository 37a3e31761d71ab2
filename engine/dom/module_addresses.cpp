/*
 * Turns the names that scripts import into addresses, and finds those names in a script's text
 * without running it. A name with a path is resolved against the module that imports it; a package
 * has a folder, where its description tells which file comes first. The search for names cuts the
 * script behind its last likely import, then reads tokens up to there.
 */
#include "dom/module_addresses.h"

#include "foundation/json_reader.h"
#include "foundation/source_tokenizer.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"

namespace html {

bool has_path(const tool::string& module) { return module.view().find_first_of("./:") != std::string_view::npos; }

tool::string find_module(const tool::string& imported_by, tool::string name) {
    // From "app/main.js", "./list" leads to app/list.js, and "./list/" to app/list/index.js.
    if (name.to_slice().ends_with("/")) name += "index.js";
    tool::url address(name);
    if (address.scheme == "data" || address.scheme == "res") return name;
    address.parse(tool::url::combine(imported_by, name));
    // Added to the path and not to the whole address, so that a query stays behind it.
    if (address.get_extension().is_empty()) address.path += ".js";
    return address.compose();
}

tool::string package_folder(const tool::string& name) { return "modules/" + name + "/"; }

tool::string first_module_of_package(const tool::string& folder, const tool::ustring& description) {
    tool::string path = "index.js";
    if (!description.is_empty()) {
        const tool::value members = tool::xjson::parse(description);
        // Sets the path only if the member is a string: without "main", it stays index.js.
        auto read = [&](const char* member) {
            if (const tool::value v = members.get_item(member); v.is_string()) path = v.to_string_utf8();
            return tool::url(path).get_extension();
        };
        tool::string extension = read("main");
        if (extension == "cjs") extension = read("module");  // that file is for other loaders
        // Any other extension counts as part of the name: "lib/core.min" becomes lib/core.min.js.
        if (extension != "js" && extension != "mjs") path += ".js";
    }
    return tool::url::combine(folder, path);
}

// Without a look at each of its words.
bool imports_from_servers(tool::wchars script) {
    const std::u16string_view all = script.view();
    for (size_t at = all.find(u"http"); at != all.npos; at = all.find(u"http", at + 1)) {
        std::u16string_view before = all.substr(0, at);
        if (!before.ends_with(u'"') && !before.ends_with(u'\'')) continue;
        before.remove_suffix(1);
        // If only spaces are left, the search gives npos, and npos + 1 is 0: an empty text.
        before = before.substr(0, before.find_last_not_of(u' ') + 1);
        if (before.ends_with(u"from") || before.ends_with(u"import")) return true;
    }
    return false;
}

// Behind the last name that may be one. Imports stand at the beginning, and what follows may be long.
static size_t find_end_of_imports(std::u16string_view script) {
    size_t end = 0;
    for (const std::u16string_view word : {u"from", u"import"}) {
        // Goes backwards from the last occurrence to one with a quote behind it. At 0 it must
        // stop: at − 1 would wrap to npos, and the search would start from the end again.
        size_t at = script.rfind(word), next = 0;
        auto is_before_name = [&] {
            next = script.find_first_not_of(u" \t\r\n", at + word.size());
            return next != script.npos && (script[next] == u'"' || script[next] == u'\'');
        };
        while (at != script.npos && at >= end && !is_before_name()) at = at ? script.rfind(word, at - 1) : script.npos;
        if (at != script.npos && at >= end) end = std::min(script.find(u'\n', next), script.size());
    }
    return end;
}

std::vector<tool::string> imported_names(tool::wchars script) {
    std::vector<tool::string> names;
    const char16_t *next = script.begin(), *const last = next + find_end_of_imports(script.view());
    tool::source_tokenizer tokens([&]() -> char16_t { return next == last ? u'\0' : *next++; });
    using enum tool::source_tokenizer::token;
    for (bool may_follow = false;;) {
        const int token = tokens.next_token();
        if (token == end) return names;
        if (token == comment) continue;
        if (token == text && may_follow) names.push_back(tool::utf8::from_wchars(tokens.token_text()));
        // A comment between the word and the name leaves this as it was; any other token sets it
        // anew.
        may_follow = token == name && (tokens.token_text() == u"from" || tokens.token_text() == u"import");
    }
}

}  // namespace html

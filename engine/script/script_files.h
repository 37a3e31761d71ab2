// The files that a page's scripts come from, and which of them have run.
#pragma once

#include "foundation/dictionary.h"
#include "net/request.h"
#include "script/script_calls.h"

namespace qjs {

// Each runs once in a page. Known by their complete addresses.
class loaded_files {
public:
    // False when it has begun before.
    bool begin(const tool::string& url) {
        if (exports_.find(url)) return false;
        exports_.set(url, {});
        return true;
    }
    // What couldn't be loaded may be tried again.
    void forget(const tool::string& url) { exports_.remove(url); }
    void set_exports(const tool::string& url, hvalue module) { exports_.set(url, std::move(module)); }
    // Empty for a script, and for a module that is still being loaded.
    hvalue exports(const tool::string& url) const {
        const hvalue* known = exports_.find(url);
        return known ? *known : hvalue();
    }

    // Modules that others have imported: a SCRIPT that names one doesn't run it again.
    void note_import(const tool::string& url) { imported_.set(url, true); }
    bool is_imported(const tool::string& url) const { return imported_.find(url); }

    // A server may lead on to another address: what the module there imports lies beside that.
    void note_place(const tool::string& url, const tool::string& found_at) {
        if (found_at != url) places_.set(url, found_at);
    }
    tool::string place_of(const tool::string& url) const {
        const tool::string* known = places_.find(url);
        return known ? *known : url;
    }

private:
    tool::dictionary<tool::string, tool::string> places_;
    tool::dictionary<tool::string, bool> imported_;
    tool::dictionary<tool::string, hvalue> exports_;
};

// Asks for the file on behalf of the page, and waits for it.
tool::handle<html::request> load_script_file(const xcontext&, const tool::string& url, bool quiet = false,
                                             html::request::data_type = html::request::data_type::script);
// A stranger imports modules only where he may read them: their exports would tell him.
bool has_arrived(const html::request&, bool is_module = false);
// For one that was asked for before. The rest of the view goes on meanwhile.
void wait_for(html::view&, const html::request&);
// In UTF-8, whatever the file was written in.
tool::string script_text(const html::request&);

// Runs it, in a page as a classic script. False when it has run before, and when it fails, which is reported; throws
// om::type_error when it can't be loaded.
bool load_script(const xcontext&, tool::chars url);

}  // namespace qjs

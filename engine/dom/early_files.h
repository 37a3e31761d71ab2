// Files of servers that a page needs at once when their turn comes: modules, what INCLUDE puts into its markup, and
// menus, style sets or sheets of paper that have an address. They are asked for as soon as somebody knows of them, so
// that nothing has to stand still.
#pragma once

#include "net/request.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

namespace html {

enum class asker;
struct markup_source;

// Whether a file lies on this machine, and can be read at once. All else takes its time: servers bring it, or the host by
// a scheme of its own.
bool is_at_hand(const tool::string& address);

// A part of the document. What is at hand isn't asked for.
class early_files {
public:
    explicit early_files(document& page) : page_(page) {}

    // Whether the file is on its way. `arrived` hears of it then, whether it could be had or not. Whoever names the
    // address may be a part of somebody's text.
    bool ask(element& named_by, const tool::string& address, request::data_type,
             std::function<void(request&)> arrived = {});
    // With all that they need themselves.
    void ask_for_module(const tool::string& imported_by, const tool::string& name);
    void ask_for_imports(tool::wchars script, const tool::string& address);
    void ask_for_included(tool::bytes markup, const markup_source&);
    // What scripts make of the names of modules, once one of them has asked for a module itself.
    std::function<tool::string(const tool::string& imported_by, const tool::string& name)> resolve_name;

    bool is_waiting() const;
    void when_all_are_there(std::function<void()>);
    void abort();

    // What has come for whoever names it, or couldn't be had; null for all else. What was asked for to be shown isn't
    // there to be read.
    tool::handle<request> find(const element& named_by, const tool::string& address, request::data_type) const;

private:
    // A module of this machine may import others from servers.
    void look_into(const tool::string& address);
    const tool::handle<request>* find_any(const element& named_by, const tool::string&, request::data_type) const;

    document& page_;
    std::set<std::string> looked_into_;
    struct file {
        tool::handle<request> load;
        asker whom;
    };
    std::vector<file> files_;
    std::vector<std::function<void()>> told_;
};

}  // namespace html

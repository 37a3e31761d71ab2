/*
 * Keeps headers in a flat list, where index_of() finds a name before anything is stored, so that a
 * name stands there once and keeps its first place when its value changes.
 */
#include "net/headers.h"

namespace html {

int header_list::index_of(tool::chars name) const {
    for (int i = 0; i < items_.size(); ++i) {
        if (items_[i].name.to_slice().equals_ignore_case(name)) return i;
    }
    return -1;
}

const tool::string* header_list::find(tool::chars name) const {
    const int index = index_of(name);
    return index < 0 ? nullptr : &items_[index].value;
}

void header_list::set(tool::chars name, tool::string value) {
    const int index = index_of(name);
    if (index < 0)
        items_.push({name, std::move(value)});
    else
        items_[index].value = std::move(value);
}

void header_list::add(tool::chars name, tool::string value) {
    // These two gather their values: "a" and then "b" become "a, b", while another header would
    // keep "b".
    const bool is_limit =
        name.equals_ignore_case("Content-Security-Policy") || name.equals_ignore_case("Content-Disposition");
    const tool::string* before = is_limit ? find(name) : nullptr;
    set(name, before ? *before + ", " + value : std::move(value));
    last_added_ = index_of(name);
}

void header_list::go_on(tool::chars value) {
    if (last_added_ < 0) return;
    tool::string& before = items_[last_added_].value;
    before = before + " " + tool::string(value);
}

bool header_list::remove(tool::chars name) {
    const int index = index_of(name);
    if (index >= 0) items_.remove(index);
    // Removing shifts the later items, so the index may no longer fit; go_on() then drops its
    // text.
    last_added_ = -1;
    return index >= 0;
}

}  // namespace html

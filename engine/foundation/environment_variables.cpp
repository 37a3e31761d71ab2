/*
 * Keeps the engine's own table of environment variables, filled from the process's at the first
 * call that needs it and changed only there afterwards. One lock guards the table, and results are
 * built while it is held.
 */
#include "foundation/environment_variables.h"

#include <unistd.h>
#include <map>
#include <mutex>
#include <string>

namespace tool {

namespace {

struct variable_table {
    std::mutex lock;
    std::map<std::string, std::string, std::less<>> values;

    variable_table() {
        for (char** one = environ; one && *one; ++one) {
            const std::string_view text = *one;
            const size_t sign = text.find('=');
            // Entries without a name or without "=" are left out; of two with the same name, the
            // first stays.
            if (sign && sign != text.npos) values.emplace(text.substr(0, sign), text.substr(sign + 1));
        }
    }
};

variable_table& table() {
    // Never freed, so threads that still run while the process exits can use it.
    static variable_table& all = *new variable_table;
    return all;
}

}  // namespace

std::optional<string> get_variable(const string& name) {
    std::lock_guard guard(table().lock);
    const auto found = table().values.find(name.view());
    return found == table().values.end() ? std::optional<string>() : string(found->second);
}

bool set_variable(const string& name, const string& value) {
    // A name "A=B" would be read back as A by whoever gets the list.
    if (name.is_empty() || name.to_slice().contains('=') || name.to_slice().contains('\0')) return false;
    std::lock_guard guard(table().lock);
    table().values.insert_or_assign(std::string(name.view()), value.c_str());
    return true;
}

void remove_variable(const string& name) {
    std::lock_guard guard(table().lock);
    table().values.erase(name.c_str());
}

std::vector<string> all_variables() {
    std::lock_guard guard(table().lock);
    std::vector<string> all;
    for (const auto& [name, value] : table().values) all.emplace_back(name + "=" + value);
    return all;
}

std::vector<char*> pointers_to(std::vector<string>& texts) {
    std::vector<char*> all;
    for (string& text : texts) all.push_back(text.mutable_chars());
    all.push_back(nullptr);
    return all;
}

}  // namespace tool

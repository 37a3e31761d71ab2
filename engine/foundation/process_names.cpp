#include "foundation/process_names.h"

#include "foundation/name_registry.h"

namespace tool {

namespace {

grown_names& all() {
    static auto& names = *new grown_names;  // scripts may end after everything else
    return names;
}

}  // namespace

int process_name(chars name) { return all().add(name, name); }
int find_process_name(chars name) { return all().find(name); }
string process_name_text(int number) { return number < 0 ? string() : all().name(number); }

}  // namespace tool

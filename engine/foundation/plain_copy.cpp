/*
 * Copies a value into plain data, calling itself for what lists and maps contain and putting null
 * in place of what is no data. One copier serves one call of plain_copy, so all levels draw on the
 * same count of items and share the flag that tells of replaced values.
 */
#include "foundation/plain_copy.h"

namespace tool {

namespace {

class copier {
public:
    value copy(const value& v, int depth = 0) {
        switch (v.type()) {
            case value::kind::script_object:
            case value::kind::array:
            // The outermost container has depth 0, so 51 may lie within each other; one at depth
            // 51 becomes null.
            case value::kind::map: return is_too_much(depth) ? leave_out() : copy_items(v, depth + 1);
            case value::kind::object:
            case value::kind::resource:
            case value::kind::asset: return leave_out();
            // An error text becomes an ordinary one, so the copy doesn't act as an error.
            case value::kind::string: return v.units() == value::error ? value(v.get_string()) : v;
            default: return v;
        }
    }

    bool is_all = true;

private:
    value leave_out() { return is_all = false, value::make_null(); }

    bool is_too_much(int depth) const { return depth > deepest || left_ <= 0; }

    value copy_items(const value& v, int depth) {
        // Functions and bytes are script objects too, and must be told apart before their members
        // are read.
        if (v.is_script(value::script_function)) return leave_out();
        if (v.is_script(value::script_bytes)) return value::make_bytes(v.get_bytes());
        if (v.is_array()) {
            value list = value::make_array();
            for (int i = 0, count = v.size(); i < count && left_-- > 0; ++i) list.append(copy(v.get_element(i), depth));
            return list;
        }
        value map = value::make_map();
        map.set_units(value::copied_object);
        v.for_each([&](const value& key, const value& item) {
            map.set_item(key, copy(item, depth));
            return --left_ > 0;
        });
        return map;
    }

    static constexpr int deepest = 50;
    int left_ = 100'000;
};

}  // namespace

value plain_copy(const value& v, bool* is_all) {
    copier all;
    value copy = all.copy(v);
    if (is_all) *is_all = all.is_all;
    return copy;
}

}  // namespace tool

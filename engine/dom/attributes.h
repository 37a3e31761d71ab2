// The attributes of one element, and its class list split into words.
#pragma once

#include "dom/authorship.h"
#include "dom/vocabulary.h"
#include "foundation/array.h"
#include "foundation/value.h"

namespace html {

struct attribute_item {
    tool::ustring value;
    int id = 0;
    writer written_by = writer::program;
    friend bool operator==(const attribute_item&, const attribute_item&) = default;
};

// The words of a list such as that of "class", between any white space.
tool::array<tool::wchars> split_words(tool::wchars);

class attribute_bag {
public:
    tool::slice<attribute_item> items() const { return items_; }
    bool is_empty() const { return items_.is_empty(); }
    const attribute_item* find(int id) const;
    bool has(int id) const { return find(id); }
    const tool::ustring& get(int id) const;  // empty when absent
    bool get(int id, tool::ustring& out) const;
    // Answers whether the bag changed.
    bool set(int id, tool::ustring value, writer = writer::program);
    bool remove(int id);

    // All but "false", "no" and "off" is true.
    bool get_bool(int id, bool otherwise = false) const;
    int get_int(int id, int otherwise) const;

    // The words of "class", between any white space.
    tool::slice<tool::wchars> classes() const { return classes_; }
    bool has_class(tool::wchars name) const { return classes_.contains(name); }
    // Other attributes replace those of the same name.
    void merge(const attribute_bag&);

    attribute_bag() = default;
    attribute_bag(const attribute_bag&);
    attribute_bag(attribute_bag&&) = default;
    attribute_bag& operator=(attribute_bag) noexcept;
    friend bool operator==(const attribute_bag& a, const attribute_bag& b) { return a.items_ == b.items_; }

private:
    void split_classes();

    tool::array<attribute_item> items_;  // in the order they were set
    tool::array<tool::wchars> classes_;  // into the value of "class"
};

// Scripts give attributes as data, which may be anybody's: a name, a pair of name and value, or a map of them. False
// for anything else.
bool set_attributes_from_value(const tool::value&, attribute_bag&);

}  // namespace html

// What "for (… of …)" steps through: native lists of all kinds.
#pragma once

#include "foundation/resource.h"
#include "script/binding/class_table.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

class iterator : public tool::resource_x<iterator> {
public:
    // What the script's next() answers: finished(c), or next_item(c, item).
    virtual JSValue next(call&) = 0;
};

JSValue next_item(call&, JSValue item);
JSValue finished(call&);

extern const script_class iterator_class;

// Steps by numbers. Count(Source&) and Item(Source&, int) are asked anew at each step: a list may change on the way.
template <class Source, auto Count, auto Item>
class index_iterator final : public iterator {
public:
    explicit index_iterator(Source& source) : source_(&source) {}
    ~index_iterator() override {
        if constexpr (std::derived_from<Source, html::node>) release_later(source_);
    }
    JSValue next(call& c) override {
        return ++position_ < Count(*source_) ? next_item(c, to_script(c, Item(*source_, position_))) : finished(c);
    }

private:
    const tool::handle<Source> source_;
    int position_ = -1;
};

// For a row: method<iterate<element, count, item>>(symbol_iterator, 0).
template <class Source, auto Count, auto Item>
tool::handle<iterator> iterate(Source& source) {
    return new index_iterator<Source, Count, Item>(source);
}

}  // namespace qjs

// A block whose text has changed is laid out by itself. Those around it stay as they are where it asks for the same
// room.
#pragma once

#include "dom/element.h"
#include "style/computed_style.h"

#include <optional>
#include <utility>

namespace html {

// While somebody asks for a new layout of an element of which only the content has changed.
class other_content {
public:
    explicit other_content(const element& e) : before_(std::exchange(current, &e)) {}
    ~other_content() { current = before_; }
    other_content(const other_content&) = delete;

    static bool is_in(const element& e) { return current == &e; }

private:
    static inline thread_local const element* current = nullptr;
    const element* const before_;
};

// One that its containers still know as it was before.
class changed_text {
public:
    // Null where more than text stands in it, or where its containers place it by more than its size.
    static std::optional<changed_text> find(view&, element& block);

    element* block() const { return block_.get(); }
    bool is(const element& e) const { return block_.get() == &e && style_ == e.used_style_handle(); }
    // False when those around it have to be laid out, too.
    bool lay_out(view&) const;

private:
    struct line {
        float y, height, baseline;
        friend bool operator==(const line&, const line&) = default;
    };
    // What others may place themselves by, besides its width.
    struct shape {
        int least_height, most_height;
        line first, last;
        friend bool operator==(const shape&, const shape&) = default;
    };
    struct widths {
        int least, most;
        float spare;
        friend bool operator==(const widths&, const widths&) = default;
    };

    static std::optional<shape> find_shape(const element&);
    static widths widths_of(const element&);
    static widths measure_again(view&, element& container);
    bool are_containers_as_wide(view&, element& block) const;

    tool::weak_handle<element> block_;
    tool::handle<const style> style_;
    shape shape_;
    widths widths_;
};

}  // namespace html

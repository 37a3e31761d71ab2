// The kinds of fields that styles are made of, and what a part of a style does with all of its fields.
//
// Each part lists its fields once, FIELDS(type, name) …; copying, merging, comparing and hashing follow from that list.
#pragma once

#include "css/enum_value.h"
#include "foundation/weak_handle.h"
#include "style/color_value.h"
#include "style/length.h"

namespace html {

// A number that isn't set while it is infinite; it reads as 0 then.
class float_v {
public:
    constexpr float_v(float n = gool::unset_float) : n_(n) {}
    constexpr bool is_set() const { return n_ != gool::unset_float && n_ != -gool::unset_float; }
    constexpr float or_default(float otherwise = 0) const { return is_set() ? n_ : otherwise; }
    constexpr float raw() const { return n_; }

private:
    float n_;
};

// From 0 to 255; −1 isn't set, −2 inherits, and both read as opaque.
class opacity_v {
public:
    constexpr opacity_v(int n = -1) : n_(n) {}
    constexpr bool is_set() const { return n_ != -1; }
    constexpr bool is_inherit() const { return n_ == -2; }
    constexpr int or_opaque() const { return n_ < 0 ? 255 : n_; }
    constexpr int raw() const { return n_; }

private:
    int n_;
};

// A count or a bit field whose 0 means that nothing was declared.
class count_v {
public:
    constexpr count_v(int n = 0) : n_(n) {}
    constexpr operator int() const { return n_; }
    constexpr bool is_set() const { return n_ != 0; }

private:
    int n_;
};

// Fields that few elements set, in one shared block. Reading is free; writing makes the block this style's own. Only
// who does either needs to know the group.
template <class Group>
class shared_group {
public:
    const Group& operator*() const { return group_ ? static_cast<const Group&>(*group_) : none(); }
    const Group* operator->() const { return &**this; }
    Group& edit() {
        if (!group_ || group_->ref_count() > 1) group_ = new Group(**this);
        return static_cast<Group&>(*group_);
    }
    bool is_set() const { return bool(group_); }
    bool is_same_block(const shared_group& other) const { return group_ == other.group_; }

private:
    static const Group& none() {
        static const Group empty;
        return empty;
    }
    tool::handle<tool::resource> group_;
};

#define STYLE_MEMBER(type, name) type name{};

}  // namespace html

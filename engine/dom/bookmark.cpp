/*
 * Orders places in the tree, turns them into paths of numbers and back, and walks from one to the
 * next. A place is a node, an index and a side; twice the index plus the side gives one number, on
 * which both the comparison and the paths are built. The walk is split between text and element:
 * each steps within itself and hands over to a child or to the place in its parent, so a caller
 * repeats next_char or prev_char on whichever node the bookmark then names.
 */
#include "dom/bookmark.h"

#include "dom/element.h"
#include "foundation/text_lines.h"

namespace html {

bookmark::bookmark(const html::node* n, int pos, bool after)
    : node(const_cast<html::node*>(n)), pos(pos), after(after) {}
bookmark::bookmark(const bookmark&) = default;
bookmark::bookmark(bookmark&&) noexcept = default;
bookmark::~bookmark() = default;

bookmark& bookmark::operator=(bookmark other) noexcept {
    std::swap(node, other.node);
    pos = other.pos;
    after = other.after;
    return *this;
}

// Taking the node out of the tree makes the bookmark invalid, although the handle remains.
bool bookmark::is_valid() const {
    return node && pos != gool::unset_int && (node->is_attached() || node->is_document());
}

// An unset pos equals 0. The two names of one place stay different here: after character 3 is not
// equal to before character 4.
bool operator==(const bookmark& a, const bookmark& b) {
    return a.node == b.node && gool::or_zero(a.pos) == gool::or_zero(b.pos) && a.after == b.after;
}

// ---- Order

namespace {

// A place on the way up: what it is in the node, and whether it was inside one of the node's children.
struct climber {
    const node* at;
    // Twice the index, plus 1 for after; 64 bits keep the doubling from overflowing.
    int64_t place;
    bool was_deeper = false;

    explicit climber(const bookmark& b) : at(b.node.get()), place(2 * int64_t(gool::or_zero(b.pos)) + b.after) {}
    // The place becomes the one before the child just left, and was_deeper tells the two apart.
    // For child 3, before it is 6, inside it is 6 with was_deeper, and after it is 7.
    void climb() {
        place = 2 * at->index();
        at = at->parent();
        was_deeper = true;
    }
};

}  // namespace

// A bookmark without a node comes before one that has a node. Both sides climb to equal depth,
// then together until they meet in one node, where their places can be compared. In separate trees
// they meet at null, above the two roots.
int bookmark::compare(const bookmark& a, const bookmark& b) {
    if (!a.node || !b.node) return bool(a.node) - bool(b.node);
    climber x(a), y(b);
    if (x.at != y.at) {
        int down = x.at->depth() - y.at->depth();
        for (; down > 0; --down) x.climb();
        for (; down < 0; ++down) y.climb();
        while (x.at != y.at) x.climb(), y.climb();
    }
    if (x.place != y.place) return x.place < y.place ? -1 : 1;
    return x.was_deeper - y.was_deeper;
}

// a and b may come in either order. With both at the same place the range is empty and the answer
// is false.
bool bookmark::is_between(const bookmark& a, const bookmark& b) const {
    if (!is_valid() || !a.is_valid() || !b.is_valid()) return false;
    const bool in_order = compare(a, b) <= 0;
    return compare(*this, in_order ? a : b) >= 0 && compare(*this, in_order ? b : a) < 0;
}

bookmark bookmark::normalized() const {
    bookmark result = *this;
    if (is_valid()) node->normalize_position(result);
    return result;
}

bool bookmark::is_inside(const element& e) const { return is_valid() && node->is_descendant_of(e, true); }
bool bookmark::is_at_element_end() const { return is_valid() && node->is_element() && node->is_at_end(*this); }

// ---- Paths

tool::array<int> bookmark::path(const element* ancestor) const {
    tool::array<int> steps;
    if (!is_valid()) return steps;
    // Steps are gathered from the bottom up and then reversed. After character 4 of a text that is
    // child 2 of child 1 of the ancestor gives 9, 4, 2, and so the path 2, 4, 9.
    steps.push(2 * gool::or_zero(pos) + after);
    for (const html::node* n = node.get(); n && n != ancestor; n = n->parent()) steps.push(2 * n->index());
    std::reverse(steps.begin(), steps.end());
    return steps;
}

// Undoes path for the same ancestor. The steps before the last choose children, so a node there
// that is not an element gives an invalid bookmark, while an index without a child gives the place
// before the element reached so far.
bookmark bookmark::from_path(tool::slice<int> path, element& ancestor) {
    if (path.is_empty()) return {};
    const html::node* at = &ancestor;
    for (int step : path.sub_range(0, int(path.length()) - 1)) {
        const element* e = at->as_element();
        if (!e) return {};
        if (step < 0 || step / 2 >= e->child_count()) return e->position_in_parent(false);
        at = e->children()[size_t(step / 2)].get();
    }
    const int last = path[path.length() - 1];
    return {at, last >> 1, bool(last & 1)};
}

// ---- Steps. A walk enters an element at one end and leaves it by its place in the parent.

bookmark text::start_position() const { return {this, 0}; }

// For 5 characters this is pos 4 with after set. An empty text has no character to be behind, so
// its end is also its start.
bookmark text::end_position() const {
    const int length = char_data_.size();
    return {this, std::max(length - 1, 0), length > 0};
}

bool text::is_at_start(const bookmark& at) const { return at.linear() < 1; }
// Comparing the linear place accepts both names: in 5 characters, after 4 and before 5 are each
// the end.
bool text::is_at_end(const bookmark& at) const { return at.linear() >= char_data_.size(); }

char16_t text::char_at(const bookmark& at) const {
    const int i = gool::or_zero(at.pos);
    return i >= 0 && i < char_data_.size() ? char_data_[i] : 0;
}

// Crossing a character and moving on to the next are separate steps, and passed is 0 for a step
// that crosses none. In "ab", from the start: a is passed, the place is renamed to before b, b is
// passed, and the walk leaves to behind the text in its parent.
void text::next_char(bookmark& at, char16_t& passed) const {
    const int i = gool::or_zero(at.pos), length = char_data_.size();
    passed = 0;
    if (at.after && i + 1 < length) {
        at.pos = i + 1;
        at.after = false;
    } else if (!at.after && i >= 0 && i < length) {
        passed = char_data_[i];
        at.after = true;
    } else {
        at = position_in_parent(true);
    }
}

// Before character 2 is first renamed to after character 1, and the next call passes character 1.
void text::prev_char(bookmark& at, char16_t& passed) const {
    const int i = gool::or_zero(at.pos);
    passed = 0;
    if (at.after && i >= 0 && i < char_data_.size()) {
        passed = char_data_[i];
        at.after = false;
    } else if (!at.after && i > 0) {
        at.pos = i - 1;
        at.after = true;
    } else {
        at = position_in_parent(false);
    }
}

// Pos 5 in 5 characters, as normalize_position may leave it, turns into pos 4 with after set,
// which is the same linear place.
void text::clamp_position(bookmark& at) const {
    const int i = gool::or_zero(at.pos);
    if (i < 0 || char_data_.is_empty())
        at = start_position();
    else if (i >= char_data_.size())
        at = end_position();
}

// Behind the first half of a surrogate pair means behind the whole pair: with a pair at 2 and 3,
// after 2 becomes 4. The min keeps a lone first half at the end of the text from leading past the
// length.
void text::normalize_position(bookmark& at) const {
    if (!at.after) return;
    const int length = char_data_.size(), i = std::clamp(gool::or_zero(at.pos), 0, length);
    const bool is_pair = i < length && tool::is_high_surrogate(char_data_[i]);
    at.pos = std::min(i + 1 + is_pair, length);
    at.after = false;
}

void node::normalize_position(bookmark& at) const {
    if (!at.after) return;
    at.pos = gool::or_zero(at.pos) + 1;
    at.after = false;
}

bookmark element::start_position() const { return {this, 0}; }
// Without children the end is pos 0 with after set, which differs from the start, unlike in an
// empty text.
bookmark element::end_position() const { return {this, std::max(child_count() - 1, 0), true}; }
bool element::is_at_start(const bookmark& at) const { return !at.after && gool::or_zero(at.pos) == 0; }
bool element::is_at_end(const bookmark& at) const {
    return at.after && gool::or_zero(at.pos) == std::max(child_count() - 1, 0);
}

// Without children even pos 0 is out of range and becomes the end.
void element::clamp_position(bookmark& at) const {
    const int i = gool::or_zero(at.pos);
    if (i < 0)
        at = start_position();
    else if (i >= child_count())
        at = end_position();
}

namespace {

// Disabled elements, and controls in a text that is being edited, are crossed as a whole.
bool is_crossed_whole(const element& e) {
    return e.is_disabled() || (e.stored_state().has(element_state::content_editable) && e.is_atomic());
}

// Generated elements have no place among their parent's children: they lie before the first, or behind the last.
bookmark place_beside(const element& e, bool after) {
    const element* above = e.parent();
    // The index of a generated element is negative and cannot serve as a pos in the parent.
    if (e.index() >= 0 || !above) return e.position_in_parent(after);
    return e.tag == tag::pseudo_after ? above->end_position() : above->start_position();
}

}  // namespace

// Passes no character itself. From before child i the walk enters that child at its start; from
// after it, it goes on to before i + 1, or leaves when there is none. An element crossed as a
// whole goes straight to its end and out on the next call, so its children are not entered.
void element::next_char(bookmark& at, char16_t& passed) const {
    const int i = gool::or_zero(at.pos);
    passed = 0;
    if (is_crossed_whole(*this))
        at = is_at_end(at) ? place_beside(*this, true) : end_position();
    else if (at.after && i + 1 < child_count())
        at = {this, i + 1};
    else if (at.after)
        at = place_beside(*this, true);
    else if (i >= 0 && i < child_count())
        at = children()[size_t(i)]->start_position();
    else
        at = end_position();
}

// Going backwards, a child is entered at its end, and the element is left to the place before it.
void element::prev_char(bookmark& at, char16_t& passed) const {
    const int i = gool::or_zero(at.pos);
    passed = 0;
    if (is_crossed_whole(*this))
        at = is_at_start(at) ? place_beside(*this, false) : start_position();
    else if (at.after && i >= 0 && i < child_count())
        at = children()[size_t(i)]->end_position();
    else if (at.after)
        at = start_position();
    else if (i > 0)
        at = {this, i - 1, true};
    else
        at = place_beside(*this, false);
}

}  // namespace html

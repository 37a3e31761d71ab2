/*
 * Makes an element's children fit a list of content. Each list goes through show_list(), which
 * pairs what is there with the new items, and show() then patches, builds or passes on nodes; a
 * component's own list comes back to show_list() by way of show_component(). Meanwhile the nodes
 * to be seen gather in shown_, in their final order, and those without an item in leaving_. Only
 * when all that is done does remove_leaving() take nodes out and arrange() put the others in
 * order, so that scripts run by components don't meet half-moved children.
 */
#include "script/components/child_patch.h"

#include "script/components/child_matching.h"
#include "script/components/content_places.h"
#include "script/components/element_patch.h"
#include "script/dom/content_element.h"
#include "script/dom/kept_values.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

namespace {

using html::element;
using html::node;

node* node_in(const hvalue& item) { return find_native<node>(native_in(item.get())); }

// The node, or all that the component shows whose place begins with it.
node_list all_of(const xcontext& c, node& n) {
    element* const placed = component_placed_at(c, n);
    return placed ? nodes_at(place_of(c, *placed)) : node_list{&n};
}

// Of these neighbours, one for each piece of content.
node_list pieces_of(const xcontext& c, tool::slice<tool::handle<node>> nodes) {
    node_list pieces;
    const node* end = nullptr;  // of a component's place
    for (const tool::handle<node>& n : nodes) {
        if (!end) pieces.push(n);
        if (n == end) {
            end = nullptr;
        } else if (!end) {
            const node_list all = all_of(c, *n);
            if (all.size() > 1) end = all.back().get();
        }
    }
    return pieces;
}

}  // namespace

// Most elements hold one text, and most keep it.
bool child_patch::is_text_there(const std::vector<content_item>& content) const {
    const auto& there = place_->children();
    if (content.size() != 1 || there.size() != 1 || !JS_IsString(content[0].value.get())) return false;
    const node& only = *there.front();
    // An empty text may be the mark of a component's place, so it takes the long way.
    return only.is_text() && !only.chars().is_empty() && !keeper_of(c_).places_in(*place_) &&
           to_wstring(c_, content[0].value.get()) == only.chars();
}

void child_patch::run(const std::vector<content_item>& content) {
    if (is_text_there(content)) return;
    show_list(*place_, pieces_of(c_, place_->children()), content);
    // Has to come before arrange(), which counts the children and reckons with their indexes.
    remove_leaving();
    arrange(0, true);
}

void child_patch::run_again(const virtual_node& component, node& known) {
    // Rendering runs scripts, which may drop either node, so both are held.
    const tool::handle<node> keep(&known), before(known.prev_sibling());
    const bool is_alone = all_of(c_, known).size() == place_->child_count();
    show_component(component, &known);
    remove_leaving();
    // Reckoned only now, and from the neighbour, because the known child may have been replaced.
    // With the neighbour at index 2 the component begins at 3; if it has gone elsewhere, at 0.
    arrange(before && before->is_attached() && before->parent() == place_.get() ? before->index() + 1 : 0, is_alone);
}

node_list child_patch::make(const virtual_node& component) {
    show_component(component, nullptr);
    return std::move(shown_);
}

void child_patch::show_list(node& owner, const node_list& there, const std::vector<content_item>& content) {
    check_nesting(++depth_);
    std::vector<int> matches(content.size(), -1);
    if (!there.is_empty()) {
        const content_places before = places_in(c_, owner, there.size());
        std::vector<placed_child> children, wanted;
        children.reserve(size_t(there.size())), wanted.reserve(content.size());
        for (int i = 0; i < there.size(); ++i) {
            const uint32_t place = before.of_children[size_t(i)];
            // A node that a script gave gets an empty identity, so that no markup can take it
            // over. It goes on only if the content gives the same node again.
            children.push_back({place == place_of_given ? child_identity() : child_identity::of(c_, *there[i]), place});
        }
        child_matching matching(std::move(children), before.count);
        for (const content_item& item : content) {
            wanted.push_back({child_identity::of(c_, item.value), item.place});
            // Before match(), or another item could be paired with this very node. If it isn't
            // among the children the index is −1, which take() ignores.
            if (node* given = node_in(item.value)) matching.take(there.index_of(given));
        }
        matches = matching.match(wanted);
        for (int i = 0; i < there.size(); ++i) {
            // Only gathered here, before any component of the new content runs.
            if (matching.is_left(i)) leave(*there[i]);
        }
    }
    content_places now;
    for (size_t i = 0; i < content.size(); ++i) {
        const uint32_t place = content[i].place;
        const int pieces = show(content[i].value, matches[i] < 0 ? nullptr : there[matches[i]].get());
        // One entry for each piece, so that the next run can tell which child came from where.
        // Pieces at places 0 and 2 with nothing at 1 give {0, 2} and a count of 3, and from that
        // the next matching sees that place 1 was empty.
        now.of_children.insert(now.of_children.end(), size_t(pieces),
                               node_in(content[i].value) ? place_of_given : place);
        if (!is_place_in_list(place)) now.count = place + 1;
    }
    note_places(c_, owner, std::move(now));
    --depth_;
}

// Answers how many pieces it has come to.
int child_patch::show(const hvalue& item, node* known) {
    if (item.is_empty()) return 0;
    if (node* given = node_in(item)) {
        check_crossing(*given, *place_);
        // The list is copied, as the fragment loses its children once arrange() moves them.
        const node_list all = given->is_fragment() ? node_list(given->children()) : node_list{given};
        shown_.push_range(all);
        return all.size();
    }
    const virtual_node wanted = virtual_node::is_one(c_, item.get()) ? virtual_node(c_, item.get()) : virtual_node();
    if (wanted && wanted.is_component()) return show_component(wanted, known);
    if (!known) {
        build(c_, item.get(), place_.get(), shown_);
    } else {
        // A known text needs nothing done: matches() has asked for the same text.
        if (element* e = known->as_element()) patch_element(c_, *e, wanted);
        shown_.push(known);
    }
    return 1;
}

int child_patch::show_component(const virtual_node& component, node* known) {
    // The known child is the component's element or the beginning of its place. Either leads to
    // the element that its state is kept with; without one the component is built anew.
    element* e = !known ? nullptr : known->is_element() ? known->as_element() : component_placed_at(c_, *known);
    render_frame frame(c_, e ? kept_with(c_, *e, symbol::context) : hvalue());
    const shown_component made = e ? patch_component(c_, *e, component, place_.get(), frame)
                                   : build_component(c_, component, place_.get(), frame);
    if (known && made.has_thrown) {  // it tries again after the next change
        // What was shown before stays as it was, and still counts as one piece.
        shown_.push_range(all_of(c_, *known));
        return 1;
    }
    // A component may change from an element to a place, or back. Then the known child is neither
    // of the new ones, and leaves with all that belongs to it.
    const bool has_stayed = known && (known == made.element.get() || known == made.place.begin.get());
    if (known && !has_stayed) leave(*known);
    if (made.element) shown_.push(made.element);
    if (!made.place) return made.element ? 1 : 0;
    node_list there;
    if (has_stayed) {
        const node_list all = nodes_at(made.place);
        // The marks themselves mustn't be paired with items: of begin, a, b, end only a and b are
        // left.
        there = pieces_of(c_, all.to_slice().sub(1, size_t(all.size()) - 1));
        if (there.back() == made.place.end) there.pop();
    }
    shown_.push(made.place.begin);
    // Its places are noted with the beginning mark, not with the element around it, so they are
    // counted apart from those outside.
    show_list(*made.place.begin, there, flat_children(c_, made.list.get()));
    shown_.push(made.place.end);
    // With what the list has read. A script in it may have waited until the page had gone.
    if (element* placed = component_placed_at(c_, *made.place.begin)) set_component(c_, *placed, component, frame);
    return 1;
}

void child_patch::leave(node& n) { leaving_.push_range(all_of(c_, n)); }

void child_patch::remove_leaving() {
    for (const tool::handle<node>& n : leaving_) {
        // A script may have moved the node elsewhere meanwhile, and there it stays.
        if (n->parent() == place_.get()) n->remove(true, place_->view());
    }
}

// What stands right already isn't touched, and what only moves keeps its focus.
void child_patch::arrange(int from, bool are_all) {
    html::view* v = place_->view();
    node_list fresh;
    for (const tool::handle<node>& n : shown_) {
        if (n->parent() == place_.get() && n->is_attached()) continue;
        fresh.push(n);
        if (!v) v = n->view();  // which it leaves for a place that isn't shown
    }
    if (!fresh.is_empty())
        place_->insert_children_at(std::min(from + shown_.index_of(fresh[0]), place_->child_count()), fresh, v);
    // If every child is new, they are in order already. Children that aren't in shown_ rule out
    // arranging all at once, so the loop then goes index by index from the first of ours.
    if (fresh.size() == place_->child_count() || (are_all && place_->arrange_children(shown_, v))) return;
    // There are others, too.
    for (int i = 0; i < shown_.size() && from + i < place_->child_count(); ++i) {
        if (place_->children()[size_t(from + i)] != shown_[i]) place_->insert_child(from + i, shown_[i], v);
    }
}

}  // namespace qjs

/*
 * Builds what a USE element shows and works out where it goes. copy_referenced finds the element
 * referred to, turns down loops, deep nesting and whatever would pass the limit of the page, and
 * gives back a clone owned by the USE element. get_copy_transform and get_copy_clip then take that
 * clone with the size said on the USE element. The count of copied elements is shared by the whole
 * document and falls again as copies go.
 */
#include "layout/svg/svg_copies.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/element_walker.h"
#include "dom/vocabulary.h"
#include "graphics/fit_transform.h"
#include "layout/svg/svg_lengths.h"
#include "layout/svg/svg_shapes.h"

namespace html::svg {

namespace {

bool has_own_plane(const element& e) {
    static const int symbol = tag::id_of_name("symbol");
    return e.tag == symbol || e.tag == tag::svg;
}

// Nothing but drawings: what a page has beside them may act by itself, and would do so again and again. Copies within
// copies end where one would show itself, or what nobody draws by hand.
bool may_be_copied(const element& use, const element& referenced) {
    if (!has_own_plane(referenced) && !referenced.is_inside_svg()) return false;
    constexpr int deepest = 6;
    int copies = 0;
    for (const element* at = &use; at; at = at->style_parent()) {
        // The id is compared as well, since a copy met on the way up is another object than its
        // source, which the first test alone would miss.
        if (at == &referenced ||
            (at->tag == referenced.tag && at->get_attribute(attr::id) == referenced.get_attribute(attr::id)))
            return false;
        // The asking element counts too: six in a chain pass, a seventh gets nothing.
        copies += at->tag == tag::use;
    }
    return copies <= deepest;
}

class copied_elements final : public tool::resource_x<copied_elements> {
public:
    int count = 0;

    static copied_elements& of(document& page) {
        tool::array<tool::handle<tool::resource>>& all = page.extras().resources;
        for (const tool::handle<tool::resource>& r : all) {
            if (auto* found = tool::as<copied_elements>(r.get())) return *found;
        }
        const tool::handle<copied_elements> made = new copied_elements;
        all.push(made);
        return *made;
    }
};

// Goes with its copy.
class share_of_copied final : public tool::resource {
public:
    share_of_copied(copied_elements& all, int count) : all_(&all), count_(count) { all.count += count; }
    ~share_of_copied() override { all_->count -= count_; }

private:
    // A handle, so that the counter is still there when the destructor takes its share back.
    const tool::handle<copied_elements> all_;
    const int count_;
};

}  // namespace

tool::handle<element> copy_referenced(view& v, element& use) {
    const tool::handle<element> referenced = find_referenced(use);
    if (!referenced || !may_be_copied(use, *referenced)) return nullptr;
    // What is only shown by copies tells of its changes, too. A control around it may replace it then.
    element_walker walk(*referenced);
    int count = 0;
    for (tool::handle<element> e = referenced; e; e = walk.next(), ++count) {
        if (shows_page(*e)) return nullptr;
        e->ensure_layout(v);
    }
    copied_elements& all = copied_elements::of(*use.get_document());
    // Asked before cloning, so that a tree too large is never built. At a limit of 100,000 with
    // 99,990 counted, ten more fit and eleven don't.
    if (all.count + count > most_copied_elements) return nullptr;
    tool::handle<element> copy = referenced->clone_element(true, true);
    // Only children of the result are drawn, so a plain shape needs a group around it to be drawn
    // itself.
    if (!has_own_plane(*copy)) {
        tool::handle<element> group = element::create_synthetic(tag::g);
        group->append_child(copy);
        copy = group;
    }
    copy->set_owner(&use);
    copy->extras().resources.push(new share_of_copied(all, count));
    return copy;
}

static gool::sizef get_copy_size(view& v, const element& use, gool::sizef view_box) {
    const attribute_lengths own(v, use, use.attributes(), view_box);
    return {use.has_attribute(attr::width) ? own.x(attr::width) : view_box.width,
            use.has_attribute(attr::height) ? own.y(attr::height) : view_box.height};
}

gool::affine_t get_copy_transform(view& v, const element& use, const element& copy, gool::sizef view_box) {
    const gool::rectf shown = read_view_box(copy.get_attribute(attr::viewbox));
    if (!has_own_plane(copy) || shown.is_empty()) return {};
    // A view box of 10 by 10 shown at 100 by 100 is made ten times larger.
    return gool::geom::fit_transform(read_aspect_mode(copy), shown,
                                     gool::rectf::at({}, get_copy_size(v, use, view_box)));
}

gool::rectf get_copy_clip(view& v, const element& use, const element& copy, gool::sizef view_box) {
    static const int overflow = attr::id_of_name("overflow");
    gool::affine_t back;
    if (!has_own_plane(copy) || copy.get_attribute(overflow) == u"visible" ||
        !get_copy_transform(v, use, copy, view_box).invert(back))
        return {};
    // The box is known in the plane of the USE element, so it goes back through the transform: at
    // ten times the size, 100 by 100 becomes 10 by 10.
    return back.map_box(gool::rectf::at({}, get_copy_size(v, use, view_box)));
}

}  // namespace html::svg

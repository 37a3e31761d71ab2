#include "layout/width_pass.h"

#include "foundation/hashes.h"
#include "foundation/patience.h"
#include "foundation/scope.h"
#include "layout/item_stretches.h"
#include "layout/layout_flow.h"
#include "layout/used_sizes.h"
#include "view/view.h"

namespace html {

namespace {
constexpr size_t most_results = 3;  // besides the one that the element shows
}

void kept_results::keep(result r) {
    if (results_.size() == most_results) results_.erase(results_.begin());
    results_.push_back(std::move(r));
}

const kept_results::result* kept_results::find(int box_width) const {
    for (const result& r : results_) {
        if (r.box_width == box_width) return &r;
    }
    return nullptr;
}

namespace layout {

namespace {

thread_local unsigned laid_out = 0;

// Every float that reaches below the block's upper edge, seen from the block.
uint64_t describe_surroundings(const floats_ctx& floats, gool::point offset) {
    uint64_t sum = 0;
    for (auto f = floats.floats().rbegin(); f != floats.floats().rend() && f->lowest_so_far >= offset.y; ++f) {
        if (f->area.bottom < offset.y) continue;
        gool::rect area = f->area.translated(-offset.x, -offset.y);
        for (int n : {area.left, area.top, area.right, area.bottom, f->side})
            sum = (sum ^ uint32_t(n)) * 0x9E3779B97F4A7C15u + 1;
    }
    return sum;
}

// Those in percent may change while the box keeps its width.
unsigned describe_insets(const layout_record& l) {
    const gool::insets inner = l.inner_insets();
    unsigned sum = 0;
    for (int side = 0; side < 4; ++side) sum = sum * 0x9E3779B1u + unsigned(inner[side]);
    return sum;
}

// The height that an element has until its height pass: none, so that an empty one runs it too.
constexpr int not_yet = -1;

// One element's part of a pass, with the floats that it shares with others.
class width_pass {
public:
    width_pass(view& v, element& e)
        : view_(v),
          element_(e),
          l_(e.layout()),
          is_root_(is_formatting_root(v, e) || &find_formatting_root(v, e) == &e),
          float_container_(v.float_container, is_root_ ? &e : &find_formatting_root(v, e)) {}

    int run(int width) {
        l_.width = width;
        int box_width = get_client_box(view_, element_).width();
        take_out_floats();
        // They were another root's before this element became one.
        if (l_.kept && is_formatting_root(view_, element_)) l_.kept->own_floats.clear();
        uint64_t surroundings = is_root_ || !shared_floats() ? 0 : describe_surroundings(*shared_floats(), offset());
        bool same_surroundings = surroundings == (l_.kept ? l_.kept->surroundings : 0);
        const unsigned insets = describe_insets(l_);
        const bool same_insets = std::exchange(l_.last_insets, insets) == insets;
        if (is_current(box_width) && same_surroundings && same_insets) {
            put_in_floats();
            return l_.min_content_height;
        }

        // Boxes within boxes may need as many passes as there are widths for each of them: those around try two.
        if (gool::is_set(l_.min_content_height) && tool::patience::is_over()) return l_.min_content_height;

        // Only results of the running pass are worth keeping: when a window changes its size, the old widths don't come
        // back.
        bool may_keep =
            element_.flow().keeps_results() && surroundings == 0 && (!l_.kept || l_.kept->own_floats.empty());
        if (may_keep && same_surroundings && l_.last_pass == pass_scope::current()) keep_current();
        const kept_results::result* known = may_keep && l_.kept ? l_.kept->find(box_width) : nullptr;
        if (l_.kept || surroundings) kept().surroundings = surroundings;
        l_.last_pass = pass_scope::current();
        if (l_.floats) l_.floats->clear();
        l_.layer_cache = nullptr;  // a picture of the earlier lines
        if (known) return put_back(kept_results::result(*known));

        size_t floats_before = shared_floats() ? shared_floats()->floats().size() : 0;
        l_.laid_out_width = box_width;
        l_.laid_out_height = not_yet;
        note_item_change(element_, item_change::places);
        ++laid_out;
        const gool::insets padding = l_.padding;
        const int height = element_.flow().layout_width(view_, element_, width);
        // The container has shared out its room among the springs around the box, of which the box itself knows
        // nothing.
        for (int side : {0, 2}) {
            if (element_.used_style().padding[size_t(side)].is_flex()) l_.padding[side] = padding[side];
        }
        if (!is_root_) note_floats(floats_before);
        return height;
    }

private:
    bool is_current(int box_width) const {
        return l_.has_intrinsic_widths() && gool::is_set(l_.min_content_height) && l_.laid_out_width == box_width;
    }

    // ---- Floats that belong to a formatting root further up

    floats_ctx* shared_floats() const { return view_.float_container->layout().floats.get(); }
    gool::point offset() const { return float_space(view_, element_).offset(); }
    kept_results& kept() {
        if (!l_.kept) l_.kept = std::make_unique<kept_results>();
        return *l_.kept;
    }

    void take_out_floats() {
        if (!l_.kept || !shared_floats() || shared_floats()->is_empty()) return;
        shared_floats()->remove(l_.kept->own_floats);
    }

    void put_in_floats() {
        if (!l_.kept || l_.kept->own_floats.empty()) return;
        gool::point from_root = offset();
        layout_record& root = view_.float_container->layout();
        if (!root.floats) root.floats = std::make_unique<floats_ctx>();
        for (floats_ctx::placed_float f : l_.kept->own_floats) {
            f.area = f.area.translated(from_root);
            f.box->set_layout_position(f.area.left + f.at.x, f.area.top + f.at.y);
            root.floats->add(std::move(f));
        }
    }

    void note_floats(size_t count_before) {
        if (l_.kept) l_.kept->own_floats.clear();
        const floats_ctx* all = shared_floats();
        if (!all || all->floats().size() <= count_before) return;
        gool::point from_root = offset();
        for (size_t i = count_before; i < all->floats().size(); ++i) {
            floats_ctx::placed_float f = all->floats()[i];
            f.area = f.area.translated(-from_root.x, -from_root.y);
            kept().own_floats.push_back(std::move(f));
        }
    }

    // ---- Results for other widths

    void keep_current() {
        if (!l_.has_intrinsic_widths() || !gool::is_set(l_.min_content_height)) return;
        kept_results::result r = {l_.laid_out_width,  l_.height,         l_.min_content_height, l_.max_content_height,
                                  l_.baseline_offset, l_.content_extent, l_.needs_distribution, {}};
        r.places.reserve(l_.items.size());
        for (const tool::handle<element>& item : l_.items) {
            const layout_record& c = item->layout();
            r.places.push({c.x, c.y, c.width, c.height, c.margins, c.border_widths, c.padding, c.inner_border_widths,
                           c.inner_padding, c.placed});
        }
        kept().keep(std::move(r));
    }

    // Walks the items in their order, so that those beside floats meet them as they did before.
    int put_back(kept_results::result r) {
        note_item_change(element_, item_change::places);
        if (item_stretches* own = item_stretches::find(element_)) own->forget_places();
        l_.laid_out_width = r.box_width, l_.laid_out_height = not_yet;
        l_.min_content_height = r.min_content_height, l_.max_content_height = r.max_content_height;
        l_.baseline_offset = r.baseline_offset;
        // Its own height is that of its next height pass; items may refer to the one that they had.
        tool::auto_state<int> height(l_.height, r.height);
        l_.content_extent = r.content_extent, l_.needs_distribution = r.needs_distribution;
        for (int i = 0; i < l_.items.size() && i < r.places.size(); ++i) {
            tool::handle<element> item = l_.items[i];
            if (!item->has_box()) continue;
            const kept_results::child_place& place = r.places[i];
            layout_record& c = item->layout();
            c.x = place.x, c.y = place.y;
            if (item->is_out_of_flow(view_)) continue;
            c.margins = place.margins, c.border_widths = place.border_widths, c.padding = place.padding;
            c.inner_border_widths = place.inner_border_widths, c.inner_padding = place.inner_padding;
            c.placed = place.placed;
            item->set_width(view_, place.width);
            item->set_height(view_, place.height);
            if (item->float_side(view_)) float_space(view_, element_).put(*item);
        }
        return l_.min_content_height;
    }

    view& view_;
    element& element_;
    layout_record& l_;
    const bool is_root_;
    tool::auto_state<element*> float_container_;
};

}  // namespace

unsigned elements_laid_out() { return laid_out; }

int lay_out_at_width(view& v, element& e, int width) {
    tool::handle<element> keep(&e);
    return width_pass(v, e).run(width);
}

}  // namespace layout
}  // namespace html

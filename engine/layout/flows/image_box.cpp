// Elements whose content is one picture: as large as it is, or in its proportions where one side is given.
#include "dom/document.h"
#include "dom/script_links.h"
#include "dom/script_picture.h"
#include "foundation/text_convert.h"
#include "graphics/drawing_interface.h"
#include "layout/flows/picture_choice.h"
#include "layout/flows/picture_flow.h"
#include "layout/paint/box_shape.h"
#include "layout/paint/cropped_image.h"
#include "layout/used_sizes.h"
#include "style/animation/image_animator.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "view/view.h"

namespace html {

namespace {

// Shows one picture as the content of an element and derives the box's size from it. load_picture
// stores a shown_picture in the flow state of the element's layout record, when items are built or
// a source attribute changes, and measuring and drawing read it from there. An image still on its
// way comes in later through element::image_changed, which passes it to the flow. Where loading
// has failed, a synthetic element with the page's own words may stand in for the picture in both
// measuring and drawing.
struct shown_picture final : tool::resource_x<shown_picture> {
    tool::string url;  // as the element names it
    gool::image_ref source;
    float density = 1;                    // its pixels in one of the page
    tool::handle<element> words;          // what the page says in place of a missing one
    tool::handle<const style> worded_in;  // the element's style, from which they have theirs
};

// Can be null as long as load_picture has stored nothing, so a caller either checks it or, like
// find_words, relies on its own callers to have done so.
shown_picture* picture_of(const element& e) { return tool::as<shown_picture>(e.layout().flow_state.get()); }

gool::image* image_of(const element& e) {
    const shown_picture* picture = picture_of(e);
    return picture ? picture->source.image() : nullptr;
}

element* words_of(const element& e) {
    shown_picture* picture = picture_of(e);
    element* words = picture ? picture->words.get() : nullptr;
    // The words take their style from the element, so when that has another style object, theirs
    // and their layout are made anew; the exchange notes the new one in the same step. As
    // worded_in is a handle, the old style stays alive, and no new one can turn up at its address
    // and pass for it.
    if (words && std::exchange(picture->worded_in, &e.used_style()) != &e.used_style()) {
        words->reset_subtree_style();
        words->drop_layout();
    }
    return words;
}

// Needs a stored picture. It has to run again whenever the source, its state or the text changes:
// old words are dropped first, so a picture that has arrived clears them, and one still loading
// has none.
void find_words(element& e) {
    shown_picture* picture = picture_of(e);
    const tool::ustring words = e.get_attribute(attr::alt);
    picture->words = nullptr;
    if (picture->source.record().state != image_rec::progress::failed) return;
    if (e.tag == tag::object && !e.children().is_empty()) {
        picture->words = element::create_synthetic(tag::div);
        picture->words->set_owner(&e);
        // The children are cloned, so the originals keep their place in the document.
        for (const tool::handle<node>& child : e.children()) picture->words->append_child(child->clone());
        return;
    }
    if (words.is_empty()) return;
    picture->words = element::create_synthetic(tag::text);
    picture->words->set_owner(&e);
    picture->words->append_child(new text(words));
}

// An IMG without a source, or for whose missing picture the page wants to see nothing.
bool is_nothing(const element& e) {
    const shown_picture* picture = picture_of(e);
    if (e.tag != tag::img || !picture || picture->source.image()) return false;
    // An empty alt gives find_words nothing to show, and the failed picture then takes no room.
    // Without that attribute it keeps the square from natural_size.
    return picture->url.is_empty() || (picture->source.record().state == image_rec::progress::failed &&
                                       e.has_attribute(attr::alt) && !picture->words);
}

// In device pixels. What isn't there yet has the proportions of a square.
gool::size natural_size(const view& v, const element& e) {
    constexpr int css_ppi = 96;
    if (is_nothing(e)) return {};
    const gool::image* image = image_of(e);
    const gool::size own = image ? image->get_natural_size() : gool::size{16, 16};
    const gool::size ppi = v.pixels_per_inch();
    // Multiplies before it divides, so that whole numbers lose less: 200 pixels at 144 per inch
    // give 200 * 144 / 96 = 300.
    const gool::size size{own.width * ppi.width / css_ppi, own.height * ppi.height / css_ppi};
    // A density of 2 makes those 300 into 150, while a zoom of 2 halves the divisor and so doubles
    // the size. The square in place of a picture has no density and counts as 1.
    const float density = (image ? picture_of(e)->density : 1) / e.used_style().zoom.or_default(1);
    return density == 1 ? size
                        : gool::size{int(std::lround(float(size.width) / density)),
                                     int(std::lround(float(size.height) / density))};
}

int own_width(view& v, const element& e) {
    element* words = words_of(e);
    if (!words) return natural_size(v, e).width;
    // The words are laid out on demand, and this must come before their width is asked for.
    words->ensure_layout(v);
    return layout::get_max_content_width(v, *words);
}

// By as much as another length grows or shrinks.
int scaled(int length, int to, int from) {
    // The product is taken in 64 bits, so it can't overflow before the cap applies. A from of 0
    // counts as 1 to keep the division valid. As an example, a length of 300 with to at 100 and
    // from at 200 becomes 150.
    constexpr int64_t largest = 1 << 25;
    return int(std::min(int64_t(length) * to / std::max(1, from), largest));
}

// Of a picture that would be that high. Limits of its height make it narrower or wider, in its proportions.
int width_within_heights(view& v, const element& e, gool::size own, int height, int insets) {
    const style& s = e.used_style();
    // The insets come off each limit, because it is compared with the height of the picture alone:
    // 120 with insets of 20 allows 100. A limit that is no definite length is left out.
    auto limit = [&](const size_v& length) {
        return length.is_definite_length() ? layout::to_pixels(v, e, length, layout::axis::vertical, 0) - insets
                                           : gool::unset_int;
    };
    if (const int most = limit(s.max_height); gool::is_set(most)) height = std::min(height, most);
    // Comes after the greatest height and so wins where the two conflict. A picture of 400 by 200
    // that may be 100 high at most ends up 200 wide.
    if (const int least = limit(s.min_height); gool::is_set(least)) height = std::max(height, least);
    return height == own.height ? own.width : scaled(own.width, height, own.height);
}

// What a share of the height refers to; 0 where that is open, as in text whose height follows from what it holds.
int height_around(view& v, const element& e) {
    const element* block = e.layout_parent();
    return block && block->is_text_block() ? layout::get_fixed_height(v, *block)
                                           : layout::get_container_size(v, e).height;
}

void report_end(view& v, element& e, const gool::image_ref& picture) {
    if (e.tag == tag::video) return;  // its film tells of itself
    // Where the element has a script_picture, that one decides whether this picture is told of.
    if (script_picture* known = script_picture::of(e); known && !known->tells(picture)) return;
    event_behavior notice(&e, &e, picture.image() ? behavior_code::image_load : behavior_code::image_error);
    v.post_event(notice);
}

// The two states are set apart from each other: a picture still on its way can be busy and
// incomplete at once, while a failed one is only incomplete.
void set_states(view& v, element& e, bool is_loading, bool is_missing) {
    is_loading ? e.set_state(&v, element_state::busy) : e.clear_state(&v, element_state::busy);
    is_missing ? e.set_state(&v, element_state::incomplete) : e.clear_state(&v, element_state::incomplete);
}

// Who shows a picture names it in a way of its own; drawings do it as links.
int source_attribute(const element& e) {
    // These names are turned into ids once, at the first call. A drawing's xlink:href counts only
    // where it has no href.
    static const int image = tag::id_of_name("image"), xlink_href = attr::id_of_name("xlink:href"),
                     data = attr::id_of_name("data"), poster = attr::id_of_name("poster");
    if (e.tag == tag::object) return data;
    if (e.tag == tag::video) return poster;
    return e.tag != image ? int(attr::src) : e.has_attribute(attr::href) ? int(attr::href) : xlink_href;
}

// Each load stores a new shown_picture instead of changing the old one, so when a different image
// asked for earlier arrives late, image_changed finds that its record doesn't match and leaves it
// alone.
void load_picture(view& v, element& e) {
    document* page = e.get_document();
    const picture_choice chosen = choose_picture(v, e);
    tool::string url;
    if (!page || chosen.url.is_empty())
        e.resolve_resource_url(source_attribute(e), url);
    else
        url = page->resolve_url(chosen.url);
    // An icon without a source is named by its type, so a type of "close" asks for "icon:close".
    if (url.is_empty() && e.tag == tag::icon && e.has_attribute(attr::type))
        url = tool::string("icon:") + tool::utf8::from_wchars(e.get_attribute(attr::type)).to_slice();
    // Without a document no image can be asked for, and what the flow state holds stays as it was.
    if (!page) return;

    tool::handle<shown_picture> picture = new shown_picture;
    picture->url = url;
    picture->density = chosen.density;
    // Has to be stored before find_words, which looks for it there.
    e.layout().flow_state = picture;
    // Having no source is neither loading nor failure, so both states are cleared and no event is
    // posted.
    if (url.is_empty()) return set_states(v, e, false, false);
    picture->source = page->get_image(url, &e);
    const image_rec& record = picture->source.record();
    const bool is_loading = record.state == image_rec::progress::requested;
    find_words(e);
    set_states(v, e, is_loading, !record.image);
    // An image that is already there, or has already failed, is reported at once; for one still
    // requested, image_changed does it later.
    if (!is_loading) report_end(v, e, picture->source);
}

// Its own size counts where the style leaves one open, also to a box that is as wide as what it holds.
void show_other_picture(view& v, element& e) {
    const style& s = e.used_style();
    // With both sides fixed by the style, another picture can't change the layout, and drawing
    // again is enough.
    if (!s.width.is_definite_length() || !s.height.is_definite_length() || s.is_intrinsically_sized()) {
        e.drop_intrinsic_sizes();
        v.request_relayout(e);
    }
    v.refresh_element(e);
}

// Where the whole picture lies: it may reach out of its box, or leave some of that free.
gool::rectf fit_picture(view& v, const element& e, gool::size own, const gool::rectf& room) {
    const int way = e.used_style().object_fit.or_default();
    // Besides the plain stretch, this keeps a picture without width or height away from the
    // divisions below.
    if (way == object_fit::fill || own.width <= 0 || own.height <= 0) return room;
    const float across = room.width() / float(own.width), down = room.height() / float(own.height);
    // A picture of 200 by 100 in a room of 100 by 100 has the ratios 0.5 and 1. Cover takes 1 and
    // reaches out sideways; the last case takes 0.5 and makes it 100 by 50. That case also serves
    // scale_down, which then only has to rule out enlarging.
    float scale = way == object_fit::none    ? 1
                  : way == object_fit::cover ? std::max(across, down)
                                             : std::min(across, down);
    if (way == object_fit::scale_down) scale = std::min(scale, 1.0f);
    const gool::sizef size{float(own.width) * scale, float(own.height) * scale};
    const auto& [left, top, right, bottom] = e.used_style().rare->object_position;
    auto place = [&](const size_v& start, const size_v& end, bool horizontal) {
        // Negative where the picture is larger than the room, and the same sums then shift it
        // outward: 50% of -100 moves it 50 to the left.
        const float free = horizontal ? room.width() - size.width : room.height() - size.height;
        // The end side counts only where the start side is open, and with both open the picture is
        // centred. For 25% with 40 free, the start side places it at 10 and the end side at 40 -
        // 10 = 30.
        const size_v& given = start.is_undefined_or_auto() ? end : start;
        if (given.is_undefined_or_auto()) return free / 2;
        const pixels p(v, e, given);
        const float distance = given.is_percent() ? float(given.number() / 100) * free : horizontal ? p.x() : p.y();
        return &given == &start ? distance : free - distance;
    };
    const gool::rectf placed =
        gool::rectf::at({room.left + place(left, right, true), room.top + place(top, bottom, false)}, size);
    // Like other boxes, it ends at whole pixels.
    return {std::round(placed.left), std::round(placed.top), std::round(placed.right), std::round(placed.bottom)};
}

class image_box final : public picture_flow {
public:
    int code() const override { return flow_code::image; }
    std::string_view class_name() const override { return "html.block_image"; }

    void items_built(view& v, element& e) const override { load_picture(v, e); }

    void attribute_changed(view& v, element& e, int id) const override {
        // Another alternative text needs no new load, only new words.
        if (id == attr::alt && picture_of(e))
            find_words(e);
        else if (id == source_attribute(e) || id == attr::type || chooses_picture(id))
            load_picture(v, e);
        else
            return;
        show_other_picture(v, e);
    }

    void compute_intrinsic_widths(view& v, element& e) const override {
        layout_record& l = e.layout();
        layout::compute_horizontal_insets(v, e, {});
        l.min_content_width = 0;
        // As long as there is neither a picture nor words, the box asks for no width here, even
        // where natural_size would answer with its square.
        l.max_content_width = image_of(e) || words_of(e) ? own_width(v, e) + l.inner_insets().horizontal() : 0;
    }

    // Answers sizes that include the insets. A height is derived from the width that the layout
    // record already holds, so the width has to be settled first; a width is derived from the
    // declared height, if that can be resolved.
    bool get_natural_size(view& v, element& e, bool horizontal, int& size) const override {
        const gool::size own = natural_size(v, e);
        const gool::insets inner = e.layout().inner_insets();
        if (element* words = words_of(e)) {
            if (horizontal)
                size = own_width(v, e) + inner.horizontal();
            else
                size = words->set_width(v, e.layout().width - inner.horizontal()) + inner.vertical();
            return true;
        }
        if (!horizontal) {
            const int width = e.layout().width - inner.horizontal();
            // For a picture of 400 by 200, an inner width of 100 gives a height of 50.
            size = (width == own.width ? own.height : scaled(own.height, width, own.width)) + inner.vertical();
            return true;
        }
        const size_v& declared = e.used_style().height;
        int height = own.height;
        const bool is_given = declared.is_defined() && !declared.is_intrinsic_keyword();
        const int room = is_given ? height_around(v, e) : 0;
        // A share of an open height can't be resolved, as the room is then 0, so the picture's own
        // height stays. Other declared heights don't need the room.
        if (is_given && (room || !declared.is_share())) {
            height = layout::to_pixels(v, e, declared, layout::axis::vertical, room) - inner.vertical();
        }
        size = width_within_heights(v, e, own, height, inner.vertical()) + inner.horizontal();
        return true;
    }

    gool::image* get_picture(const element& e) const override { return image_of(e); }

    // A box of a given size stands as its picture would.
    bool get_baseline(view& v, element& e, text_line which, int& baseline) const override {
        element* words = e.used_style().height.is_undefined_or_auto() ? words_of(e) : nullptr;
        return words && words->flow().get_baseline(v, *words, which, baseline);
    }

    void draw_content(view& v, element& e, gool::graphics& g, gool::point origin) const override {
        gool::image* image = image_of(e);
        const gool::rect box = clip_area(e, clip::content_box).translated(origin);
        if (element* words = words_of(e); words && !box.is_empty()) {
            gool::state_guard state(g);
            g.clip_rect(box.to_rectf());
            // set_width answers the height that the words need at the width of the box, and they
            // get just that; what reaches beyond the box is cut by the clip.
            words->set_height(v, words->set_width(v, box.width()));
            return words->flow().draw_content(v, *words, g, box.origin());
        }
        if (!image || box.is_empty()) return;
        play_image(v, e, *image, true);
        const gool::rectf room = box.to_rectf();
        const gool::rectf shown = fit_picture(v, e, natural_size(v, e), room);
        // Keeps what is drawn inside the content box when the picture is larger than its room.
        const gool::rectf seen = shown.intersect(room);
        gool::corner_radii radii;
        const bool is_round = e.used_style().get_used_corner_radii(v, e, radii, border_box(e).size());
        // A picture that fills square corners exactly needs no clip and no saved state.
        if (!is_round && shown == room) return g.draw_image(*image, room);
        gool::state_guard state(g);
        // The radii were worked out for the border box, so borders and padding are taken into
        // account to round the content box inside it.
        if (is_round) g.clip_path(*rounded_path(room, inner_radii(radii, all_borders(e) + all_padding(e))));
        g.clip_rect(seen);
        draw_cropped(g, *image, shown, seen);
    }

    bool image_changed(view& v, element& e, const gool::image_ref& arrived) const override {
        const shown_picture* picture = picture_of(e);
        // Records are compared by address, since several references can share one. The answer
        // false lets element::image_changed go on to script pictures and styles.
        if (!picture || &picture->source.record() != &arrived.record()) return false;
        // Comes before the new layout is requested, as the size depends on whether there are
        // words. The event is posted last, when the states already fit what it tells.
        find_words(e);
        set_states(v, e, false, !arrived.image());
        show_other_picture(v, e);
        report_end(v, e, arrived);
        return true;
    }
};

// One object serves all elements with this flow, because what differs between them lies in their
// layout records.
constinit image_box image_box_instance;

}  // namespace

const layout_flow& image_flow_object() { return image_box_instance; }

// Of the styles that show an image, only a list's marker takes room for it.
void element::image_changed(html::view& v, const gool::image_ref& image) {
    // The comma drops each behavior's own answer and gives false instead, so none of them can
    // claim the image, and the steps below still follow.
    any_behavior(behaviors(), [&](ctl& c) { return c.on_image_changed(v, *this, image), false; });
    if (has_layout() && has_box() && flow().image_changed(v, *this, image)) return;
    if (const script_picture* known = script_picture::of(*this); known && known->source == image)
        return script_links::current->picture_arrived(*this);
    const style& s = used_style();
    // Compares records and not references, so a layer matches even if it holds a reference of its
    // own to the same image.
    auto shows = [&image](const image_layer& layer) { return &layer.image.record() == &image.record(); };
    if (std::any_of(s.background_layers.begin(), s.background_layers.end(), shows) ||
        std::any_of(s.foreground_layers.begin(), s.foreground_layers.end(), shows) ||
        &s.list_style_image.record() == &image.record())
        v.refresh_element(*this);
}

}  // namespace html

// html::element: the element nodes of a document. Declared here once; each group of operations is defined in the
// folder that its comment names. An element keeps its identity for life: how it is laid out is the business of its
// flow object (layout/layout_flow.h), and what layout found out lies in its record (layout/layout_record.h).
#pragma once

#include "dom/attributes.h"
#include "dom/authorship.h"
#include "dom/child_list.h"
#include "dom/element_state.h"
#include "dom/node.h"
#include "foundation/value.h"
#include "style/named_value_list.h"

#include <memory>

namespace gool {
class font;
class graphics;
class image;
class image_ref;
class path;
}  // namespace gool

namespace tool::eval {
class expression;
}

namespace html {

class animated_effect;
class animation;
class ctl;
class element_context;
class element_extras;
class event;
class event_behavior;
class layout_flow;
class layout_record;
class matched_rules;
class pixels;
class request;
class selection_ctx;
class style_bag;
class style_prop_list;
class style_prop_map;
class style_set_holder;
struct caret_info;
struct css_content;
struct image_layer;
struct method_call;

enum class caret_move : int {
    forward = 0,
    backward,
    next,
    previous,
    up,
    down,
    page_up,
    page_down,
    word_start,
    word_end,
    line_start,
    line_end,
    start,
    end,
    paragraph_start = 16,
    paragraph_end,
    next_stop,
    previous_stop
};

// In whose coordinates a box is answered.
enum class origin { self, container, layout, document, root, view, scroll_container };

class element : public tool::resource_x<element, node>, public tool::weakable {
public:
    explicit element(int tag);
    ~element() override;
    // For generated or implied content; it isn't one of its parent's children.
    static tool::handle<element> create_synthetic(int tag);

    int tag;                // it stays, but for elements that are made before their content says what they are
    authorship written_by;  // dom/writers.h

    // ---- dom/element.cpp: identity
    std::string_view class_name() const override;
    bool get_property(const tool::value& key, tool::value& out) override;  // the behavior of that name
    tool::ustring node_name() const override;
    tool::string debug_name() const override;
    tool::ustring signature() const;

    // ---- dom/containment.cpp: what may stand where. A node that is put below itself would cut the tree in two, and
    // passes call themselves for each level: a deeper tree than the greatest would exhaust the stack.
    static constexpr int greatest_depth = 512;  // real pages stay far below
    int nesting() const;                        // how many elements stand around it, also around its template
    bool can_hold(const node&) const;           // as a child
    bool can_own(const node&) const;            // as a popup, or whatever else shows beside it

    // ---- dom/element_children.cpp: the tree. With a view, it is asked for what the change makes necessary. What can't
    // stand where it is put stays where it is.
    tool::slice<tool::handle<node>> children() const override { return child_list_.to_slice(); }
    bool has_children() const { return !child_list_.is_empty(); }
    int child_count() const { return child_list_.size(); }
    void append_child(tool::handle<node>, html::view* = nullptr);
    void insert_child(int position, tool::handle<node>, html::view* = nullptr);
    void insert_children_at(int position, tool::slice<tool::handle<node>>, html::view* = nullptr);
    void hold_page(tool::handle<html::document>, html::view*);  // which only frames do
    void remove_children(int from, int to, html::view* = nullptr);
    // The children that it has, in another order: none of them leaves the page. Answers false for any other list.
    bool arrange_children(tool::slice<tool::handle<node>> order, html::view* = nullptr);
    bool remove_child(node&, bool forget_document, html::view*);
    void take_child(node&);
    void replace_child(node& old, bool forget_document, tool::handle<node> fresh, html::view*);
    void copy_children_from(html::view*, const element&);
    virtual void clear(html::view* = nullptr);
    void reindex(html::view*, int update_kind, bool notify);
    bool remove(bool forget_document = true, html::view* = nullptr) override;
    void unbind(html::view*) override;
    tool::handle<node> clone() const override { return clone_element(true, true); }
    tool::handle<element> clone_element(bool deep, bool with_attributes, bool detached = false) const;
    tool::handle<node> split(int pos, bool allow_edges, html::view*) override;
    int merge_next(html::view*) override;
    void set_owner(element*) override;
    bool swap_with(element&, html::view*);
    // To be called by whoever has changed the list without a view: from where on its nodes have another place.
    enum content_change { content_added = 1, content_removed = 2 };
    void children_changed(html::view*, content_change, int from);
    void text_changed(html::view&);  // of a node right below
    // ---- dom/content_normalization.cpp: texts and inline elements that stand beside blocks get one of their own
    bool normalize_content();

    // ---- dom/element_search.cpp: neighbours and searches
    element* first_element() const;
    element* last_element() const;
    element* next_element() const;
    element* prev_element() const;
    node* first_content_child() const;  // neither comment nor white space
    node* last_content_child() const;
    int element_count() const;
    element* element_at(int n) const;
    int get_element_index() const;  // among the parent's element children
    bool has_child_with_tag(int tag) const;
    // The element children between the generated elements, in layout order.
    tool::array<tool::handle<element>> children_with_generated() const;
    element* find_by_id(tool::wchars id, bool include_self = false) const;
    element* find_by_tag(int tag, bool include_self = false) const;
    element* find_for(tool::wchars name, const element* exclude = nullptr) const;
    element* find_nearest_by_id(tool::wchars name, bool also_name, const element* exclude = nullptr) const;
    // Offers the generated content, then the children; stops at the first true and answers it.
    bool each_child(const std::function<bool(node&)>&) const;
    element* next_in_layout(bool exposed_only = false) const;
    element* prev_in_layout(bool exposed_only = false) const;
    element* parent_in_view() const;  // of a popup, whoever opened it

    // ---- dom/selector_match.cpp
    bool matches(const class style_def& selector, const element* scope = nullptr) const;
    element* select_first(tool::wchars selectors) const;  // among the descendants
    // Itself or above in its page, before the stop.
    element* closest(tool::wchars selectors, const element* stop = nullptr) const;
    tool::array<tool::handle<element>> select_all(tool::wchars selectors) const;

    // ---- dom/attributes.cpp
    const attribute_bag& attributes() const { return attributes_; }
    bool has_attribute(int id) const { return attributes_.has(id); }
    const tool::ustring& get_attribute(int id) const { return attributes_.get(id); }
    // Answers whether something changed.
    bool set_attribute(int id, tool::ustring value, html::view* = nullptr, writer = writer::program);
    bool remove_attribute(int id, html::view* = nullptr);
    void init_attributes(attribute_bag);  // while the tree is being built: nobody is told
    bool has_class(tool::wchars name) const { return attributes_.has_class(name); }
    // The element's own, or the one that its style names with attr() and parent-attr().
    bool resolve_attribute(int id, tool::ustring& out) const;
    bool get_attribute_or_style_int(int id, int& out) const;  // false, with the given one kept, when it is no number
    tool::string get_url_attribute(int id) const;
    tool::string base_url() const;
    // ---- dom/element_operations.cpp
    void morph(int new_tag, html::view* = nullptr);  // becomes another kind of element, and stays itself
    bool resolve_resource_url(int attribute, tool::string& url) const;  // the element's, or its style's
    int list_item_ordinal() const;
    element* get_for_target();  // whom the "for" selector names, or the element itself

    // ---- view/attribute_changes.cpp
    void on_attribute_set(int id, tool::wchars value, html::view*);
    void on_attribute_removed(int id, html::view*);
    void notify_attribute_change(html::view*, int id);
    void on_language_changed(html::view*);
    void on_theme_changed(html::view*);

    // ---- dom/element_state.cpp, and view/state_changes.cpp for what follows when they change
    element_state stored_state() const { return state_; }
    element_state effective_state() const { return derived_state(~uint64_t(0)); }
    // Only these bits, the derived ones among them computed.
    element_state derived_state(uint64_t mask) const;
    void init_state_from_attributes();
    bool has_state(uint64_t mask) const { return derived_state(mask).has(mask); }
    // With all that belongs to it: the focus moves, a group of radio buttons keeps one of them, a list knows what is
    // chosen. Nothing happens when one bit of the mask is set already.
    bool set_state(html::view*, uint64_t mask);
    bool clear_state(html::view*, uint64_t mask);
    // For the behaviors that see to that: with restyles and events, and no more.
    bool apply_state(html::view*, uint64_t mask);
    bool drop_state(html::view*, uint64_t mask);
    void set_stored_state(uint64_t mask, bool on);  // quietly
    bool set_focus_state(html::view&, bool by_tab);
    bool clear_focus_state(html::view&);
    bool is_disabled() const;
    bool is_disabled_itself() const;         // whatever is around it
    bool is_control_in_edited_text() const;  // where it is a part of the text
    bool is_read_only() const { return has_state(element_state::read_only); }
    bool is_empty() const;
    int tab_index() const;  // unset when the element takes no focus by tab
    bool is_focusable(html::view&) const;
    tool::ustring lang() const override;
    tool::ustring theme() const override;

    // ---- dom/element_kind.cpp: tests by tag, flow and used style
    bool is_block() const;  // lays out items of its own
    bool is_text_block() const;
    bool is_table() const;
    bool is_table_body() const;
    bool is_table_row() const;
    bool is_table_cell() const;
    bool is_svg_root() const;
    bool is_svg_element() const;
    bool is_inside_svg() const;
    bool is_synthetic() const { return flags_ & synthetic; }
    bool is_made_for_layout() const;  // beside the tree, as blocks around loose text and the text of "::before"
    unsigned pseudo_kind() const;     // a bit of pseudo_element, 0 for ordinary elements
    bool is_view_root() const;
    bool is_visible(html::view&) const override;
    bool is_hidden(html::view&) const override;
    bool is_inline(html::view&) const override;
    bool is_inline_block(html::view&) const override;
    bool is_atomic() const override;
    bool is_inline_level(html::view&) const;
    bool is_block_container(html::view&) const;
    bool is_style_hidden() const;  // by the used style as it stands
    bool is_shown_as_popup() const;
    bool is_out_of_flow(html::view&) const;
    bool is_positioned(html::view&) const;
    int float_side(html::view&) const;  // 0 none, 1 left, 2 right; mirrored with the text
    bool is_visible_up_to(html::view&, const element* stop = nullptr) const;

    // ---- style/element_style.cpp. The used style is the computed one, or a copy that animations rewrite. After a
    // change it stays, for those who lay out or paint what is there, until the new one has been compared with it.
    const style& used_style() const { return *used_style_; }  // as it stands; the next one resolves it first
    const style& used_style(html::view& v) { return has_style() ? *used_style_ : resolved_style(v); }
    const tool::handle<const style>& used_style_handle() const { return used_style_; }
    const tool::handle<const style>& computed_style() const { return computed_style_; }
    bool has_style() const { return computed_style_ != no_style_; }
    bool had_style() const { return used_style_ != no_style_; }  // it may be out of date
    tool::handle<const style> resolve_style(html::view&, html::document&, bool notify = true, bool share = true);
    void resolve_subtree_styles(html::view&);
    void reset_style();
    void reset_subtree_style();
    void invalidate_style(html::view*);
    void restyle_now(html::view&);
    void fix_style(tool::handle<const style>);  // whatever the sheets say; for parts that widgets paint
    bool get_variable(element_context&, int name, tool::value& out, const style* = nullptr);
    bool edit_runtime_style(html::view*, const std::function<bool(style_prop_map&)>&, bool only_if_present = false);
    style_prop_map* runtime_style() const;
    bool adopt_style_attribute();              // as the runtime style; false when there is none
    tool::ustring style_text_to_save() const;  // without programs that only others have named
    bool set_variable(html::view*, int name, tool::value);
    // The style that the element's text gets under marks.
    tool::handle<const style> mark_style(html::view&, mark_set);
    // For inspectors: the style by the names of its properties, and what it comes from, the weakest first.
    tool::value used_style_value(html::view&);
    tool::value matched_rules_value(html::view&);  // style/style_computation.cpp
    // view/style_changes.cpp
    void on_style_changed(html::view&, html::document&);
    void update_generated_content(html::view&, const style&);
    css_content* generated() const;
    // The state bits that selectors test of this element, and whether its place or its children matter.
    void note_state_dependency(uint64_t bits) const { state_dependency_ |= bits; }
    uint64_t state_dependency() const { return state_dependency_; }
    void note_position_dependency() const;
    void note_end_position_dependency() const;
    void note_content_dependency() const { flags_ |= content_tested; }
    bool has_position_dependency() const { return flags_ & (position_tested | content_tested); }
    void forget_place_dependencies() const { flags_ &= ~unsigned(children_tested | end_place_tested); }
    // style/element_set.cpp
    style_set_holder* get_style_set() const;
    style_set_holder* set_style_set(tool::string name, tool::string url, bool important);
    style_bag* get_style_bag() const;

    // ---- style/animation/animation.cpp
    tool::handle<animation> animations() const;
    animation* find_animator(tool::type_id) const;
    // After a step: writes the used style anew, and asks for what its changes make necessary.
    void update_animated_style(html::view&);
    void set_used_style(html::view&, tool::handle<const style>);
    bool scroll_by_velocity(html::view&, float x, float y, int input_kind);  // view/scrolling/scroll_animator.cpp
    // view/effect_animator.cpp: makes a change that comes to sight by an effect, or by that of the style. Without one,
    // at once, and the answer is null.
    tool::handle<animation> start_effect_transition(html::view&, std::function<bool(html::view&, element&)> change,
                                                    const animated_effect* = nullptr, bool hides = false);

    // ---- layout/layout_protocol.cpp, layout/used_sizes.cpp: what the flows build on; layout/used_sizes.h
    layout_record& layout() const { return *layout_; }
    const layout_flow& flow() const { return *flow_; }
    // False for hidden elements and for those in a line of text: their record is shared, and nobody writes to it.
    bool has_box() const;
    int ensure_layout(html::view&);  // answers the flow's code
    void drop_layout(html::view* = nullptr);
    // The next layout makes other boxes. Until then, those that are there stay: whoever asks for a style may be walking
    // over them.
    void outdate_layout();
    void drop_intrinsic_sizes();
    void invalidate_layout(bool deep = false);
    bool is_layout_valid() const;
    bool has_layout() const { return flags_ & layout_attached; }
    void ensure_geometry(html::view&);
    int set_width(html::view&, int width);
    int set_height(html::view&, int height);
    void relayout(html::view&);
    void layout_to_size(html::view&, int width, int height);
    void set_layout_position(int x, int y);
    void set_content_size(html::view&, int width, int height);
    // ---- layout/delayed_measuring.cpp. Until a large list is measured, it only keeps the sizes that it is given; a
    // "statechange" tells of the end.
    bool update_style_or_defer(html::view&);  // true when the element or one close below it is such a list
    bool defer_if_large(html::view&, int depth);
    void finish_deferred_measure(html::view*);
    static constexpr int measuring_timer = 5;

    // ---- layout/box_geometry.cpp. Elements in a line of text have the coordinates of who lays it out.
    gool::rect get_content_box(html::view&, origin = origin::self);
    gool::rect get_padding_box(html::view&, origin = origin::self);
    gool::rect get_border_box(html::view&, origin = origin::self);
    gool::rect get_margin_box(html::view&, origin = origin::self);
    gool::rect get_hit_box(html::view&, origin = origin::self);
    gool::rect get_ink_box(html::view&, origin = origin::self);
    gool::rect get_refresh_box(html::view&, origin = origin::self);
    // ---- layout/positions.cpp, layout/hit_testing.cpp
    element* containing_block(html::view&);
    element* positioned_container(html::view&);  // whoever lays it out when it is positioned
    element* offset_parent(html::view&);
    gool::point position_in_document(html::view&);  // of the content box, before any transform
    gool::point position_in_root(html::view&);
    gool::point position_in_view(html::view&);
    gool::point offset_to(html::view&, element& other);
    gool::point view_to_local(html::view&, gool::point);
    gool::point local_to_view(html::view&, gool::point);
    // The deepest one. With mode 1, elements that are disabled don't count.
    element* element_at_point(html::view&, gool::point local, int mode = 0);

    // ---- layout/paint/element_painting.cpp
    void draw(html::view&, gool::graphics&, gool::point origin);
    void refresh_layer_cache();

    // ---- layout/text: caret_boxes.cpp, position_search.cpp, caret_moves.cpp, caret_stops.cpp; dom/bookmark.cpp
    bool get_caret_info(html::view&, const bookmark&, caret_info& out);
    bookmark position_at(html::view&, gool::point local);
    // False, with the position as it was, where there is no way inside the element. Lines and pages are passed along
    // the goal, a point of the view: its x is kept from move to move.
    bool move_position(html::view&, bookmark&, caret_move, gool::point goal);
    bookmark start_position() const override;
    bookmark end_position() const override;
    void next_char(bookmark&, char16_t& passed) const override;
    void prev_char(bookmark&, char16_t& passed) const override;
    bool is_at_start(const bookmark&) const override;
    bool is_at_end(const bookmark&) const override;
    bool is_caret_stop(const bookmark&, bool before_side) const override;
    void clamp_position(bookmark&) const override;

    // ---- view/events/behavior_chain.cpp, view/element_content.cpp. Operations are offered to the behaviors first.
    ctl* behaviors() const { return behaviors_.get(); }
    bool attach_behavior_by_name(html::view&, tool::chars name);
    bool attach_behavior(html::view&, tool::handle<ctl>);
    void detach_behavior_by_name(html::view*, tool::chars name);
    void detach_behavior(html::view*, ctl&);
    void detach_all_behaviors(html::view*);
    void reconcile_behaviors(html::view&, tool::chars old_names, tool::chars new_names);
    ctl* called_behavior() const;  // that somebody is asking just now
    ctl* find_behavior(tool::chars name) const;
    ctl* find_behavior_by_type(int type) const;
    selection_ctx* find_selection() const;  // of the nearest behavior, here or above, that has one
    int role() const;
    bool call_behavior_method(html::view&, method_call&);
    bool get_value(html::view*, tool::value& out, bool no_text = false);
    bool set_value(html::view*, const tool::value&, bool no_text = false);
    // For behaviors that a style has yet to attach: set after the next change of style. Of several, the first one is.
    void add_value(const tool::value&);
    bool take_value(tool::value& out);
    tool::ustring get_text_content() const;
    bool set_text(tool::wchars, html::view*) override;
    void collect_text(tool::array<char16_t>& out, html::view*, bool forced = false) const override;
    bool set_markup(html::view&, tool::bytes utf8);
    // For those who describe the content again and again: false, with nothing read, for the same text as the last time.
    virtual bool data_arrived(html::view&, request&);
    bool offer_request(html::view&, request&);
    // Loads a menu or another popup from its own file, in place of the one that is there; null when there is none.
    element* load_popup_content(html::view&, tool::chars url, tool::handle<element>& popup);
    void image_changed(html::view&, const gool::image_ref&);
    void emit_markup(ostream&) const override;

    // ---- view/element_events.cpp
    virtual bool handle_event(html::view&, event&);
    // To the element and all below it but the source. Who handles it keeps it from what it holds.
    void notify_subtree(html::view&, event_behavior&);
    void set_timer(int milliseconds, int id, bool of_engine = false);  // or of a behavior

    // Flags that layout, cascade and view keep here.
    enum flag : unsigned {
        state_kept = 0x2,
        children_tested = 0x4,   // selectors have asked for the place of a child
        end_place_tested = 0x8,  // … counted from the end
        content_tested = 0x10,   // … which children it has
        restyle_below = 0x20,    // elements right below it have no style, or stand above some that have none
        window_root = 0x40,
        position_tested = 0x80,  // selectors have asked for its place among its siblings
        box_inherited = 0x100,   // a child has taken box properties from the style
        layout_attached = 0x800,
        size_pass_deferred = 0x8000,
        synthetic = 0x10000,
        wants_visibility_change = 0x80000,
        layout_under_construction = 0x400000,
        style_fixed = 0x800000,
        resolving_style = 0x1000000,
        attaching_behaviors = 0x10000000
    };
    bool has_flag(flag f) const { return flags_ & f; }
    void set_flag(flag f, bool on) const { flags_ = on ? flags_ | f : flags_ & ~unsigned(f); }

    // Fields that few elements use, made on first use.
    element_extras& extras();
    const element_extras* extras_if_any() const { return extras_.get(); }

protected:
    element(int tag, const layout_flow&);
    void finalize() override;

private:
    friend class node;
    friend class layout_builder;  // layout/flow_factory.cpp

    static const style* const no_style_;  // the one that stands for none

    const style& resolved_style(html::view&);

    void replace_text(tool::wchars, html::view*);
    void copy_attributes_from(const element&);
    bool has_room_for(const node&) const;
    void put_child(int position, tool::handle<node>, html::view*);
    void place_children(int position, tool::slice<tool::handle<node>>, html::view*);
    void settle();
    void number_children(const node* up_to = nullptr) const;
    void attribute_changed(int id, tool::wchars before, html::view*);
    bool wants_focus() const;
    void state_changed(html::view&, uint64_t mask, bool on);
    void pass_on_state(html::view&, int event_code, uint64_t state, bool on);
    using state_offer = bool (ctl::*)(html::view&, element&, element&, uint64_t);
    bool is_state_taken(html::view*, uint64_t mask, state_offer);

    attribute_bag attributes_;
    element_state state_;
    mutable uint64_t state_dependency_ = 0;
    mutable unsigned flags_ = 0;
    mutable int numbered_ = 0;  // how many of the children know their index
    child_list child_list_;
    tool::handle<layout_record> layout_;
    const layout_flow* flow_;
    tool::handle<const style> used_style_, computed_style_, previous_style_;
    std::unique_ptr<element_extras> extras_;
    tool::handle<ctl> behaviors_;  // the first; each knows the next
};

inline element* node::as_element() { return is_element() ? static_cast<element*>(this) : nullptr; }

}  // namespace html

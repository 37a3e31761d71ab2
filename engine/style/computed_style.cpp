/*
 * Compares, hashes and merges computed styles, and lets a style serve as a source of declarations
 * for others. The macros build equal(), hash() and merge() for a part from its field list, so a
 * field added to the list takes part in all three; the methods of style then combine the parts.
 * apply() goes through merge(), while variables travel apart from it and are shared between styles
 * until set_variable() has to change them. The hash is computed once and kept until merge() clears
 * it.
 */
#include "style/computed_style.h"

#include "dom/edited_text.h"
#include "style/evaluation_context.h"
#include "style/field_operations.h"
#include "style/plain_insets.h"
#include "style/value_description.h"

namespace html {

// Starts with && so that the expanded list can follow "return true".
#define EQUAL_FIELD(type, name) && equal(a.name, b.name)
#define HASH_FIELD(type, name) h = tool::hash_combine(h, hash(part.name));
#define MERGE_FIELD(type, name) merge(to.name, from.name);

// Comparing, hashing and merging all fields of one part.
#define PART_OPERATIONS(part_type, FIELDS)                                                       \
    bool equal(const part_type& a, const part_type& b) { return true FIELDS(EQUAL_FIELD); }      \
    uint32_t hash(const part_type& part) {                                                       \
        uint32_t h = 157;                                                                        \
        FIELDS(HASH_FIELD)                                                                       \
        return h;                                                                                \
    }                                                                                            \
    void merge(part_type& to, const part_type& from) { FIELDS(MERGE_FIELD) }

namespace fields {

PART_OPERATIONS(image_layer, IMAGE_LAYER_FIELDS)

bool equal(const image_layers& a, const image_layers& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const image_layer& x, const image_layer& y) { return equal(x, y); });
}
uint32_t hash(const image_layers& layers) {
    uint32_t h = uint32_t(layers.size());
    for (const image_layer& layer : layers) h = tool::hash_combine(h, hash(layer));
    return h;
}

// The merge() for shared_group below calls merge() on the group's content, so the overloads for
// these parts have to be declared before it.
PART_OPERATIONS(svg_paint_style, SVG_PAINT_FIELDS)
PART_OPERATIONS(grid_style, GRID_STYLE_FIELDS)
PART_OPERATIONS(animation_style, ANIMATION_STYLE_FIELDS)
PART_OPERATIONS(interaction_style, INTERACTION_STYLE_FIELDS)
PART_OPERATIONS(rare_box_style, RARE_BOX_FIELDS)
PART_OPERATIONS(rare_text_style, RARE_TEXT_FIELDS)

template <class Group>
void merge(shared_group<Group>& to, const shared_group<Group>& from) {
    // An unset source has nothing to give, and one that is the same block would only be merged
    // into itself. Returning here also spares the call of edit().
    if (!from.is_set() || to.is_same_block(from)) return;
    // A target with a group of its own keeps the fields that the source leaves unset; one without
    // can take the source's block whole.
    if (to.is_set())
        merge(to.edit(), *from);
    else
        to = from;
}

PART_OPERATIONS(char_style, CHAR_STYLE_FIELDS)
PART_OPERATIONS(para_style, PARA_STYLE_FIELDS)
PART_OPERATIONS(rect_style, RECT_STYLE_FIELDS)

}  // namespace fields

// Parts and groups are made and copied here, where all that they hold is complete.
svg_paint_style::svg_paint_style() = default;
svg_paint_style::svg_paint_style(const svg_paint_style&) = default;
svg_paint_style::~svg_paint_style() = default;
animation_style::animation_style() = default;
animation_style::animation_style(const animation_style&) = default;
animation_style::~animation_style() = default;
rare_box_style::rare_box_style() = default;
rare_box_style::rare_box_style(const rare_box_style&) = default;
rare_box_style::~rare_box_style() = default;
image_layer::image_layer() = default;
image_layer::image_layer(const image_layer&) = default;
image_layer& image_layer::operator=(const image_layer&) = default;
image_layer::~image_layer() = default;
char_style::char_style() = default;
char_style::char_style(const char_style&) = default;
char_style& char_style::operator=(const char_style&) = default;
char_style::~char_style() = default;
rect_style::rect_style() = default;
rect_style::rect_style(const rect_style&) = default;
rect_style& rect_style::operator=(const rect_style&) = default;
rect_style::~rect_style() = default;

style::style() = default;
style::~style() = default;
// Members are listed by hand: animated, font, font_ppi, insets and hash_ are left out and start
// afresh. A new member that copies should keep has to be added here, or make_private() drops it.
style::style(const style& other)
    : resource_x(other),
      char_style(other),
      para_style(other),
      rect_style(other),
      transition_effect(other.transition_effect),
      transitions(other.transitions),
      transform(other.transform),
      aspect(other.aspect),
      custom_properties(other.custom_properties),
      variables(other.variables),
      pseudo_element_flags(other.pseudo_element_flags) {
    stay_on_thread();
}

const tool::handle<const style>& style::empty() {
    static const tool::handle<const style> none = [] {
        auto* unset = new style;
        unset->live_forever();
        return unset;
    }();
    return none;
}

tool::handle<style> style::make_private(const style* source) {
    return source ? new style(*source) : new style;
}

void style::set_variable(int name, tool::value v) {
    const tool::value* now = variables ? variables->list.find(name) : nullptr;
    if (now && *now == v) return;
    // More than one reference means that the list is in use elsewhere, so the change goes into a
    // copy. A child that shares its parent's list and changes one name gets its own list here, and
    // the parent's stays as it was.
    if (!variables || variables->ref_count() > 1) {
        tool::handle<counted_values> own = new counted_values;
        if (variables) own->list = variables->list;
        variables = own;
    }
    // By now the list belongs to this style alone, which is what permits writing through the const
    // handle.
    const_cast<counted_values&>(*variables).list.set(name, std::move(v));
}

// As a source of declarations, a style is the parent's.
void style::apply(element_context&, style& target, int parts, bool important) const {
    if (!important) target.merge(*this, parts);
}

void style::apply_variables(element_context& context, style& target, bool important) const {
    if (!variables || important || is_edited_page(context.element())) return;
    // Taking the handle shares the list without a copy; the raised count makes a later
    // set_variable() on either style copy it first.
    if (!target.variables) {
        target.variables = variables;
        return;
    }
    // Values from here replace those of the same name in the target and leave its other names. If
    // both hold the same list, each call finds an equal value and returns, so the list doesn't
    // change during the loop.
    for (const named_value_list::item& item : variables->list.items()) target.set_variable(item.name, item.value);
}

// When nothing is set, out keeps what the caller had in it; the three getters below do the same.
void style::get_style_set(tool::string& out) const {
    if (!style_set.is_empty()) out = style_set;
}
void style::get_style_set_base(tool::string& out) const {
    if (!style_set_base.is_empty()) out = style_set_base;
}
void style::get_content_isolate(int& out) const {
    if (content_isolate.is_set()) out = content_isolate.or_default();
}
void style::get_appearance(int& out) const {
    if (appearance.is_set()) out = appearance.or_default();
}

tool::value style::definition() const {
    tool::value map = tool::value::make_map();
    for_each_property([&](const tool::string& name, const tool::value& v) { map.set_item(name.to_slice().view(), describe_value(v)); });
    return map;
}

void style::merge(const style& source, int parts) {
    if (parts & merge_parts::text) fields::merge(static_cast<char_style&>(*this), source);
    if (parts & merge_parts::paragraph) fields::merge(static_cast<para_style&>(*this), source);
    if (parts & merge_parts::box) {
        fields::merge(static_cast<rect_style&>(*this), source);
    } else if (parts & merge_parts::box_without_background) {
        // The merge of rect_style can't leave out fields, so these three are saved and put back: a
        // target with opacity 0.5 still has 0.5 after a source with opacity 1.
        color_v color = background_color;
        image_layers layers = background_layers;
        opacity_v kept_opacity = opacity;
        fields::merge(static_cast<rect_style&>(*this), source);
        background_color = color, background_layers = std::move(layers), opacity = kept_opacity;
    }
    if (parts & merge_parts::transitions) {
        fields::merge(transition_effect, source.transition_effect);
        fields::merge(transitions, source.transitions);
    }
    if (parts & merge_parts::transform) fields::merge(transform, source.transform);
    // Compared for equality, not tested as a bit, so a smaller choice of parts leaves the custom
    // properties alone.
    if (parts == merge_parts::all) custom_properties.merge(source.custom_properties);
    hash_ = 0;
}

namespace {

bool same_variables(const shared_values& a, const shared_values& b) {
    // An absent list and an empty one count as the same. The test a == b stands first because it
    // takes the case of two nulls, so that the last two can follow the other handle.
    return a == b || (a && b && a->list == b->list) || (!a && b->list.is_empty()) || (!b && a->list.is_empty());
}

}  // namespace

bool style::inherits_alike(const style& o) const {
    return fields::equal(static_cast<const char_style&>(*this), o) && fields::equal(static_cast<const para_style&>(*this), o) &&
           same_variables(variables, o.variables);
}

bool style::equals(const style& o) const {
    using fields::equal;
    return equal(static_cast<const char_style&>(*this), o) && equal(static_cast<const para_style&>(*this), o) &&
           equal(static_cast<const rect_style&>(*this), o) && equal(transition_effect, o.transition_effect) &&
           equal(transitions, o.transitions) && (transform == o.transform || (transform && transform->equals(o.transform.get()) && o.transform)) &&
           equal(aspect, o.aspect) && custom_properties == o.custom_properties && same_variables(variables, o.variables) &&
           pseudo_element_flags == o.pseudo_element_flags;
}

uint32_t style::hash() const {
    if (hash_) return hash_;
    uint32_t h = 0;
    // Equal styles have to give equal hashes, so an empty variable list counts as 0 like an absent
    // one, in step with same_variables().
    for (uint32_t part : {fields::hash(static_cast<const char_style&>(*this)), fields::hash(static_cast<const para_style&>(*this)),
                          fields::hash(static_cast<const rect_style&>(*this)), fields::hash(transition_effect),
                          fields::hash(transitions), fields::hash(transform), fields::hash(aspect), custom_properties.hash(),
                          variables && !variables->list.is_empty() ? variables->list.hash() : 0, pseudo_element_flags})
        h = tool::hash_combine(h, part);
    // A hash_ of 0 means not yet computed, so a result of 0 is stored as 1; otherwise it would be
    // worked out again at each call.
    return hash_ = h ? h : 1;
}

}  // namespace html

// The computed style of an element: every CSS property, as layout and painting read it.
#pragma once

#include "graphics/font.h"
#include "graphics/path.h"
#include "style/box_style.h"
#include "style/named_value_list.h"
#include "style/paragraph_style.h"
#include "style/style_prop_bag.h"
#include "style/text_style.h"

#include <functional>
#include <memory>

namespace html {

class animated_effect;
class document;
class element;
struct plain_insets;
class transforms;
class transition_def;
class view;

// Handlers that the style attaches to its element.
struct aspect_item {
    tool::string name, url;
    tool::value parameters;
    friend bool operator==(const aspect_item&, const aspect_item&) = default;
};
class aspect_list final : public tool::resource {
public:
    tool::array<aspect_item> items;
    bool equals(const aspect_list& other) const { return items == other.items; }
    uint32_t hash() const;
};

// Once pooled, a style never changes; who must change one makes a private copy.
class style final : public tool::resource_x<style, style_prop_bag>,
                    public char_style,
                    public para_style,
                    public rect_style {
public:
    style();
    style(const style&);  // without the caches and marks of the original
    ~style() override;

    // Elements carry it until their own is computed, so that no reader meets a null style.
    static const tool::handle<const style>& empty();
    static tool::handle<style> make_private(const style* source = nullptr);

    void apply(element_context&, style&, int parts, bool important) const override;
    void apply_variables(element_context&, style&, bool important) const override;
    void get_style_set(tool::string&) const override;
    void get_style_set_base(tool::string&) const override;
    void get_content_isolate(int&) const override;
    void get_appearance(int&) const override;
    tool::value definition() const override;

    // Copies every field that is set in the source.
    void merge(const style& source, int parts);
    // The variables are shared with the parent's style until one changes.
    void set_variable(int name, tool::value);
    // Completes the style with what it inherits; answers whether box properties of the parent are among it.
    bool inherit_from(view&, const element&, const style& parent);
    void resolve_images(document&, element&) const;  // requests those that aren't there

    bool equals(const style&) const;
    uint32_t hash() const;  // cached
    // Whether children that inherit nothing but text and paragraph properties get the same from both.
    bool inherits_alike(const style&) const;

    // css/values/property_dispatch.cpp. Undefined for what isn't set.
    tool::value get_property_value(int property) const;
    void for_each_property(const std::function<void(const tool::string& name, const tool::value&)>&) const;
    bool apply_property(element_context&, int property, tool::slice<tool::value> values, uint32_t list_kind,
                        const style_bag* constants);

    tool::string get_style_set_name() const;
    int get_float() const;
    bool has_rounded_corners() const;
    bool get_used_corner_radii(view&, const element&, gool::corner_radii& out, gool::size box) const;
    bool is_background_opaque() const;
    // Left and right as they are meant: start, end and mirroring resolved.
    int get_halign() const;
    int get_content_halign() const;
    int get_content_valign() const;
    bool scroll_animation(int axis) const;
    bool wheel_animation(int axis) const;
    bool has_horizontal_ellipsis() const;
    bool has_vertical_ellipsis() const;
    bool is_inline_block() const;
    int outer_extent_h() const;
    int outer_extent_v() const;

    bool animated = false;  // made for running animations
    tool::handle<const animated_effect> transition_effect;
    tool::handle<const transition_def> transitions;
    tool::handle<const transforms> transform;
    tool::handle<const aspect_list> aspect;
    named_value_list custom_properties;
    shared_values variables;
    unsigned pseudo_element_flags = 0;  // as matched_rules has them

    // Made by the view on first use; the resolution that it was made for belongs to it.
    mutable tool::handle<gool::font> font;
    mutable int font_ppi = 0;
    mutable std::unique_ptr<plain_insets> insets;  // by layout/insets.cpp, on first use

private:
    mutable uint32_t hash_ = 0;
};

}  // namespace html

/*
 * Chooses the unseen characters that carry direction and unicode-bidi into a paragraph, and tells
 * at which side a block begins. The marks follow from the style, while for plaintext the side
 * comes from the text where that has a direction. make_unseen_text gives such characters an
 * element to belong to.
 */
#include "layout/text/text_directions.h"

#include "style/computed_style.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "style/text_direction.h"

namespace html {

bool direction_marks::is_override() const {
    // The last unit decides, as isolate_override opens with an isolate and then the override.
    return !is_none() && (open.back() == u'\u202D' || open.back() == u'\u202E');
}

direction_marks direction_marks_of(const style& s) {
    const bool is_rtl = s.direction == direction::rtl;
    switch (s.rare->unicode_bidi.or_default()) {
        case unicode_bidi::embed: return {is_rtl ? u"\u202B" : u"\u202A", u"\u202C"};
        case unicode_bidi::isolate: return {is_rtl ? u"\u2067" : u"\u2066", u"\u2069"};
        case unicode_bidi::override_: return {is_rtl ? u"\u202E" : u"\u202D", u"\u202C"};
        // Closed in reverse order: the override first, then the isolate around it.
        case unicode_bidi::isolate_override: return {is_rtl ? u"\u2068\u202E" : u"\u2068\u202D", u"\u202C\u2069"};
        case unicode_bidi::plaintext: return {u"\u2068", u"\u2069"};
        default: return {};
    }
}

bool begins_at_right(const element& block) {
    const style& s = block.used_style();
    if (s.rare.is_set() && s.rare->unicode_bidi == unicode_bidi::plaintext) {
        const int found = find_text_direction(block);
        // A negative answer leaves it to the style.
        if (found >= 0) return found == direction::rtl;
    }
    return s.direction == direction::rtl;
}

tool::handle<element> make_unseen_text(element& around) {
    tool::handle<element> source = element::create_synthetic(tag::span);
    source->set_owner(&around);
    tool::handle<const style> look = around.used_style_handle();
    if (look->letter_spacing.is_defined()) {
        // Spacing would give unseen characters a width. The style is shared, so a copy loses it.
        tool::handle<style> unspaced = new style(*look);
        unspaced->letter_spacing = {};
        look = unspaced;
    }
    source->fix_style(look);
    return source;
}

}  // namespace html

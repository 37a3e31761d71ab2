/*
 * Picks the address and density of the picture for an IMG. choose_picture goes through the SOURCE
 * elements in front of it, takes the first that suits and yields an address, and falls back to the
 * image's own attributes. best_of reads the candidates and compares their densities with that of
 * the screen; for widths such as "800w" it needs shown_width to turn them into densities.
 */
#include "layout/flows/picture_choice.h"

#include "css/media_condition.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/decoded_image.h"
#include "style/length_resolution.h"
#include "style/measured_lengths.h"
#include "view/view.h"

namespace html {

namespace {

using chars = std::u16string_view;
constexpr chars spaces = u" \t\n\r\f";

const int srcset = attr::id_of_name("srcset"), sizes = attr::id_of_name("sizes");

chars trimmed(chars t) {
    const size_t from = t.find_first_not_of(spaces);
    return from == t.npos ? chars() : t.substr(from, t.find_last_not_of(spaces) - from + 1);
}

// "(max-width: 600px) 480px, 50vw": the first length whose condition holds, in pixels of the page.
float shown_width(view& v, const element& e, chars list) {
    constexpr float css_ppi = 96;
    auto to_dips = [&](chars length) {
        const size_v parsed = parse_length(tool::wchars(length), bare_number::plain);
        // What isn't a definite length becomes 0, which the loop below passes over as if the entry
        // weren't there.
        return parsed.is_definite_length() ? pixels(v, e, parsed).x() * css_ppi / float(v.pixels_per_inch().width) : 0;
    };
    for (size_t at = 0; at < list.size();) {
        // Without a further comma the entry reaches to the end, and the next start lies behind the
        // list, which ends the loop.
        const size_t comma = std::min(list.find(u',', at), list.size());
        const chars entry = trimmed(list.substr(at, comma - at));
        at = comma + 1;
        const size_t condition = entry.rfind(u')');
        if (condition != entry.npos) {
            const tool::handle<media_condition> holds =
                new media_condition(tool::wchars(entry.substr(0, condition + 1)), nullptr, nullptr, {}, 0);
            if (!holds->evaluate_alone(*e.get_document())) continue;
        }
        // The length is what follows the closing parenthesis, or the whole entry if there is no
        // condition.
        if (const float width = to_dips(trimmed(entry.substr(condition == entry.npos ? 0 : condition + 1))); width > 0)
            return width;
    }
    return to_dips(u"100vw");
}

// "a.png 1x, b.png 800w": the coarsest that is fine enough, or else the finest.
picture_choice best_of(view& v, const element& e, chars candidates, chars widths) {
    constexpr float css_ppi = 96;
    // A screen of 192 pixels per inch wants a density of 2.
    const float wanted = float(v.pixels_per_inch().width) / css_ppi;
    picture_choice best;
    while (!(candidates = trimmed(candidates)).empty()) {
        if (candidates.front() == u',') {
            candidates.remove_prefix(1);
            continue;
        }
        // Commas may be a part of the address, but not its end.
        chars url = candidates.substr(0, candidates.find_first_of(spaces));
        // The list was trimmed and a leading comma removed, so the address has at least one
        // character and doesn't consist of commas alone. That is what makes the call of back()
        // below valid.
        candidates.remove_prefix(url.size());
        chars measure;
        if (url.back() == u',') {
            // A comma at the end closes the candidate without a measure: "a.png, b.png 2x" gives
            // a.png the density 1.
            url = url.substr(0, url.find_last_not_of(u',') + 1);
        } else {
            const size_t end = std::min(candidates.find(u','), candidates.size());
            measure = trimmed(candidates.substr(0, end));
            candidates.remove_prefix(end);
        }
        float density = 1;
        if (!measure.empty()) {
            tool::wchars rest(measure);
            double number = 0;
            tool::parse_double(rest, number);
            // A picture 800 pixels wide that is shown at a width of 400 has a density of 2.
            density = float(measure.back() == u'w' ? number / shown_width(v, e, widths) : number);
        }
        if (density <= 0) continue;
        // As long as the best is too coarse, a denser one replaces it; after that only a coarser
        // one that still suffices does. With 1.5 wanted, 1x gives way to 2x, and 3x is then
        // refused. Of equal densities the first stays.
        const bool is_better =
            best.url.is_empty() ||
            (best.density < wanted ? density > best.density : density >= wanted && density < best.density);
        if (is_better) best = {tool::utf8::from_wchars(tool::wchars(url)), density};
    }
    return best;
}

picture_choice choose_from(view& v, const element& e, const element& source) {
    const tool::ustring candidates = source.get_attribute(srcset);
    // The candidates and sizes are those of the source, but lengths are measured for the image
    // that will show the picture.
    return candidates.is_empty() ? picture_choice()
                                 : best_of(v, e, candidates.view(), source.get_attribute(sizes).view());
}

bool is_for_here(const element& source) {
    const tool::string type = tool::utf8::from_wchars(source.get_attribute(attr::type));
    if (!type.is_empty() && !gool::can_decode(type)) return false;
    const tool::ustring media = source.get_attribute(attr::media);
    if (media.is_empty()) return true;
    const tool::handle<media_condition> condition = new media_condition(media, nullptr, nullptr, {}, 0);
    return condition->evaluate_alone(*source.get_document());
}

}  // namespace

bool chooses_picture(int attribute) { return attribute == srcset || attribute == sizes; }

picture_choice choose_picture(view& v, const element& e) {
    if (e.tag != tag::img || !e.get_document()) return {};
    const element* around = e.parent();
    if (around && around->tag == tag::picture) {
        for (const tool::handle<node>& child : around->children()) {
            const element* source = child->as_element();
            // Sources behind the image have no say.
            if (source == &e) break;
            if (!source || source->tag != tag::source) continue;
            if (source->has_attribute(attr::media)) {
                // Another window may want another picture.
                e.set_flag(sized_by_others, true);
                // This comes before the condition is tested, because a source that fails now may
                // hold at another window size.
                v.mark_viewport_dependent();
            }
            if (!is_for_here(*source)) continue;
            // A source that suits but yields no address doesn't end the search.
            if (picture_choice chosen = choose_from(v, e, *source); !chosen.url.is_empty()) return chosen;
        }
    }
    return choose_from(v, e, e);
}

}  // namespace html

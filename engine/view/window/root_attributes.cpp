#include "view/window/root_attributes.h"

#include "dom/document.h"
#include "foundation/flag_text.h"
#include "foundation/text_convert.h"
#include "platform/application.h"
#include "style/length_resolution.h"
#include "view/page_rights.h"
#include "view/view.h"
#include "view/window/window_words.h"

namespace html {

namespace {

std::optional<tool::ustring> read(const element& root, tool::chars name) {
    tool::ustring text;
    return root.resolve_attribute(attr::id_of_name(name), text) ? std::optional(text) : std::nullopt;
}

std::optional<bool> read_flag(const element& root, tool::chars name) {
    const std::optional<tool::ustring> text = read(root, name);
    return text ? std::optional(tool::says_yes(*text)) : std::nullopt;
}

std::optional<int> read_number(const element& root, tool::chars name) {
    int number;
    return root.get_attribute_or_style_int(attr::id_of_name(name), number) ? std::optional(number) : std::nullopt;
}

size_v read_length(const element& root, tool::chars name) {
    return parse_length(root.get_attribute(attr::id_of_name(name)), bare_number::dips);
}

// Words are told apart by their case here.
std::optional<int> read_frame_type(const element& root) {
    if (const std::optional<tool::ustring> word = read(root, "window-frame")) {
        const tool::keyword* known = window_words::frame.find(*word);
        return known && tool::wchars(*word) == tool::wchars(known->name) ? known->code : iwindow::no_frame;
    }
    const int older = attr::id_of_name("custom-frame");
    if (!root.has_attribute(older)) return {};
    const tool::ustring& word = root.get_attribute(older);
    if (word == u"false" || word == u"none") return iwindow::standard;
    if (word == u"solid" || word == u"glassy") return iwindow::solid;
    return word == u"solid-with-shadow" ? iwindow::solid_with_shadow : iwindow::transparent_frame;
}

std::optional<int> read_backdrop(const element& root) {
    std::optional<int> flags;
    for (tool::wchars word : split_words(root.get_attribute(attr::id_of_name("window-blurbehind")))) {
        if (const tool::keyword* known = window_words::backdrop.find(word))
            flags = known->code ? flags.value_or(0) | known->code : 0;
    }
    return flags;
}

template <class Code = int>
std::optional<Code> read_word(const element& root, const tool::keyword_table& words) {
    const tool::keyword* known = words.find(root.get_attribute(attr::id_of_name(tool::utf8::from_wchars(words.label))));
    return known ? std::optional(Code(known->code)) : std::nullopt;
}

}  // namespace

root_attributes::root_attributes(const element& root)
    : frame_type(read_frame_type(root)),
      backdrop(read_backdrop(root)),
      corner(read_word(root, window_words::corner)),
      alignment(read_number(root, "window-alignment")),
      resizable(read_flag(root, "window-resizable")),
      minimizable(read_flag(root, "window-minimizable")),
      maximizable(read_flag(root, "window-maximizable")),
      closable(read_flag(root, "window-closable")),
      state(read_word<iwindow::state>(root, window_words::state)),
      width(read_length(root, "window-width")),
      height(read_length(root, "window-height")),
      min_width(read_length(root, "window-min-width")),
      min_height(read_length(root, "window-min-height")),
      max_width(read_length(root, "window-max-width")),
      max_height(read_length(root, "window-max-height")) {
    if (!resizable && root.has_attribute(attr::id_of_name("resizeable"))) resizable = read_flag(root, "resizeable");
    if (!is_trusted(root.get_document())) *this = {};
}

namespace {

gool::size in_pixels(view& v, const size_v& width, const size_v& height, gool::size screen) {
    if (!v.root()) return {};
    return {pixels(v, *v.root(), width, screen.width, screen.height).get_px_x(),
            pixels(v, *v.root(), height, screen.width, screen.height).get_px_y()};
}

}  // namespace

gool::size root_attributes::size_in(view& v, gool::size screen) const {
    const gool::size given = in_pixels(v, width, height, screen);
    return {given.width > 0 ? given.width : 800, given.height > 0 ? given.height : 600};
}

void apply_root_attributes(view& v) {
    const bool has_window =
        v.kind() != window_kind::element_popup && v.kind() != window_kind::child && !v.is_print_view();
    if (!has_window || !v.root()) return;
    const root_attributes page(*v.root());
    const gool::size screen = v.application().monitor_work_area(v).size();
    const iwindow_attribute_batch together(v);
    v.set_frame_type(page.frame_type.value_or(iwindow::standard));
    if (page.resizable) v.set_resizable(*page.resizable);
    if (const auto on = page.minimizable ? page.minimizable : page.resizable) v.set_minimizable(*on);
    if (const auto on = page.maximizable ? page.maximizable : page.resizable) v.set_maximizable(*on);
    if (page.closable) v.set_closable(*page.closable);
    if (page.backdrop) v.set_backdrop(*page.backdrop);
    if (page.corner) v.set_corner(*page.corner);
    if (page.min_width.is_defined() || page.min_height.is_defined())
        v.min_size = in_pixels(v, page.min_width, page.min_height, screen);
    if (page.max_width.is_defined() && page.max_height.is_defined())
        v.max_size = in_pixels(v, page.max_width, page.max_height, screen);
}

}  // namespace html

// What styles ask of the view: the outermost style, fonts, and the variables that media conditions test.
#include "css/expression_operators.h"
#include "platform/application.h"
#include "platform/engine_options.h"
#include "style/computed_style.h"
#include "style/heirs.h"
#include "style/measured_lengths.h"
#include "style/style_bag.h"
#include "style/view_facts.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

tool::handle<const style> view::root_style() {
    if (!parts_->root_style) {
        tool::handle<style> outermost = new style;
        outermost->font_family = u"Verdana";
        outermost->font_size = size_v(length_unit::pt, 10'000);
        outermost->color = gool::color(0, 0, 0);
        parts_->root_style = outermost;
    }
    return parts_->root_style;
}

tool::handle<const style> root_style(view& v) { return v.root_style(); }
const gool::resolution_provider& resolution_of(const view& v) { return v; }
const gool::resolution_provider* resolution_of_thread() { return view::current(); }
gool::size size_of(const view& v) { return v.client_size(); }
gool::font& font_of(view& v, const style& s) { return v.get_font(s); }
bool is_on_paper(const view& v) { return v.is_print_view(); }
void mark_viewport_dependent(view& v) { v.mark_viewport_dependent(); }

void view::set_root_style(tool::handle<const style> s) { parts_->root_style = std::move(s); }

// A style keeps the font of the resolution that it was asked for last.
gool::font& view::get_font(const style& s) {
    constexpr int unscaled = 2, desktop_ppi = 96, points_per_inch = 72;
    int ppi = s.font_rendering_mode.or_default() == unscaled ? desktop_ppi : pixels_per_inch().height;
    if (s.font && s.font_ppi == ppi) return *s.font;
    const style& outermost = *root_style();
    const size_v& size = s.font_size.is_defined() ? s.font_size : outermost.font_size;
    gool::font_description wanted;
    wanted.family = s.font_family.is_empty() ? outermost.font_family : s.font_family;
    wanted.size = float(size.number() * s.zoom.or_default(1)) * float(ppi) / points_per_inch;
    wanted.weight = s.font_weight.or_default(400);
    wanted.italic = s.font_style.or_default();
    wanted.rendering_mode = s.font_rendering_mode.or_default();
    tool::handle<gool::font> font = application().create_font(wanted);
    s.font = font ? font : application().default_font();
    s.font_ppi = ppi;
    return *s.font;
}

void view::fonts_changed() {
    for (const tool::handle<view>& inner : framed_views()) inner->fonts_changed();
    tool::handle<document> page = root();
    if (!page) return;
    page->styles().release_fonts();
    auto drop = [this](element& e, auto&& again) -> void {
        if (!e.has_style()) return;
        e.each_child([&](node& child) {
            if (element* below = child.as_element()) again(*below, again);
            return false;
        });
        e.drop_layout(this);
    };
    drop(*page, drop);
    request_relayout(*page);
}

// ---- Media variables

namespace {

// What strangers' sheets may ask about: all that the system says of the window, but for who needs a screen reader.
tool::dictionary<tool::ustring, tool::value> said_by_system(const view& v) {
    tool::dictionary<tool::ustring, tool::value> all = application::system_media_vars();
    for (const char16_t* name : {u"screen", u"print", u"width", u"height"}) all.set(name, {});
    v.application().add_media_vars(v.window(), all);
    all.remove(u"screen-reader");
    return all;
}

}  // namespace

void view::init_media_vars() {
    parts_->media_vars = {};
    if (frame()) return hear_of_system();
    parts_->media_vars = html::application::media_vars();
    parts_->media_vars.set(u"screen", true);
}

// The program may have told its own sheets otherwise.
void view::hear_of_system() {
    const view& around = *view_around();
    for (const auto& [name, value] : said_by_system(around)) {
        const bool is_own = (name == u"width" || name == u"height") && parts_->media_vars.find(name);
        const tool::value* const told = around.media_vars().find(name);
        if (!is_own) parts_->media_vars.set(name, told ? *told : value);
    }
}

const tool::dictionary<tool::ustring, tool::value>& view::media_vars() const { return parts_->media_vars; }

void view::set_media_var(const tool::ustring& name, tool::value v) {
    const tool::array<tool::handle<view>> framed = framed_views();
    const bool is_for_all = !framed.is_empty() && said_by_system(*this).find(name);
    for (const tool::handle<view>& inner : framed) {
        if (is_for_all) inner->set_media_var(name, v);
    }
    parts_->media_vars.set(name, std::move(v));
    reevaluate_media();
}

namespace {

// What depends on the window: lengths, and the choice of pictures.
void measure_again(view& v, element& e) {
    if (!e.had_style()) return;
    if (e.has_flag(sized_by_others)) {
        e.set_flag(sized_by_others, false);
        v.request_restyle(e);  // its font may be one of them
        v.request_full_relayout(e);
    }
    each_heir(e, [&v](element& below) { measure_again(v, below); });
}

}  // namespace

void view::reevaluate_media() {
    if (!root()) return;
    tool::array<tool::handle<document>> pages{root()};
    for (const tool::weak_handle<document>& framed : parts_->framed_pages) {
        if (const tool::handle<document> page = framed.lock(); page && page->view() == this) pages.push(page);
    }
    for (const tool::handle<document>& page : pages) {
        ++page->media_vars_generation;
        if (!page->styles().update_conditions(*page)) continue;
        page->restyle_for_sheets();
        page->restyle_all();
    }
    if (std::exchange(parts_->viewport_dependent, false)) measure_again(*this, *root());
}

void view::refresh_media() {
    frame() ? hear_of_system() : application().add_media_vars(*this, parts_->media_vars);
    for (const tool::handle<view>& inner : framed_views()) inner->refresh_media();
    document* page = root();
    if (!page) return;
    const view_update_guard guard(*this);
    reevaluate_media();
    page->restyle_all();  // colours of the desktop are no conditions
    post_event(event_behavior(page, page, behavior_code::media_change), true);
}

void view::mark_viewport_dependent() { parts_->viewport_dependent = true; }
bool view::is_debug() const { return parts_->debug || platform::options().debug_mode; }
void view::set_debug(bool on) { parts_->debug = on; }
void view::set_debug_output(debug_output* listener) { parts_->debug_output.set_listener(listener); }
void view::set_debugger(debug_output* debugger) { parts_->debug_output.set_debugger(debugger); }
debug_output* view::debugger() const { return parts_->debug_output.debugger(); }
void view::tell_host(debug_subsystem subsystem, debug_severity severity, const tool::ustring& text) {
    parts_->debug_output.tell_host(subsystem, severity, text);
}

}  // namespace html

// The application object: what all views of the process share.
#pragma once

#include "foundation/dispatch.h"
#include "foundation/value.h"
#include "graphics/font.h"
#include "graphics/image.h"
#include "graphics/path.h"

#include <optional>

namespace tool {
class spell_checker;
class spell_checker_factory;
}  // namespace tool

namespace gool {

// Made by the first who needs it. The drawing back end implements its factories.
class application : public tool::resource_x<application>, public tool::weakable {
public:
    static application& instance();

    virtual tool::handle<font> create_font(const font_description&) = 0;
    tool::handle<font> default_font();
    virtual tool::handle<path> create_path() = 0;
    // Bitmaps are filled with the background first, unless it is this one. Nothing for images that can't be drawn on.
    static constexpr color keep_pixels{0xAF, 0xAF, 0, 0};
    virtual tool::handle<graphics> create_graphics_for_image(image&, color background) = 0;
    virtual tool::handle<image> create_drawing_image(size) = 0;  // a recording, where the back end has them
    virtual void register_font_asset(const tool::ustring& family, const tool::string& url) = 0;

    // Items of the built-in archive, the path of "fenlow:" addresses; empty when there is none of that name.
    tool::bytes get_builtin_resource(tool::wchars name);
    color get_system_color(int index) const;  // of html::color_v
    // For a language as "en-US"; null when the system has no dictionary of it. For the thread of the application.
    tool::handle<tool::spell_checker> get_spell_checker(const tool::ustring& language);
    tool::async::dispatch& dispatch() const { return *dispatch_; }

protected:
    application();
    ~application() override;

private:
    tool::handle<tool::async::dispatch> dispatch_;
    tool::handle<font> default_font_;
    std::optional<tool::handle<tool::spell_checker_factory>> spell_checkers_;  // tried once
};

}  // namespace gool

namespace html {

class document;
class print_view;
class style_bag;
class view;

// What it knows of style sheets and media belongs to the process: hosts may have more than one application, and mean
// all of their documents.
class application : public gool::application {
public:
    static application& instance() { return static_cast<application&>(gool::application::instance()); }

    // The built-in sheet, with what the host has put in its place or appended. Readers never see half of a change.
    static tool::handle<style_bag> get_master_style_bag();
    static document* master_document();
    static void set_master_css(tool::bytes, bool append);

    // New views begin with them; documents without a view see no others.
    static tool::dictionary<tool::ustring, tool::value> media_vars();
    static const tool::dictionary<tool::ustring, tool::value>& system_media_vars();  // before any host has told more
    static void set_media_var(const tool::ustring& name, tool::value);
    // Loads the fonts that style sheets have registered under these families, for a page that shows them.
    virtual void request_fonts(const tool::ustring& family_list, view&, element& page) = 0;
    // A view without a window, in which documents that belong to none are laid out.
    virtual tool::handle<view> create_offscreen_view() = 0;
    // For one print or preview. With a parent, it works in the steps of that view, and repaints it.
    tool::handle<print_view> create_print_view(view* parent = nullptr);

    // ---- What a platform knows of a view's window. While there is none, the view is all there is.
    virtual gool::size client_size(const view&) const;
    virtual gool::size frame_size(const view& v) const { return client_size(v); }
    virtual gool::rect monitor_work_area(const view& v) const { return gool::rect::at({}, client_size(v)); }
    virtual float scale_factor(const view&) const { return 1; }
    // For the next step of an animation: the window calls view::heartbeat when the screen wants its next picture. False
    // where nobody knows when that is; the steps then come when they are due.
    virtual bool request_animation_frame(view&) { return false; }
    // Where the mouse is in the view by now; hosts without a window tell it with the next event.
    virtual std::optional<gool::point> cursor_position(const view&) const { return {}; }
    virtual gool::point position_on_screen(const view&) const { return {}; }  // of the client area
    virtual std::optional<bool> is_key_down(int /*key code*/) const { return {}; }
    virtual gool::size pixels_per_inch(const view&) const;  // where it is shown, unless somebody has told the view
    // What style sheets can ask about the window, its screen and the desktop.
    virtual void add_media_vars(const view&, tool::dictionary<tool::ustring, tool::value>&) const {}

protected:
    application();
    ~application() override;
};

}  // namespace html

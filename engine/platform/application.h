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
    void drop_bitmap_caches();
    void run_on_gui_thread(std::function<void()>);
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

class application : public gool::application {
public:
    static application& instance() { return static_cast<application&>(gool::application::instance()); }

    // The built-in sheet, with what the host has put in its place or appended. Readers never see half of a change.
    tool::handle<style_bag> get_master_style_bag();
    document* master_document();
    void set_master_css(tool::bytes, bool append);

    const tool::dictionary<tool::ustring, tool::value>& media_vars() const { return media_vars_; }
    // Loads the fonts that style sheets have registered under these families.
    virtual void request_fonts(const tool::ustring& family_list, view&) = 0;
    // A view without a window, in which documents that belong to none are laid out.
    virtual tool::handle<view> create_offscreen_view() = 0;
    // For one print or preview. With a parent, it works in the steps of that view, and repaints it.
    tool::handle<print_view> create_print_view(view* parent = nullptr);

protected:
    application();
    ~application() override;
    tool::dictionary<tool::ustring, tool::value> media_vars_;

private:
    // css/master_sheet.cpp; under the global lock
    void read_master_sheets();

    tool::handle<document> master_document_;
    struct master_sheet {
        tool::string url;
        tool::ustring text;
    };
    tool::array<master_sheet> master_sheets_;  // those of the host come after the built-in one, or replace it
};

}  // namespace html

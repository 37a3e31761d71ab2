// The application object of the Skia back end.
#pragma once

#include "platform/application.h"

namespace xskia {

// Made on the first call, on the thread that is to be the user interface's; lives as long as the process.
class application : public tool::resource_x<application, html::application> {
public:
    static application& instance();

    tool::handle<gool::path> create_path() override;
    tool::handle<gool::graphics> create_graphics_for_image(gool::image&, gool::color background) override;
    tool::handle<gool::image> create_drawing_image(gool::size) override;

    tool::handle<gool::font> create_font(const gool::font_description&) override;
    void register_font_asset(const tool::ustring& family, const tool::string& url) override;
    void request_fonts(const tool::ustring& family_list, html::view&, html::element&) override;
    tool::handle<html::view> create_offscreen_view() override;

protected:
    application();
};

}  // namespace xskia

#include "view/pdf_export.h"

#include "foundation/file_names.h"
#include "foundation/file_writing.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "graphics/drawing_interface.h"
#include "graphics/skia/pdf_document.h"
#include "platform/engine_options.h"
#include "view/print_view.h"

#include <filesystem>

namespace html {

namespace {

constexpr float points_per_pixel = 72.0f / print_view::resolution;

tool::string text_in(const tool::value& options, const char* key, const char* otherwise) {
    const tool::value text = options.get_item(key);
    return text.is_string() && !text.get_chars().is_empty() ? text.to_string_utf8() : tool::string(otherwise);
}

tool::value write(const tool::string& path, tool::bytes pdf) {
    std::error_code unknown;
    const std::filesystem::path folder = std::filesystem::path(path.c_str()).parent_path();
    const bool has_folder = folder.empty() || std::filesystem::is_directory(folder, unknown);
    if (has_folder && tool::write_file(path, pdf)) return true;
    return tool::value::make_error(tool::format(has_folder ? "cannot write %s" : "cannot open %s", path));
}

}  // namespace

tool::value export_pdf(gool::size page, int pages, const tool::value& options, const page_producer& draw) {
    const tool::string wanted = text_in(options, "filePath", ""), path = tool::file_at(wanted);
    if (path.is_empty() && !wanted.is_empty()) return tool::value::make_error("path expected");
    const bool may_write = platform::options().script_features & platform::engine_options::files;
    if (!path.is_empty() && !may_write) return tool::value::make_error("file I/O is disabled");
    if (pages < 1 || page.width < 1 || page.height < 1) return false;

    xskia::pdf_document pdf(
        {.title = text_in(options, "title", "Fenlow PDF Document"), .creator = text_in(options, "creator", "Fenlow")});
    for (int number = 1; number <= pages; ++number) {
        const tool::handle<gool::graphics> g =
            pdf.start_page({float(page.width) * points_per_pixel, float(page.height) * points_per_pixel});
        g->scale(points_per_pixel, points_per_pixel);
        g->clip_box = gool::rect::at({}, page);
        draw(*g, number);
        if (tool::patience::is_over_by_now()) return tool::value::make_error("the sheets take too long");
    }
    const tool::array<tool::byte> bytes = pdf.finish();
    return path.is_empty() ? tool::value::make_bytes(bytes) : write(path, bytes);
}

}  // namespace html

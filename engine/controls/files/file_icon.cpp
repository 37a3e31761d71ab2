/*
 * Shows the picture for the file that an element names, and keeps it until the name, the size or
 * the icon theme changes. Painting calls get_image, which compares these with the last ones and
 * asks load when they differ. Subclasses replace load, and may answer later through show. The
 * invalid state of the element says that no picture was found.
 */
#include "controls/files/file_icon.h"

#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "platform/file_icons.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html::behavior {

namespace {

int filename() {
    static const int id = attr::id_of_name("filename");
    return id;
}

tool::ustring name_of(const element& e) {
    tool::ustring name;
    e.resolve_attribute(filename(), name);
    // The element's own attribute goes first, then the parent's for these two tags, and the
    // element's text last.
    const element* above = e.tag == tag::text || e.tag == tag::icon ? e.parent_in_view() : nullptr;
    if (name.is_empty() && above) above->resolve_attribute(filename(), name);
    return name.is_empty() ? e.get_text_content() : name;
}

// In pixels of the screen.
int size_of(view& v, const element& e) {
    constexpr struct {
        const char16_t* name;
        int dips;
    } sizes[] = {{u"large", 32}, {u"x-large", 48}, {u"xx-large", 256}};
    static const int icon_size = attr::id_of_name("icon-size");
    constexpr int usual = 16;
    tool::ustring wanted;
    e.resolve_attribute(icon_size, wanted);
    // A missing or unknown "icon-size" leaves 16. With "large" it is 32, which makes 64 pixels on
    // a screen at double scale.
    int dips = usual;
    for (const auto& size : sizes) {
        if (wanted == size.name) dips = size.dips;
    }
    return v.dips_to_pixels(float(dips), float(dips)).x;
}

void mark(view& v, element& e, bool is_wrong) {
    is_wrong ? e.set_state(&v, element_state::invalid) : e.clear_state(&v, element_state::invalid);
}

}  // namespace

tool::handle<gool::image> file_icon::get_image(view& v, element& e) {
    const tool::ustring path = name_of(e);
    const int size = size_of(v, e);
    const tool::string& theme = platform::get_icon_theme();
    // A picture that comes later isn't loaded again for a new theme.
    if (path == path_ && size == size_ && (comes_later() || theme == theme_)) return image_;
    // Noted before loading, so that a failure is remembered, too, and isn't tried again at each
    // painting.
    path_ = path, size_ = size, theme_ = theme;
    // A single space counts as no name. Such an element has no picture, but isn't invalid.
    const bool is_left_out = path.is_empty() || path == u" ";
    image_ = is_left_out ? nullptr : load(v, e, path, size);
    // Here show sets the mark. An element without a name goes on, so that an earlier mark is
    // cleared.
    if (!is_left_out && comes_later()) return image_;
    // Not now, in the middle of painting.
    v.post([keep = tool::handle<ctl>(this), &v, e = tool::handle<element>(&e), is_wrong = !is_left_out && !image_] {
        // The control may have left the element before its turn comes.
        if (!keep->has_left) mark(v, *e, is_wrong);
    });
    return image_;
}

void file_icon::show(view& v, element& e, tool::handle<gool::image> image) {
    image_ = std::move(image);
    mark(v, e, !image_);
    v.refresh_element(e);
}

void file_icon::forget(view& v, element& e) {
    // The comparison in get_image then fails for a named file, and load is called again.
    path_ = {};
    v.refresh_element(e);
}

// Which files there are is nothing that strangers could find out by it.
tool::handle<gool::image> file_icon::load(view&, element& e, const tool::ustring& path, int size) {
    // For documents that aren't trusted, the picture depends on the name and not on the file.
    const bool by_name_alone = !is_trusted(e.get_document());
    return platform::find_file_icon(tool::url::file_url_to_path(tool::utf8::from_wchars(path)), by_name_alone, size);
}

tool::handle<gool::image> shell_icon::load(view&, element&, const tool::ustring& path, int size) {
    return platform::find_file_icon(path, true, size);
}

bool file_icon::get_value(view&, element& e, tool::value& value) {
    tool::ustring name;
    // Just the element's own attribute, even where the picture comes from its text or its parent.
    e.resolve_attribute(filename(), name);
    return value = name, true;
}

bool file_icon::set_value(view& v, element& e, const tool::value& value) {
    e.set_attribute(filename(), value.to_string(), &v);
    v.refresh_element(e);
    return true;
}

}  // namespace html::behavior

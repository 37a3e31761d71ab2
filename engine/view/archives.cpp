// Pages and what they need may come in one archive.
#include "foundation/mime_types.h"
#include "net/request.h"
#include "view/file_types.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

void view::mount_archive(tool::chars address, tool::handle<tool::cabinet> archive) {
    parts_->archives.mount(address, std::move(archive));
}

bool view::find_in_archives(tool::chars url, tool::bytes& data) const {
    if (parts_->archives.find(url, data)) return true;
    const view* above = parent_view();
    return above && above->find_in_archives(url, data);
}

void view::mount_archive_response(request& r) {
    if (r.type != request::data_type::html && r.type != request::data_type::style) return;
    // All pages of the window would have it, under an address that somebody has chosen for it. What is called a picture
    // or a letter, and named by a text of strangers, may be one all the same.
    if (r.is_markup_given || r.is_of_given_text || is_called_otherwise(r) || !tool::is_zip(r.data)) return;
    tool::handle<tool::cabinet> archive = new tool::cabinet;
    archive->load_zip(r.data);

    // "book.zip#chapter.htm" names its item.
    tool::string url = r.get_final_url();
    tool::chars wanted = url, address = wanted.chop('#');
    for (tool::chars name : {wanted, tool::chars("index.htm"), tool::chars("index.html"), tool::chars("main.htm"),
                             tool::chars("main.html")}) {
        tool::bytes item;
        if (name.is_empty() || !archive->get_file_data(tool::url::unescape(name), item)) continue;
        tool::string folder = address.ends_with("/") ? tool::string(address) : tool::string(address) + "/";
        mount_archive(folder, archive);
        r.data = tool::array<tool::byte>(item);
        r.content_url = folder + name;
        r.mime_type = tool::type_of_file(name);  // and no longer that of the archive
        return;
    }
}

}  // namespace html

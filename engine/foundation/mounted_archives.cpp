#include "foundation/mounted_archives.h"

#include "foundation/url.h"

#include <algorithm>

namespace tool {

// Whoever asks may have been let in because of where the address leads: that is no place in the archive.
static bool leads_out(chars item) {
    std::string path = "/" + std::string(url::unescape(item.chop('#').chop('?')).view()) + "/";
    std::ranges::replace(path, '\\', '/');  // as in archives from Windows
    return path.find("/../") != path.npos;
}

void mounted_archives::mount(chars address, handle<cabinet> archive) {
    archives_.set(address.ends_with("/") ? string(address) : string(address) + "/", std::move(archive));
}

bool mounted_archives::find(chars url, bytes& data) const {
    for (const auto& mounted : archives_) {
        if (!url.starts_with(mounted.key)) continue;
        chars item = url.skip(size_t(mounted.key.length()));
        if (leads_out(item)) return true;
        // "style.css?v=2" is mostly the item without the tail.
        if (!mounted.value->get_file_data(url::unescape(item), data))
            mounted.value->get_file_data(url::unescape(item.chop('#').chop('?')), data);
        return true;
    }
    return false;
}

}  // namespace tool

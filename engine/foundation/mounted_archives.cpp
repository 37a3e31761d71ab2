#include "foundation/mounted_archives.h"

#include "foundation/url.h"

namespace tool {

void mounted_archives::mount(chars address, handle<cabinet> archive) {
    archives_.set(address.ends_with("/") ? string(address) : string(address) + "/", std::move(archive));
}

bool mounted_archives::find(chars url, bytes& data) const {
    for (const auto& mounted : archives_) {
        if (!url.starts_with(mounted.key)) continue;
        chars item = url.skip(size_t(mounted.key.length()));
        // "style.css?v=2" is mostly the item without the tail.
        if (!mounted.value->get_file_data(url::unescape(item), data))
            mounted.value->get_file_data(url::unescape(item.chop('#').chop('?')), data);
        return true;
    }
    return false;
}

}  // namespace tool

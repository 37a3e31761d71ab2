// Archives of resources that hosts bring in their memory.
#include "api/fenlow.h"
#include "foundation/resource_archive.h"

fenlow_archive* FenlowOpenArchiveImp(const void* bytes, uint32_t size) {
    if (!bytes) return nullptr;
    tool::handle<tool::qar> archive = new tool::qar({static_cast<const tool::byte*>(bytes), size});
    // Bytes in which no items are found count as no archive.
    if (!archive->item_count()) return nullptr;
    // This reference belongs to the host and outlives the local handle; FenlowCloseArchiveImp
    // gives it back.
    archive->add_ref();
    return reinterpret_cast<fenlow_archive*>(archive.get());
}

fenlow_bool FenlowGetArchiveItemImp(fenlow_archive* archive, const char16_t* path, const uint8_t** bytes,
                                    uint32_t* size) {
    if (!archive || !path || !bytes || !size) return false;
    tool::qar& files = *reinterpret_cast<tool::qar*>(archive);
    tool::bytes item = files.get_item(path);
    // Pages ask by their whole address: "page.html?id=5#place".
    const std::u16string_view address = path;
    // The exact path has been tried first. For the example, end is 9 and "page.html" is looked up.
    // An address that starts with "?" or "#" has an end of 0 and is not cut down to an empty name.
    if (const size_t end = address.find_first_of(u"?#"); item.is_empty() && end && end != address.npos)
        item = files.get_item(tool::wchars(address.data(), end));
    *bytes = item.data();
    *size = uint32_t(item.size());
    // An item without content is reported as not found.
    return !item.is_empty();
}

fenlow_bool FenlowCloseArchiveImp(fenlow_archive* archive) {
    if (archive) reinterpret_cast<tool::qar*>(archive)->release();
    return archive != nullptr;
}

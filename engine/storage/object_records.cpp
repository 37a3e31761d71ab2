/*
 * Ties stored objects to class descriptors, which are records themselves and form a chain from the
 * newest to the oldest. The constructor follows that chain and fills two maps, one from a
 * descriptor's content to its number and one from the number to the name. Storing looks in the
 * first and adds a descriptor if there is none; naming a record uses the second.
 */
#include "storage/object_records.h"

namespace storage {

namespace {

constexpr size_t head_size = 12;  // class, size, and the descriptor before this one

uint32_t word(const record& r, size_t place) {
    uint32_t found;
    std::memcpy(&found, r.content().data() + place, sizeof found);
    return found;
}

}  // namespace

dbClassTable::dbClassTable(dbEngine& d) : database_(d) {
    oid at = d.class_list();
    while (at && !names_.contains(at) && read(at)) at = word(d.load(at), 8);
    // The chain stops early at a descriptor that can't be read or was seen before. Then every
    // object is tried; emplace keeps what is known already.
    has_lost_some_ = at != 0;
    for (oid o = dbEngine::first_object; has_lost_some_ && o < d.end_of_objects(); ++o) read(o);
}

bool dbClassTable::read(oid at) {
    const record r = database_.load(at);
    if (!r || word(r, 0) != dbEngine::descriptor_class || r.content().size() <= head_size) return false;
    const tool::bytes names = r.content().skip(head_size);
    const std::string content(names.begin(), names.end());
    by_content_.emplace(content, at);
    // c_str() ends the name at its first zero byte, while by_content_ keeps the fields behind it
    // too.
    names_.emplace(at, content.c_str());
    return true;
}

std::string_view dbClassTable::name_of(const record& r) const {
    const auto found = names_.find(word(r, 0));
    if (found != names_.end()) return found->second;
    if (!has_lost_some_) throw dbException(dbException::damaged, "Bad object descriptor");
    return "Object";  // its class is lost, but not what it holds
}

void dbClassTable::store(oid o, std::string_view class_name, value_kind list_or_map, uint32_t count,
                         dbObjectWriter& values) {
    database_.store(o, values.finish(descriptor(class_name), list_or_map, count));
}

oid dbClassTable::descriptor(std::string_view class_name) {
    using namespace std::string_literals;
    // All objects have one field, with a map or a list of all that is in them.
    const std::string content = std::string(class_name) + "\0.\0"s;
    if (const auto known = by_content_.find(content); known != by_content_.end()) return known->second;

    const oid made = database_.new_oid();
    // "Point" gives 5 + 3 = 8 bytes of content, and with the head a size of 20.
    const uint32_t head[] = {dbEngine::descriptor_class, uint32_t(head_size + content.size()), database_.class_list()};
    std::string bytes(reinterpret_cast<const char*>(head), sizeof head);
    bytes += content;
    database_.store(made, {reinterpret_cast<const tool::byte*>(bytes.data()), bytes.size()});
    // Set after the descriptor is stored, so the chain doesn't begin at a number without a record.
    database_.set_class_list(made);
    by_content_.emplace(content, made);
    names_.emplace(made, class_name);
    return made;
}

}  // namespace storage

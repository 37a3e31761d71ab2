// How a database begins and ends: its header, new files, and those that nobody has closed.
#include "storage/database.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace storage {

namespace {

// What a new file is laid out for: the header, two indexes, and one page for the bitmap.
constexpr uint32_t new_index_size = 10240;
constexpr uint32_t new_bitmap = page_size + 2 * 4 * new_index_size;
constexpr uint32_t new_file_size = new_bitmap + page_size;

[[noreturn]] void refuse(const char* message) { throw dbException(dbException::opening, message); }

}  // namespace

dbEngine::dbEngine(std::unique_ptr<dbFile> file, bool is_writable, int pages_in_memory)
    : is_writable_(is_writable), pages_in_memory_(pages_in_memory), file_(std::move(file)) {
    tool::byte page[page_size] = {};
    if (file_->read_page(0, page) < 0) refuse("Failed to read file header");
    std::memcpy(&header_, page, sizeof header_);
    std::memcpy(&early_copy_, page + sizeof header_, sizeof early_copy_);
    if (header_.current_root > 1) refuse("Database file was corrupted: invalid root index");
    const bool is_lost = std::all_of(page, page + page_size, [](tool::byte b) { return b == 0; }) && find_lost_header();
    if (!header_.is_initialised) {
        // Only an empty file, or what is left of a creation that was interrupted.
        if (header_.is_dirty > 1 || file_->read_page(new_file_size, page) != 0) refuse("This file is no database");
        if (!is_writable) refuse("Can not open uninitialized file in read only mode");
        create();
        return;
    }
    check_header();
    if (file_->cipher) std::memcpy(file_->cipher->vector.data(), header_.vector, sizeof header_.vector);
    cache_.emplace(*file_, committed().file_size, pages_in_memory_);
    // Both roots say the same now, but for their indexes. What an interrupted transaction did to the working one, a
    // writer undoes; a reader leaves the file as it is, and does with the committed one.
    working() = committed();
    if (is_writable || !header_.is_dirty) std::swap(working().index, working().shadow_index);
    // What is left can still be read. A writer would fill the rest with zeros, and then nobody could tell any more.
    const bool is_cut = (is_writable || !header_.is_dirty) && lacks_end();
    if (is_writable && is_cut) refuse("The end of the database file is missing; what is left can only be read");
    if (is_cut) mend_from_spare_copy();  // the index, without which nothing else is found
    const auto has_index = [&](const root_record& r) { return entry(r, 0) == is_free && !entry(r, 1) && !entry(r, 2); };
    if (!has_index(committed()) && !has_index(working())) refuse("Wrong key, or not a database");
    match_indexes();
    if (!header_.is_dirty) mend_from_spare_copy();
    for (oid bitmap = first_bitmap; bitmap < committed().bitmap_end; ++bitmap) {
        const uint32_t e = entry(committed(), bitmap);
        if (!(e & is_page) || e & is_free || place_of(e) < page_size || place_of(e) >= committed().file_size)
            refuse("Header of database file is corrupted");
    }
    if (is_writable) mend_bitmap();
    if (is_writable && is_lost) write_header(header_, "Failed to write header to the file");
}

// If the program has ended in the middle of a transaction, that is undone. Else both indexes are the same, so that a
// page that the disk has lost is still there in the other one.
void dbEngine::match_indexes() {
    static constexpr tool::byte lost[page_size] = {};
    const uint32_t end = committed().index_used * 4;
    for (uint32_t at = 0; at < end; at += page_size) {
        const uint32_t size = std::min(page_size, end - at);
        uint32_t from = committed().index + at, to = working().index + at;
        const dbPageCache::page good = cache_->read(from), other = cache_->read(to);
        if (std::memcmp(good.data(), other.data(), size) == 0) continue;
        if (!header_.is_dirty && std::memcmp(good.data(), lost, size) == 0) std::swap(from, to);
        cache_->copy(to, from, size);
    }
}

void dbEngine::check_header() const {
    constexpr uint64_t described = 1 << 20;  // by a page of the bitmap
    const root_record& r = committed();
    const auto fits = [&](uint32_t index, uint32_t size) {
        return index >= page_size && index % page_size == 0 && index + uint64_t(size) * 4 <= r.file_size;
    };
    if (header_.is_initialised != 1 || header_.is_dirty > 1 || r.index_size != r.shadow_index_size ||
        !fits(r.index, r.index_size) || !fits(r.shadow_index, r.shadow_index_size) || r.index_used > r.index_size ||
        r.index_used < first_object || r.bitmap_end <= first_bitmap || r.bitmap_end > first_object ||
        r.file_size > (r.bitmap_end - first_bitmap) * described)
        refuse("Header of database file is corrupted");
}

void dbEngine::create() {
    for (uint32_t i : {0, 1}) {
        header_.roots[i] = {.file_size = new_file_size,
                            .index = page_size + 4 * new_index_size * i,
                            .shadow_index = page_size + 4 * new_index_size * (1 - i),
                            .index_size = new_index_size,
                            .shadow_index_size = new_index_size,
                            .index_used = first_object,
                            .bitmap_end = first_bitmap + 1};
    }
    if (file_->cipher) {
        if (::getentropy(header_.vector, sizeof header_.vector) != 0) refuse("Failed to create database file");
        std::memcpy(file_->cipher->vector.data(), header_.vector, sizeof header_.vector);
    }
    cache_.emplace(*file_, 0, pages_in_memory_);
    std::fill_n(cache_->change(new_bitmap).data(), new_file_size / quantum / 8, 0xFF);
    std::vector<uint32_t> entries(5 * page_size / 4);
    std::fill_n(entries.begin(), size_t(first_object), is_free);
    entries[1] = entries[2] = 0;
    entries[first_bitmap] = new_bitmap + is_page;
    for (const root_record& r : header_.roots)
        cache_->write(r.index, {reinterpret_cast<const tool::byte*>(entries.data()), entries.size() * 4});
    header_.is_dirty = 1;
    write_header(header_, "Failed to write to the file");
    cache_->flush();
    header_.is_initialised = 1;
    write_header(header_, "Failed to complete file initialization");
    if (!file_->flush()) refuse("Failed to complete file initialization");
}

void dbEngine::write_header(const file_header& header, const char* failure) {
    tool::byte page[page_size] = {};
    std::memcpy(page, &header, sizeof header);
    if (!header.is_dirty) std::memcpy(page + sizeof header, &early_copy_, sizeof early_copy_);
    if (!file_->write_page(0, page)) dbFile::fail(failure);
}

void dbEngine::close(std::span<const oid> leading) {
    commit();
    if (!header_.is_dirty || !is_writable_) return;
    // All is committed. What can't be tidied up now, the next start does.
    try {
        if (!leading.empty()) write_spare_copies(leading);
        cache_->flush();
        header_.is_dirty = 0;
        write_header(header_, "");
    } catch (const dbException&) {
    }
}

// ---- Changes

// Before each. The file says that it is in use before anything else is written.
void dbEngine::mark_modified() {
    if (!is_writable_) throw dbException(dbException::input_output, "The database was opened for reading only");
    if (file_->refuses_writing())
        throw dbException(dbException::input_output, "Nothing is written after a failure; open the database again");
    if (!header_.is_dirty) {
        file_header dirty = header_;
        dirty.is_dirty = 1;
        write_header(dirty, "Failed to write header to the file");
        if (!file_->flush()) throw dbException(dbException::input_output, "Failed to write header to the file");
        header_ = dirty;
    }
    is_modified_ = true;
}

dbEngine::change::change(dbEngine& d) : database_(d), exceptions_(std::uncaught_exceptions()) { d.mark_modified(); }

dbEngine::change::~change() {
    if (std::uncaught_exceptions() > exceptions_) database_.file_->refuse_writing();
}

void dbEngine::set_root_object(oid o) {
    const change guard(*this);
    working().root_object = o;
}

void dbEngine::set_class_list(oid o) {
    const change guard(*this);
    working().class_list = o;
}

}  // namespace storage

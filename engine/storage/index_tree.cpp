/*
 * Keeps a balanced tree of index pages that maps keys to object numbers. Adding goes down to a
 * leaf, and a page that is full hands a new lower half back up, until a page has room or a new
 * root is made. Removing goes down likewise and on its way back joins or evens out pages that have
 * become too empty, after which lower_root drops needless roots. The root and height are held in
 * head_ and must be saved whenever they change. index_changes is raised with each change of
 * content, by which a cursor can tell that its path is outdated.
 */
#include "storage/index_tree.h"

#include "storage/index_cursor.h"

namespace storage {

namespace {

// Adding, removing and walking call themselves once for each level, so this also bounds how deep a
// damaged height can lead.
constexpr uint32_t greatest_height = 500;  // of what can be no damage

}  // namespace

oid dbIndexTree::create(dbEngine& database, value_kind keys, bool is_unique) {
    const dbEngine::change guard(database);
    // Root and height 0 mean an empty index without a page; the first insert makes one.
    const head made{.object_class = dbEngine::index_class,
                    .size = sizeof(head),
                    .root = 0,
                    .height = 0,
                    .keys = uint32_t(keys),
                    .unused = 0,
                    .is_unique = is_unique};
    const oid index = database.new_oid();
    database.store(index, {reinterpret_cast<const tool::byte*>(&made), sizeof made});
    return index;
}

dbIndexTree::dbIndexTree(dbEngine& d, oid index) : database_(d), index_(index), head_{} {
    // head_ is a copy taken once, so a root changed through another dbIndexTree isn't seen here. A
    // record that is missing or of another size leaves it zeroed for the check of the class below.
    const record r = d.load(index);
    if (r && r.content().size() == sizeof head_) std::memcpy(&head_, r.content().data(), sizeof head_);
    if (head_.object_class != dbEngine::index_class || head_.keys > uint32_t(value_kind::bytes) ||
        head_.height > greatest_height)
        refuse();
}

void dbIndexTree::refuse() { throw dbException(dbException::damaged, "Bad object descriptor"); }

void dbIndexTree::save_head() { database_.store(index_, {reinterpret_cast<const tool::byte*>(&head_), sizeof head_}); }

void dbIndexTree::check(const index_key& key) const {
    if (key.kind != keys()) throw dbException(dbException::argument, "Type of the key doesn't match index type");
    if (key.content.size() > longest_key) throw dbException(dbException::argument, "Size of string key is too large");
}

// ---- Reading

size_t dbIndexTree::count() const {
    size_t all = 0;
    // Keys above the leaves just separate children and would be counted twice.
    for_each_page([&](oid, const index_page& page, bool is_leaf) { all += is_leaf ? size_t(page.count()) : 0; });
    return all;
}

std::vector<oid> dbIndexTree::search(const key_range& range) const {
    std::vector<oid> found;
    dbIndexCursor cursor(database_, index_, range);
    while (const oid o = cursor.next()) found.push_back(o);
    return found;
}

// ---- Adding

bool dbIndexTree::insert(const index_key& key, oid object, bool replaces) {
    check(key);
    index_path place(*this);
    if (is_unique() || replaces) {
        // The first item from the lower edge on has either this key or a higher one, even when it
        // lies in the next leaf, so one move settles whether the key exists.
        place.start(true, &key.content);
        if (place.move(true) && compare_keys(keys(), place.key(), key.content) == 0) {
            if (!replaces) return false;
            // The key stays, so no page above needs a change. In an index that isn't unique, this
            // replaces the first of the equal keys.
            view(database_.change_page(place.page()), 1).set_item(place.place_in_page(), object);
            ++database_.index_changes;
            return true;
        }
    }
    database_.check_room(page_size);
    const dbEngine::change guard(database_);
    ++database_.index_changes;
    std::vector<index_item> top{{key.content, object}};
    // Outlives the block below because the key in `top` points into its last_key.
    std::optional<half> split;
    if (head_.height) {
        split = insert(head_.root, head_.height, key.content, object);
        if (!split) return true;
        // The old root keeps the higher keys and becomes the last child, without a key. If page 9
        // gave up to key 40 to page 17, the new root holds 40 with 17, then 9.
        top = {{{split->last_key.data(), split->last_key.size()}, split->page}, {{}, head_.root}};
    }
    head_.root = database_.new_page();
    ++head_.height;
    view(database_.change_page(head_.root), head_.height).assign(top);
    save_head();
    return true;
}

std::optional<dbIndexTree::half> dbIndexTree::insert(oid number, uint32_t height, tool::bytes key, oid object) {
    int at;
    oid child;
    {
        const dbPageCache::page memory = database_.read_page(number);
        const index_page page = view(memory, height);
        // Among equal keys this is the first place, so a new item comes before those already
        // there. The page is let go at the end of this block, before the levels below are changed;
        // `at` stays right, as they don't touch this page.
        at = page.lower_bound(key);
        child = height > 1 ? page.item(at) : 0;
    }
    if (!child) return add(number, height, at, {key, object});
    const std::optional<half> split = insert(child, height - 1, key, object);
    if (!split) return {};
    return add(number, height, at, {{split->last_key.data(), split->last_key.size()}, split->page});
}

std::optional<dbIndexTree::half> dbIndexTree::add(oid number, uint32_t height, int at, const index_item& added) {
    const dbPageCache::page memory = database_.change_page(number);
    index_page page = view(memory, height);
    if (page.insert(at, added)) return {};

    item_copy all(page);
    all.items.insert(all.items.begin() + at, added);
    const std::span<const index_item> items = all.items;
    const size_t lower = page.split(items, size_t(at));
    const tool::bytes last = items[lower - 1].key;
    // The last key is copied because it may point into `all`, which ends with this call.
    const half split{{last.begin(), last.end()}, database_.new_page()};
    // The new page takes the lower items, so the parent's entry for `number` stays valid and one
    // item more, put before it, is enough. Nine keys of fixed size from 1 to 9 give 1 to 4 to the
    // new page, with 4 as last_key.
    view(database_.change_page(split.page), height).assign(items.first(lower));
    page.assign(items.subspan(lower));
    return split;
}

// ---- Removing

bool dbIndexTree::remove(const index_key& key, oid object) {
    check(key);
    if (!object && !is_unique())
        throw dbException(dbException::argument,
                          "Associated object should be specified to perform remove from non-unique index");
    const dbEngine::change guard(database_);
    if (!head_.height || !remove(head_.root, head_.height, key.content, object)) return false;
    ++database_.index_changes;
    lower_root();
    return true;
}

bool dbIndexTree::remove(oid number, uint32_t height, tool::bytes key, oid object) {
    const dbPageCache::page memory = database_.read_page(number);
    const index_page page = view(memory, height);
    // Equal keys may fill several pages.
    for (int at = page.lower_bound(key); at < page.item_count(); ++at) {
        if (height > 1) {
            if (remove(page.item(at), height - 1, key, object)) {
                fill(number, height, at);
                return true;
            }
        }
        // A separator equal to the key lets the search go on in the next child: with separators 5,
        // 5, 9 and key 5, the first three children are tried, and 9 ends it.
        if (at == page.count() || compare_keys(keys(), page.key(at), key) > 0) return false;
        if (height == 1 && (!object || page.item(at) == object)) {
            view(database_.change_page(number), height).remove(at);
            return true;
        }
    }
    return false;
}

// Joins a child that has become too empty with the one beside it, or shares out what both have.
void dbIndexTree::fill(oid parent, uint32_t height, int child) {
    const dbPageCache::page memory = database_.read_page(parent);
    const index_page page = view(memory, height);
    if (page.count() == 0 || !view(database_.read_page(page.item(child)), height - 1).is_underfull()) return;
    // The partner is the next child, or the one before if this is the last: with three children,
    // child 2 gives `at` 1 and joins 1 with 2.
    const int at = std::min(child, page.count() - 1);
    const oid lower = page.item(at), upper = page.item(at + 1);
    item_copy all(view(database_.read_page(lower), height - 1)), others(view(database_.read_page(upper), height - 1));
    const item_copy separators(page);
    // The last child of the lower page has no key there; its limit is the separator in the parent.
    // Lower 3, none and upper 9, none around separator 7 become 3, 7, 9, none.
    if (height > 2) all.items.back().key = separators.items[size_t(at)].key;
    all.items.insert(all.items.end(), others.items.begin(), others.items.end());

    const dbPageCache::page upper_memory = database_.change_page(upper);
    index_page upper_page = view(upper_memory, height - 1);
    if (upper_page.assign(all.items)) {
        // The upper page has taken everything and keeps its own limit, so the lower child leaves
        // together with the separator.
        view(database_.change_page(parent), height).remove(at);
        database_.free(lower);
        return;
    }
    const std::span<const index_item> items = all.items;
    const size_t count = upper_page.split(items, items.size() / 2);
    // A longer key may have no room above them.
    if (!view(database_.change_page(parent), height).set_key(at, items[count - 1].key)) return;
    // The children are written after the parent has taken the new separator. Had it been refused,
    // the old one would still match both, and the child merely stays rather empty.
    view(database_.change_page(lower), height - 1).assign(items.first(count));
    upper_page.assign(items.subspan(count));
}

// A root above a single page isn't needed, nor is an empty one.
void dbIndexTree::lower_root() {
    const head before = head_;
    while (head_.height) {
        const dbPageCache::page memory = database_.read_page(head_.root);
        const index_page page = view(memory, head_.height);
        if (page.count()) break;
        const oid empty = head_.root;
        // The child's number is read before the root is freed. The loop goes on, as that child may
        // have a single child itself.
        head_.root = head_.height > 1 ? page.item(0) : 0;
        --head_.height;
        database_.free(empty);
    }
    if (before.height != head_.height) save_head();
}

void dbIndexTree::clear() {
    std::vector<oid> pages;
    // The pages are gathered first: walk throws on damage, and then none has been freed yet.
    for_each_page([&](oid page, const index_page&, bool) { pages.push_back(page); });
    const dbEngine::change guard(database_);
    for (const oid page : pages) database_.free(page);
    head_.root = head_.height = 0;
    save_head();
    ++database_.index_changes;
}

}  // namespace storage

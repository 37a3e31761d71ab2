#include "script/storage/open_storage.h"

#include "foundation/text_format.h"
#include "script/context_parts.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"
#include "script/storage/storage_classes.h"
#include "storage/garbage_collection.h"

namespace qjs {

using namespace storage;

page_storages::~page_storages() {
    while (!is_alone()) {
        const tool::handle<open_storage> next_one = next();
        next_one->unlink();
        reported(next_one->scripts(), [&] { next_one->close(true); });
    }
}

// ---- Its life

open_storage::open_storage(const xcontext& c, const tool::string& path, bool is_writable, tool::chars key)
    : context_(c) {
    static constexpr StoredObjects calls{load, changed, ended};
    [[maybe_unused]] static const bool is_set_up = (stored_objects_set_up(new_class_id(), &calls), true);
    stored_objects_init(c);
    try {
        const tool::bytes key_bytes(reinterpret_cast<const tool::byte*>(key.data()), key.size());
        database_.emplace(dbFile::open(path, is_writable, key_bytes), is_writable);
        classes_.emplace(*database_);
        if (is_writable) storage::collect_garbage(*database_);
    } catch (const dbException& e) {
        fail(e.what());
    }
    link_after(c.page().parts().storages);
}

// Nobody holds anything of it any more, nor is anything left to save but what indexes have changed.
open_storage::~open_storage() {
    if (!database_) return;
    try {
        database_->close(find_leading_objects(*database_));
    } catch (const dbException& e) {
        complain(e.what());
    }
}

void open_storage::save_changed(bool is_last_time) {
    for (const oid o : inner_.changed_owners()) {
        if (stored_object_change(context_, object_or_array(o).get())) throw exec_exception();
    }
    std::ranges::move(std::exchange(refused_, {}), std::back_inserter(changed_));
    // Saving one may bring others, which are new.
    for (; !changed_.empty(); changed_.pop_front()) {
        const hvalue next = changed_.front();
        StoredLink* link = stored_link_of(next.get());
        if (!link || link->owner != this || link->state != STORED_CHANGED) continue;
        if (!is_last_time && is_mostly_holes(next.get()))
            refused_.push_back(next);
        else
            save(next.get(), link->id);
    }
    // Each hole takes space and time. The script may have another object in the place of the list by now.
    for (const hvalue& list : refused_) {
        if (is_reachable(*database_, stored_link_of(list.get())->id))
            fail("a list has over a million holes; use an object for numbers so far apart");
    }
    std::erase_if(refused_, is_held_alone);
}

void open_storage::commit(dbEngine& database) {
    // What was replaced takes no more space than half of what is there.
    if (!has_collected_garbage_ && database.used_space() > kept_space_ / 2 * 3) collect_garbage(database);
    try {
        database.commit();
    } catch (const dbException&) {
        if (!database.can_commit()) throw;
        collect_garbage(database);  // then the disk may have room for the rest
        database.commit();
    }
    kept_space_ = has_collected_garbage_ ? database.used_space() : std::min(kept_space_, database.used_space());
    has_collected_garbage_ = false;
}

void open_storage::collect_garbage(dbEngine& database) {
    std::vector<oid> in_use(parted_.begin(), parted_.end());
    for (const auto& [number, link] : objects_) in_use.push_back(number);
    for (const auto& [number, index] : indexes_) in_use.push_back(number);
    storage::collect_garbage(database, in_use);
    has_collected_garbage_ = true;
}

void open_storage::commit() {
    check_idle();
    const tool::handle<open_storage> alive = this;
    use([&](dbEngine& database) {
        save_changed(false);
        commit(database);
    });
    std::erase_if(parted_, [&](oid o) { return objects_.contains(o) || !inner_.owner_ended(o); });
    if (parted_.empty()) itself_ = nullptr;
}

// What a script has touched becomes ordinary objects. The others still belong here, so that touching them fails.
void open_storage::close(bool is_last_time) {
    check_idle();
    const tool::handle<open_storage> alive = this;
    std::exception_ptr failure;
    try {
        use([&](dbEngine& database) {
            save_changed(is_last_time);
            commit(database);
            database.close(find_leading_objects(database));
        });
    } catch (...) {
        if (!is_last_time && database_ && database_->can_commit()) throw;
        failure = std::current_exception();
    }
    const hvalue root = std::exchange(kept_root, hvalue());
    inner_.clear();
    parted_.clear();
    itself_ = nullptr;
    refused_.clear();
    for (const auto& [number, link] : std::exchange(objects_, {})) {
        if (link->state == STORED_UNTOUCHED) continue;
        link->owner = nullptr;
        release();
    }
    changed_.clear();
    prototypes_.clear();
    classes_.reset();
    database_.reset();
    unlink();
    if (failure) std::rethrow_exception(failure);
}

// ---- Messages

static constexpr char message[] = "Storage error: %s\n";

void open_storage::fail(const char* problem) { throw om::error(tool::format(message, problem)); }
void open_storage::complain(const char* problem) const {
    context_.print(html::debug_severity::rejected, tool::wformat(message, problem));
}

// ---- The root

hvalue open_storage::root() {
    if (!database_) return hvalue(JS_NULL);
    return use([&](dbEngine& database) {
        const oid top = database.root_object();
        return top ? object_or_array(top) : hvalue(JS_NULL);
    });
}

void open_storage::set_root(JSValueConst value) {
    use([&](dbEngine& database) {
        const bool is_none = JS_IsNull(value) || JS_IsUndefined(value);
        const StoredKind kind = stored_kind_of(value);
        if (!is_none && kind != STORED_AS_OBJECT && kind != STORED_AS_ARRAY)
            throw om::type_error("only an object or an array can be the root");
        database.set_root_object(is_none ? 0 : number_of(value));
    });
}

void open_storage::register_class(JSValueConst constructor) {
    if (stored_kind_of(constructor) != STORED_AS_CLASS)
        throw om::type_error("reference to user defined class expected");
    const tool::string name = to_string(context_, context_.get(constructor, name::name).get());
    prototypes_[name.c_str()] = context_.get(constructor, name::prototype);
}

// ---- Objects that scripts hold

hvalue open_storage::object(value_kind kind, oid number) {
    if (!number) return hvalue(JS_NULL);
    if (kind == value_kind::index) return index(number);
    if (const auto known = objects_.find(number); known != objects_.end())
        return hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, known->second->object));
    int64_t length = -1;
    if (kind == value_kind::array) {
        const record r = database_->load(number);
        if (!r) throw dbException(dbException::damaged, "Bad object descriptor");
        dbObjectReader values(r);
        length = values.next() && values.kind == value_kind::list ? values.count : 0;
    }
    add_ref();  // for the link
    hvalue made(stored_object_new(context_, this, number, length));
    if (JS_IsException(made.get())) {
        release();
        throw exec_exception();
    }
    objects_[number] = stored_link_of(made.get());
    return made;
}

hvalue open_storage::object_or_array(oid number) {
    const record r = database_->load(number);
    return object(r && classes_->name_of(r).empty() ? value_kind::array : value_kind::object, number);
}

hvalue open_storage::index(oid number) {
    if (const auto known = indexes_.find(number); known != indexes_.end())
        return hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, known->second->object));
    const tool::handle<script_index> made = new script_index(*this, number);
    hvalue object(wrap(context_, made));
    made->object = JS_VALUE_GET_PTR(object.get());
    indexes_[number] = made.get();
    return object;
}

oid open_storage::number_of(JSValueConst object) {
    if (StoredLink* link = stored_link_of(object)) {
        auto* owner = static_cast<open_storage*>(link->owner);
        if (owner == this) return link->id;
        owner->let_go(*link);
    }
    const oid made = database_->new_oid();
    add_ref();
    if (stored_object_link(context_, this, made, object)) {
        release();
        throw exec_exception();
    }
    objects_[made] = stored_link_of(object);
    return made;
}

// Another database takes the object. This one keeps it as it is now.
void open_storage::let_go(StoredLink& link) {
    const JSValueConst object = JS_MKPTR(JS_TAG_OBJECT, link.object);
    if (stored_object_fill(context_, object)) throw exec_exception();
    if (link.state == STORED_CHANGED) use([&](dbEngine&) { save(object, link.id); });
    objects_.erase(link.id);
    inner_.forget(link.id);
    link.owner = nullptr;
    release();
}

int open_storage::load(JSContext* c, StoredLink* link, JSValueConst object) {
    const JSValue done = guarded(c, [&] {
        static_cast<open_storage*>(link->owner)->fill(object, link->id);
        return JS_UNDEFINED;
    });
    return JS_IsException(done) ? -1 : 0;
}

void open_storage::changed(StoredLink* link, JSValueConst object) {
    static_cast<open_storage*>(link->owner)->changed_.push_back(hvalue::hold(object));
}

void open_storage::ended(StoredLink* link) {
    auto* owner = static_cast<open_storage*>(link->owner);
    owner->objects_.erase(link->id);
    if (owner->inner_.owner_ended(link->id)) {
        owner->parted_.insert(link->id);
        owner->itself_ = owner;
    }
    owner->release();
}

}  // namespace qjs

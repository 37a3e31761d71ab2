/*
 * Keeps script objects and the records of an open database in step. Objects are made when
 * something refers to them, filled through load when the engine asks for their content, and queued
 * by changed until save_changed writes them. object leads from a number to its script object and
 * number_of the other way, with objects_ as the shared table that keeps one object for each
 * number. Each link counts as a reference to the storage, given back when the link ends. Both
 * commit and close save before the database commits, and close then reads what scripts still hold,
 * as the database goes away.
 */
#include "script/storage/open_storage.h"

#include "foundation/text_format.h"
#include "script/context_parts.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"
#include "script/storage/storage_classes.h"
#include "storage/garbage_collection.h"

namespace qjs {

using namespace storage;

// Head of the ring of this thread's storages. The walk in hand_over ends when it comes back here.
thread_local open_storage::neighbour open_storage::neighbours_;

page_storages::~page_storages() {
    while (!is_alone()) {
        const tool::handle<open_storage> next_one = next();
        // Unlinked before closing, so the loop moves on even if close fails early. The handle
        // keeps the storage alive meanwhile.
        next_one->unlink();
        reported(next_one->scripts(), [&] { next_one->close(true); });
    }
}

// ---- Its life

open_storage::open_storage(const xcontext& c, const tool::string& path, bool is_writable, tool::chars key)
    : context_(c), is_writable_(is_writable) {
    static constexpr StoredObjects calls{load, changed, ended};
    // A local static is initialized once, so the first storage to be opened sets up the callbacks
    // for all later ones.
    [[maybe_unused]] static const bool is_set_up = (stored_objects_set_up(new_class_id(), &calls), true);
    links_ = hvalue(stored_links_new(c));
    if (JS_IsException(links_.get())) throw exec_exception();
    try {
        const tool::bytes key_bytes(reinterpret_cast<const tool::byte*>(key.data()), key.size());
        database_.emplace(dbFile::open(path, is_writable, key_bytes), is_writable);
        classes_.emplace(*database_);
        // No script has an object of this database yet, so there are no numbers in use to pass
        // along.
        if (is_writable) storage::collect_garbage(*database_);
    } catch (const dbException& e) {
        fail(e.what());
    }
    // Linked last: a storage that fails to open is never found by page_storages or hand_over.
    link_after(c.page().parts().storages);
    itself_in_thread_.storage = this;
    itself_in_thread_.link_after(neighbours_);
}

// Nobody holds anything of it any more, nor is anything left to save but what indexes have changed.
open_storage::~open_storage() {
    // After close there is no database left, and nothing more to do.
    if (!database_) return;
    try {
        database_->close(find_leading_objects(*database_));
    } catch (const dbException& e) {
        // A destructor must not throw, so the problem is only printed.
        complain(e.what());
    }
}

// ---- Saving

// Answers why something stays unsaved to which the root leads.
std::exception_ptr open_storage::save_changed() {
    std::exception_ptr first = renew_index_copies();
    // Earlier failures get another try. The list is swapped out first because the loop below fills
    // it anew.
    for (unsaved& u : std::exchange(unsaved_, {})) changed_.push_back(std::move(u.object));
    for (const oid o : inner_.changed_owners()) {
        // If scripts have let go of the owner, object_or_array makes it again, so that it can be
        // written with its changed date or buffer.
        if (stored_object_change(context_, object_or_array(o).get())) throw exec_exception();
    }
    // Saving one may bring others, which are new.
    for (; !changed_.empty(); changed_.pop_front()) {
        const hvalue next = changed_.front();
        StoredLink* const link = stored_link_of(next.get(), this);
        // The same object may have been queued twice or have lost its link since. Its state shows
        // whether there is still something to save.
        if (!link || link->state != STORED_CHANGED) continue;
        if (!is_writable_ && stored_link_count(next.get()) > 1) continue;  // another one saves it
        if (const std::exception_ptr why = save(next.get(), link->id)) unsaved_.push_back({next, why});
    }
    if (unsaved_.empty()) return first;

    // The script may have taken such an object out again.
    const std::vector<bool> is_reached = find_reachable(*database_);
    std::erase_if(unsaved_, [&](const unsaved& u) {
        // What the root doesn't lead to is dropped once only this list holds it. While a script
        // still has it, it stays, as the script may put it back.
        if (!is_reached[stored_link_of(u.object.get(), this)->id]) return is_held_alone(u.object);
        if (!first) first = u.why;
        return false;
    });
    return first;
}

void open_storage::commit(dbEngine& database) {
    // What was replaced takes no more space than half of what is there.
    if (!has_collected_garbage_ && database.used_space() > kept_space_ / 2 * 3) collect_garbage(database);
    try {
        database.commit();
    } catch (const dbException&) {
        // A database that can't commit any more gains nothing from collecting, so the error goes
        // on. Otherwise there is one more try, and its error goes to the caller.
        if (!database.can_commit()) throw;
        collect_garbage(database);  // then the disk may have room for the rest
        database.commit();
    }
    // Only after a collection is the space in use known to be without garbage, so only then may
    // the measure grow. Otherwise it can just shrink.
    kept_space_ = has_collected_garbage_ ? database.used_space() : std::min(kept_space_, database.used_space());
    has_collected_garbage_ = false;
}

void open_storage::collect_garbage(dbEngine& database) {
    // These numbers survive even if the root doesn't lead to them, because scripts or unsaved
    // values still need them.
    std::vector<oid> in_use(parted_.begin(), parted_.end()), shared;
    for (const auto& [number, index] : indexes_) in_use.push_back(number);
    // What another storage has as well needs no place here only because scripts hold it.
    for (const auto& [number, link] : objects_) {
        const bool is_shared = stored_link_count(JS_MKPTR(JS_TAG_OBJECT, link->object)) > 1;
        (is_shared && link->state == STORED_LOADED ? shared : in_use).push_back(number);
    }
    storage::collect_garbage(database, in_use);
    has_collected_garbage_ = true;
    for (const oid o : shared) {
        // The record is gone, so the link must go too, or its number would lead to nothing. let_go
        // erases from objects_, which is why this waits until the loop over it has ended.
        if (!database.has(o)) let_go(*objects_[o]);
    }
    std::erase_if(index_copies_, [&](const index_copy& c) { return !database.has(c.number); });
}

void open_storage::commit() {
    check_idle();
    // Clearing itself_ below may give up the last reference to this storage.
    const tool::handle<open_storage> alive = this;
    std::exception_ptr failure;
    use([&](dbEngine& database) {
        // Kept and thrown at the very end: what could be saved is committed in spite of it, and
        // the lists below are tidied.
        failure = save_changed();
        commit(database);
    });
    // An owner stays here as long as scripts hold or have changed a date or buffer of it, unless
    // scripts have the owner itself again.
    std::erase_if(parted_, [&](oid o) { return objects_.contains(o) || !inner_.owner_ended(o); });
    // With no such owner left, the storage needn't keep itself alive.
    if (parted_.empty()) itself_ = nullptr;
    // With fewer than two links, no other storage has the object any more, so it needn't be held
    // for that.
    std::erase_if(shared_, [](const hvalue& object) { return stored_link_count(object.get()) < 2; });
    if (failure) std::rethrow_exception(failure);
}

// ---- The end

void open_storage::close(bool is_last_time) {
    check_idle();
    const tool::handle<open_storage> alive = this;
    // number_of looks at this to decide whether an object shared with another storage still has to
    // be held.
    const tool::auto_state closing(is_closing_, true);
    std::exception_ptr failure;
    if (!is_writable_) hand_over();
    try {
        use([&](dbEngine& database) {
            failure = save_changed();
            commit(database);
            // The rest is committed by now, but the database isn't closed yet: the storage stays
            // open and the script can mend the object and try again.
            if (failure && !is_last_time) std::rethrow_exception(failure);
            database.close(find_leading_objects(database));
        });
    } catch (...) {
        // If trying again could help, the storage stays open. Otherwise it closes all the same,
        // and the error is thrown after everything is released.
        if (!is_last_time && database_ && database_->can_commit()) throw;
        failure = std::current_exception();
    }
    // Taken out of the member before it is freed, since freeing objects can call back into this
    // storage.
    std::exchange(kept_root, hvalue()).clear();
    unsaved_.clear();
    index_copies_.clear();
    hand_over();
    // Scripts go on using their objects after this, so the content has to be in memory before the
    // database goes. On the last time that is spared.
    if (!is_last_time) read_all();
    std::exchange(shared_, {}).clear();
    inner_.clear();
    parted_.clear();
    itself_ = nullptr;
    // Those that couldn't be read still belong here, so that touching them fails.
    for (const auto& [number, link] : std::exchange(objects_, {})) {
        if (link->state == STORED_UNTOUCHED) continue;
        link->owner = nullptr;
        // Gives back the reference that object or number_of took for the link.
        release();
    }
    changed_.clear();
    prototypes_.clear();
    // Built on the database, so it goes first.
    classes_.reset();
    database_.reset();
    unlink();
    itself_in_thread_.unlink();
    if (failure) std::rethrow_exception(failure);
}

void open_storage::hand_over() {
    // Gathered as handles first, since the ring may change and storages may end while others are
    // being saved. For the same reason each is asked again below whether it is open.
    std::vector<tool::handle<open_storage>> others;
    for (const neighbour* n = neighbours_.next(); n != &neighbours_; n = n->next()) {
        // One that is in use is in the middle of its own work and is left alone.
        if (n->storage != this && n->storage->is_writable_ && !n->storage->is_in_use_) others.emplace_back(n->storage);
    }
    for (const tool::handle<open_storage>& other : others) {
        if (!other->is_open()) continue;
        reported(other->scripts(), [&] {
            other->use([&](dbEngine&) {
                other->save_changed();
                other->renew_index_copies(this);
                other->save_changed();  // what lay in these
            });
        });
    }
}

// Of what scripts still have, and of all that it leads to.
void open_storage::read_all() {
    std::vector<oid> unread;
    for (const auto& [number, link] : objects_) {
        if (link->state == STORED_UNTOUCHED) unread.push_back(number);
    }
    if (unread.empty() && indexes_.empty()) return;
    JS_RunGC(JS_GetRuntime(context_));  // garbage may hold much of the database
    // While this points to the list, object adds the number of each object it makes. So reading
    // one object brings in those it refers to.
    const tool::auto_state collecting(unread_, &unread);
    const auto read_objects = [&] {
        while (!unread.empty()) {
            // Looked up again, as the object may have been freed since its number was noted.
            const auto known = objects_.find(unread.back());
            unread.pop_back();
            if (known == objects_.end()) continue;
            const hvalue object = hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, known->second->object));
            // An object that can't be read stays untouched, and its exception is dropped so that
            // the others still get their turn.
            if (stored_object_fill(context_, object.get())) JS_FreeValue(context_, JS_GetException(context_));
        }
    };
    read_objects();
    // The content of an index may bring objects, and these further indexes. The rounds end when
    // one of them fills no index, so an index that can't be read doesn't keep them going.
    for (bool has_found = true; std::exchange(has_found, false);) {
        // Copied as handles, because reading content may add to indexes_ during the loop.
        std::vector<tool::handle<script_index>> indexes;
        for (const auto& [number, index] : indexes_) {
            if (!index->content) indexes.emplace_back(index);
        }
        for (const tool::handle<script_index>& index : indexes) {
            attempt([&] { index->content = content_of(*index); });
            has_found |= index->content.has_value();
        }
        read_objects();
    }
}

// ---- Messages

static constexpr char message[] = "Storage error: %s\n";

om::error open_storage::error_of(const char* problem) { return om::error(tool::format(message, problem)); }
void open_storage::complain(const char* problem) const {
    context_.print(html::debug_severity::rejected, tool::wformat(message, problem));
}

void open_storage::check_damage(const dbException& e) {
    // Only damage in a read-only storage is let pass, and it is told once. Anything else is thrown
    // on to the caller.
    if (is_writable_ || e.code != dbException::damaged) throw e;
    if (!std::exchange(has_told_damage_, true)) complain("some of this file can't be read any more");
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
    // fill looks the prototype up by this name when it reads an object. Those read earlier keep
    // the prototype they have.
    prototypes_[name.c_str()] = context_.get(constructor, name::prototype);
}

// ---- Objects that scripts hold

hvalue open_storage::object(value_kind kind, oid number) {
    if (!number) return hvalue(JS_NULL);
    if (kind == value_kind::index) return index(number);
    if (const auto known = objects_.find(number); known != objects_.end())
        return hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, known->second->object));
    // Stays -1 for what isn't an array. The length of an array is taken from the head of its
    // record without reading the items, and is 0 if the record is damaged.
    int64_t length = -1;
    if (kind == value_kind::array) {
        const record r = database_->load(number);
        length = 0;
        if (!r) {
            check_damage(dbException(dbException::damaged, "Bad object descriptor"));
        } else if (dbObjectReader values(r); values.next() && values.kind == value_kind::list) {
            length = values.count;
        }
    }
    // Taken before the object exists and given back if making it fails.
    add_ref();  // for the link
    hvalue made(stored_object_new(context_, links_.get(), this, number, length));
    if (JS_IsException(made.get())) {
        release();
        throw exec_exception();
    }
    objects_[number] = stored_link_of(made.get(), this);
    if (unread_) unread_->push_back(number);
    return made;
}

hvalue open_storage::object_or_array(oid number) {
    // An empty class name marks an array. A number without a record is taken for an object.
    const record r = database_->load(number);
    return object(r && classes_->name_of(r).empty() ? value_kind::array : value_kind::object, number);
}

hvalue open_storage::index(oid number) {
    if (const auto known = indexes_.find(number); known != indexes_.end())
        return hvalue::hold(JS_MKPTR(JS_TAG_OBJECT, known->second->object));
    if (const auto copy = std::ranges::find(index_copies_, number, &index_copy::number); copy != index_copies_.end())
        return copy->object;
    const tool::handle<script_index> made = new script_index(*this, number);
    hvalue object(wrap(context_, made));
    // A bare pointer that isn't counted: a counted one back to the script object would keep both
    // alive for good.
    made->object = JS_VALUE_GET_PTR(object.get());
    indexes_[number] = made.get();
    return object;
}

oid open_storage::number_of(JSValueConst object) {
    if (const StoredLink* link = stored_link_of(object, this)) return link->id;
    // Asked before the object is linked here, since that link counts as well.
    const bool is_elsewhere = stored_link_count(object) > 0;
    const oid made = database_->new_oid();
    add_ref();
    if (stored_object_link(context_, links_.get(), this, made, object)) {
        release();
        throw exec_exception();
    }
    objects_[made] = stored_link_of(object, this);
    // When this one closes, only what its indexes have is still asked for.
    if (is_elsewhere && !(is_closing_ && indexes_.empty())) shared_.push_back(hvalue::hold(object));
    return made;
}

void open_storage::let_go(StoredLink& link) {
    // The link itself belongs to the object and outlives this entry. Without an owner it no longer
    // leads to the storage.
    objects_.erase(link.id);
    inner_.forget(link.id);
    link.owner = nullptr;
    release();
}

int open_storage::load(JSContext* c, StoredLink* link, JSValueConst object) {
    // The engine is C code and can't pass on a C++ exception. guarded turns it into a script
    // exception, which the -1 reports.
    const JSValue done = guarded(c, [&] {
        static_cast<open_storage*>(link->owner)->fill(object, link->id);
        return JS_UNDEFINED;
    });
    return JS_IsException(done) ? -1 : 0;
}

void open_storage::changed(StoredLink* link, JSValueConst object) {
    // The queue holds the object, so a change isn't lost when scripts let go before the next
    // commit.
    static_cast<open_storage*>(link->owner)->changed_.push_back(hvalue::hold(object));
}

void open_storage::ended(StoredLink* link) {
    auto* owner = static_cast<open_storage*>(link->owner);
    owner->objects_.erase(link->id);
    if (owner->inner_.owner_ended(link->id)) {
        owner->parted_.insert(link->id);
        // The storage holds itself until commit or close has dealt with the values that remain.
        owner->itself_ = owner;
    }
    // This comes last, as it may end the storage. If itself_ was set above, it doesn't.
    owner->release();
}

}  // namespace qjs

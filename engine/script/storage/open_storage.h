// An open database and the script objects that lie in it.
#pragma once

#include "foundation/linked_list.h"
#include "foundation/scope.h"
#include "script/binding/native_objects.h"
#include "script/engine/stored_objects.h"
#include "script/script_calls.h"
#include "script/storage/inner_values.h"
#include "script/storage/page_storages.h"
#include "storage/object_records.h"

#include <deque>
#include <optional>
#include <set>

namespace qjs {

class script_index;

// All of an index, with its keys as the database has them.
struct index_content {
    storage::value_kind keys;
    bool is_unique;
    std::vector<std::pair<std::vector<tool::byte>, hvalue>> items;
};

// Scripts know it as Storage. It lives as long as any of them holds it, one of its indexes, or an object that lies in
// it; what has changed is held until it is saved. A page closes its storages before its scripts end.
//
// An object may lie in several storages, each of which hears of its changes and saves it. It is held until it lies in
// one alone: read anew from one file, it would no longer be the object that the others have.
//
// All members throw om::error when the database fails or is closed.
class open_storage final : public tool::resource_x<open_storage>, public tool::l2elem<open_storage> {
public:
    open_storage(const xcontext&, const tool::string& path, bool is_writable, tool::chars key);
    ~open_storage() override;

    const xcontext& scripts() const { return context_; }
    bool is_open() const { return database_.has_value(); }
    // Saves all that can be saved, and throws when there is more to which the root leads.
    void commit();
    // What can't be saved now, but may be later, keeps it open, unless this is the last time. Objects that scripts
    // still have become ordinary ones, with all that they lead to; the last time, only what other storages lead to is
    // read.
    void close(bool is_last_time = false);

    hvalue root();     // null for none
    hvalue kept_root;  // while somebody reads it again and again, until it closes at the latest
    void set_root(JSValueConst);
    // Objects of this class get its prototype when they are loaded.
    void register_class(JSValueConst constructor);

    // Script objects for what lies in the database, always the same one while a script holds it.
    hvalue object(storage::value_kind, storage::oid);
    hvalue object_or_array(storage::oid);
    // The number of a script's plain object or array, which lies in this database from now on.
    storage::oid number_of(JSValueConst);
    hvalue index(storage::oid);
    void forget_index(storage::oid o) { indexes_.erase(o); }
    // Others that are open get what they lead to and nobody has read, and its indexes.
    void hand_over();

    // Runs what needs the database.
    template <class Body>
    auto use(Body&& body) {
        if (!database_) fail("Database not opened");
        const tool::auto_state using_it(is_in_use_, true);
        try {
            return body(*database_);
        } catch (const storage::dbException& e) {
            fail(e.what());
        }
    }
    // The same for what answers wrong arguments with a message and this value.
    template <class Body, class Answer>
    auto use(Body&& body, Answer answer) {
        return use([&](storage::dbEngine& database) -> Answer {
            try {
                return body(database);
            } catch (const storage::dbException& e) {
                if (e.code != storage::dbException::argument) throw;
                complain(e.what());
                return answer;
            }
        });
    }

private:
    static om::error error_of(const char* problem);
    [[noreturn]] static void fail(const char* problem) { throw error_of(problem); }
    void complain(const char* problem) const;  // in a message, where there is nobody to catch it

    // ---- What the engine tells of stored objects
    static int load(JSContext*, StoredLink*, JSValueConst object);
    static void changed(StoredLink*, JSValueConst object);
    static void ended(StoredLink*);

    // ---- Between script values and stored ones (object_contents.cpp)
    void fill(JSValueConst object, storage::oid);
    void check_damage(const storage::dbException&);  // throws it where something could be saved
    // Leaves out what can't be saved, and answers why.
    std::exception_ptr save(JSValueConst object, storage::oid);
    bool write(storage::dbObjectWriter&, JSValueConst);  // false for what has no stored form
    hvalue read(const storage::dbObjectReader&);
    tool::string name_to_save(JSAtom) const;
    void leave_out(JSAtom key, bool is_item) const;
    std::string class_name_of(JSValueConst object) const;

    // Getters of objects that are saved may do anything but end this, also those of others that are saved when it
    // closes.
    void check_idle() const {
        if (is_in_use_ || is_closing_) fail("The database is in use");
    }
    // Why it failed, if it did. What concerns the whole database is thrown.
    template <class Body>
    std::exception_ptr attempt(Body&& body) const {
        try {
            body();
            return {};
        } catch (const exec_exception&) {
            return std::make_exception_ptr(om::js_error(hvalue(JS_GetException(context_))));
        } catch (const om::error&) {
            return std::current_exception();
        } catch (const storage::dbException& e) {
            if (e.code != storage::dbException::no_space) throw;
            return std::make_exception_ptr(error_of(e.what()));
        }
    }
    std::exception_ptr save_changed();
    void commit(storage::dbEngine&);
    void collect_garbage(storage::dbEngine&);
    void read_all();
    void let_go(StoredLink&);

    // ---- Indexes in several storages (shared_indexes.cpp)
    struct index_copy {
        hvalue object;
        script_index* source;
        storage::oid number;   // here
        uint64_t changes = 0;  // of its own storage, up to then
    };
    storage::oid number_of(script_index&, JSValueConst object);
    index_content content_of(const script_index&);
    void renew(index_copy&);
    void take_over(const index_copy&);
    // Answers why one couldn't be. Those of a storage that closes come to belong here.
    std::exception_ptr renew_index_copies(const open_storage* closing = nullptr);

    // The storages of the thread that are open.
    struct neighbour : tool::l2elem<neighbour> {
        open_storage* storage = nullptr;
    };
    static thread_local neighbour neighbours_;
    neighbour itself_in_thread_;
    const xcontext context_;
    const bool is_writable_;
    hvalue links_;
    std::optional<storage::dbEngine> database_;
    std::optional<storage::dbClassTable> classes_;
    std::unordered_map<storage::oid, StoredLink*> objects_;  // that scripts hold
    std::unordered_map<storage::oid, script_index*> indexes_;
    std::vector<index_copy> index_copies_;
    std::deque<hvalue> changed_;
    struct unsaved {
        hvalue object;
        std::exception_ptr why;
    };
    std::vector<unsaved> unsaved_;                 // whole or in part; each commit tries again
    std::vector<hvalue> shared_;                   // objects that lay in other storages before they came here
    std::vector<storage::oid>* unread_ = nullptr;  // gets what is made while all is read
    inner_values inner_;
    std::set<storage::oid> parted_;  // objects of which scripts hold no more than inner values, or have changed them
    tool::handle<open_storage> itself_;  // while there are any
    size_t kept_space_ = 0;              // after the last collection of garbage
    bool has_collected_garbage_ = true;  // since the last commit
    std::unordered_map<std::string, hvalue> prototypes_;
    bool is_in_use_ = false, is_closing_ = false, has_told_damage_ = false;
};

std::optional<int64_t> int64_of(JSContext*, JSValueConst big_integer);  // none when it is larger
int64_t stored_date(double milliseconds);                               // since 1970

}  // namespace qjs

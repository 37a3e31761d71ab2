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

// Scripts know it as Storage. It lives as long as any of them holds it, one of its indexes, or an object that lies in
// it; what has changed is held until it is saved. A page closes its storages before its scripts end.
//
// All members throw om::error when the database fails or is closed.
class open_storage final : public tool::resource_x<open_storage>, public tool::l2elem<open_storage> {
public:
    open_storage(const xcontext&, const tool::string& path, bool is_writable, tool::chars key);
    ~open_storage() override;

    const xcontext& scripts() const { return context_; }
    bool is_open() const { return database_.has_value(); }
    void commit();
    // What can't be saved now, but may be later, keeps it open, unless this is the last time.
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
    [[noreturn]] static void fail(const char* problem);
    void complain(const char* problem) const;  // in a message, where there is nobody to catch it

    // ---- What the engine tells of stored objects
    static int load(JSContext*, StoredLink*, JSValueConst object);
    static void changed(StoredLink*, JSValueConst object);
    static void ended(StoredLink*);

    // ---- Between script values and stored ones (object_contents.cpp)
    void fill(JSValueConst object, storage::oid);
    void save(JSValueConst object, storage::oid);
    static bool is_mostly_holes(JSValueConst object);    // a list that would take more space and time than it is worth
    bool write(storage::dbObjectWriter&, JSValueConst);  // false for what has no stored form
    hvalue read(const storage::dbObjectReader&);
    void leave_out(const tool::string& name) const;
    std::string class_name_of(JSValueConst object) const;

    // Getters of objects that are saved may do anything but end this.
    void check_idle() const {
        if (is_in_use_) fail("The database is in use");
    }
    void save_changed(bool is_last_time);
    void commit(storage::dbEngine&);
    void collect_garbage(storage::dbEngine&);
    void let_go(StoredLink&);

    const xcontext context_;
    std::optional<storage::dbEngine> database_;
    std::optional<storage::dbClassTable> classes_;
    std::unordered_map<storage::oid, StoredLink*> objects_;  // that scripts hold
    std::unordered_map<storage::oid, script_index*> indexes_;
    std::deque<hvalue> changed_;
    std::vector<hvalue> refused_;  // lists that are mostly holes
    inner_values inner_;
    std::set<storage::oid> parted_;  // objects of which scripts hold no more than inner values, or have changed them
    tool::handle<open_storage> itself_;  // while there are any
    size_t kept_space_ = 0;              // after the last collection of garbage
    bool has_collected_garbage_ = true;  // since the last commit
    std::unordered_map<std::string, hvalue> prototypes_;
    bool is_in_use_ = false;
};

std::optional<int64_t> int64_of(JSContext*, JSValueConst big_integer);  // none when it is larger
int64_t stored_date(double milliseconds);                               // since 1970

}  // namespace qjs

#include "foundation/outside_holds.h"

#include "foundation/thread_calls.h"

#include <unordered_map>

namespace tool::outside_holds {

namespace {

struct entry {
    int holds = 0;
    uint16_t home = 0;  // the thread on which the last of them gives back the object's own reference; 0 for none
};

struct table {
    std::mutex lock;
    std::unordered_map<const resource*, entry> entries;
    // A bit for each object that may have an entry: most objects that end never had one, and needn't look.
    std::atomic<uint64_t> marks{0};
};
table& all() {
    static table& the_one = *new table;  // objects end until the very end of the program
    return the_one;
}

std::atomic<type_id> covered{nullptr};

uint64_t mark_of(const resource& object) {
    return uint64_t(1) << (reinterpret_cast<uintptr_t>(&object) * 0x9E3779B97F4A7C15 >> 58);
}

// The last hold, on its way to the object's thread. It arrives there also when that ends without serving more calls.
class homecoming final : public async::thread_call {
public:
    explicit homecoming(resource& object) : object_(object) {}
    ~homecoming() override { drop(object_); }
    void run() override {}
    void release_work() override {}

private:
    resource& object_;
};

}  // namespace

void cover_class(type_id id) { covered = id; }
bool is_covered(const resource& object) {
    const type_id id = covered.load(std::memory_order_relaxed);
    return id && object.is_type(id);
}

void add(resource& object) {
    std::lock_guard guard(all().lock);
    ++all().entries[&object].holds;
    all().marks.fetch_or(mark_of(object));
}

void drop(resource& object) {
    handle<async::thread_calls> home;  // null for this thread, and for one that has no loop any more
    uint16_t number;
    {
        std::lock_guard guard(all().lock);
        const auto found = all().entries.find(&object);
        if (found == all().entries.end()) return;  // somebody lets go of what they don't hold
        entry& e = found->second;
        const bool has_reference = e.holds == 1 && e.home;
        if (has_reference && e.home != async::thread_calls::own_number()) home = async::thread_calls::of_thread(e.home);
        number = e.home;
        if (!home) {
            if (--e.holds) return;
            all().entries.erase(found);
            if (all().entries.empty()) all().marks = 0;
            if (!has_reference) return;
        }
    }
    if (home) return void(home->post(new homecoming(object), nullptr));
    const async::thread_calls::heir as_home(number);
    object.release();
}

bool take_over(const resource& object) {
    if (!(all().marks.load() & mark_of(object))) return false;
    std::lock_guard guard(all().lock);
    const auto found = all().entries.find(&object);
    if (found == all().entries.end()) return false;
    found->second.home = async::thread_calls::own_number();
    return true;
}

}  // namespace tool::outside_holds

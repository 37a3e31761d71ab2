#include "foundation/functor.h"
#include "foundation/weak_handle.h"

#include <gtest/gtest.h>

namespace {

using namespace tool;

struct counted : resource_x<counted>, weakable {
    explicit counted(int& deaths) : deaths(deaths) {}
    ~counted() override { ++deaths; }
    void finalize() override {
        handle<counted> for_a_moment(this);
        if (keeper) std::exchange(keeper, nullptr)->swap(for_a_moment);
    }
    handle<counted>* keeper = nullptr;
    void add(int n) { sum += n; }
    int& deaths;
    int sum = 0;
};

TEST(Resource, LivesAsLongAsItsHandles) {
    int deaths = 0;
    handle<counted> a = new counted(deaths);
    EXPECT_EQ(a->ref_count(), 1);
    handle<counted> b = a;
    a = handle<counted>(a.get());
    EXPECT_EQ(a->ref_count(), 2);
    weak_handle<counted> weak = b, same = a;
    a.reset();
    EXPECT_EQ(weak.get(), b.get());
    EXPECT_EQ(b.reset(), 0);
    EXPECT_EQ(deaths, 1) << "a handle made while it died must not destroy it again";
    EXPECT_EQ(weak.get(), nullptr);

    a = new counted(deaths);
    a->keeper = &b;
    a.reset();
    EXPECT_EQ(deaths, 1) << "somebody holds it since it was about to end";
    b.reset();
    EXPECT_EQ(deaths, 2);
}

TEST(Resource, HandleMayTakeAnObjectThatOnlyItsOldOneKeptAlive) {
    struct node : resource {
        handle<node> next;
    };
    handle<node> list = new node;
    list->next = new node;
    list = list->next;
    EXPECT_EQ(list->ref_count(), 1);
}

TEST(Resource, DelegatesCallWhileTheirTargetLives) {
    int deaths = 0;
    handle<counted> target = new counted(deaths);
    auto call = delegate(target.get(), &counted::add, 3), twin = delegate(target.get(), &counted::add, 3);
    call->invoke();
    EXPECT_EQ(target->sum, 3);
    EXPECT_TRUE(call->equals(*twin));
    EXPECT_FALSE(call->equals(*delegate(target.get(), &counted::add, 4)));
    target.reset();
    call->invoke();
    EXPECT_TRUE(call->equals(*twin));
}

}  // namespace

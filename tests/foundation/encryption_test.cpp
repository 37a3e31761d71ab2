#include "foundation/encryption.h"

#include <gtest/gtest.h>

#include <set>

namespace tool {
namespace {

TEST(Encryption, TakesKeysOf4To56Bytes) {
    const byte key[57] = {}, data[10] = {};
    array<byte> out;
    for (size_t size : {3, 57}) EXPECT_FALSE(encrypt_bytes(out, {key, size}, data)) << size;
    for (size_t size : {4, 56}) EXPECT_TRUE(encrypt_bytes(out, {key, size}, data) && out.size() == 18) << size;
    EXPECT_TRUE(encrypt_bytes(out, {key, 4}, {}));
    EXPECT_EQ(out.size(), 8);
}

TEST(Encryption, NeverBeginsAlike) {
    const byte key[16] = {};
    std::set<std::string> beginnings;
    array<byte> out;
    for (int i = 0; i < 1000; ++i) {
        encrypt_bytes(out, key, {});
        beginnings.emplace(reinterpret_cast<const char*>(out.data()), out.size());
    }
    EXPECT_EQ(beginnings.size(), 1000u);
}

TEST(Encryption, GivesTheKnownSeries) {
    uint32_t state = 1;
    EXPECT_EQ(rand_next(state), 16807u);
    EXPECT_EQ(rand_next(state), 282475249u);
    EXPECT_EQ(rand_next(state, 1), 0u);
}

}  // namespace
}  // namespace tool

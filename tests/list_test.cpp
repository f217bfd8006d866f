#include "objs/base/tuvo_list.h"

#include "objs/base/tuvo_index.h"

#include <gtest/gtest.h>

struct Item : Named {};

struct ListTest : testing::Test {
    ListTest() {
        const char *names[] = {"a", "b", "c", "d"};
        for (int i = 0; i < 4; ++i) {
            items[i].uid = uint32_t(10 + i);
            utils_copy_text(items[i].name, names[i]);
            ListAdd(&list, &items[i]);
        }
    }
    std::string order() const {
        std::string text;
        for (Item *item : list) text += item->name;
        return text;
    }
    Item items[4];
    List<Item> list;
};

TEST_F(ListTest, MovesKeepTheOthersInOrder) {
    EXPECT_TRUE(ListMove(&list, &items[0], 2));
    EXPECT_EQ(order(), "bcad");
    EXPECT_TRUE(ListMove(&list, &items[3], 0));
    EXPECT_EQ(order(), "dbca");
    EXPECT_FALSE(ListMove(&list, &items[3], 0));
    EXPECT_FALSE(ListMove(&list, &items[3], 4));
    EXPECT_TRUE(ListSwapRemove(&list, &items[3]));
    EXPECT_EQ(order(), "abc");
}

TEST_F(ListTest, AWalkVisitsWhatStaysExactlyOnce) {
    std::string seen;
    Item added;
    utils_copy_text(added.name, "e");
    ListWalk walk(&list);
    while (Item *item = walk.next()) {
        seen += item->name;
        if (item == &items[1]) { // removes itself and an earlier one, adds one
            ListRemove(&list, &items[1]);
            ListRemove(&list, &items[0]);
            ListAdd(&list, &added);
        }
    }
    EXPECT_EQ(seen, "abcde");
}

TEST_F(ListTest, FindsByUidOrNameTheLastMatchFirst) {
    utils_copy_text(items[2].name, "a");
    EXPECT_EQ(ListFind(list, "a"), &items[2]);
    EXPECT_EQ(ListFind(list, "11"), &items[1]);
    EXPECT_EQ(ListFind(list, "11 or so"), &items[1]);
    EXPECT_EQ(ListFind(list, "0"), nullptr);
}

TEST_F(ListTest, RefusesWhenFull) {
    for (int i = 4; i < 255; ++i) EXPECT_TRUE(ListAdd(&list, &items[0]));
    EXPECT_FALSE(ListAdd(&list, &items[0]));
    EXPECT_EQ(list.count, 255);
}

TEST(Index, StaysSmallWhileRecordsComeAndGo) {
    Index<int> index;
    int records[10];
    for (uint32_t key = 1; key < 100000; ++key) {
        *IndexPlace(&index, key) = &records[key % 10];
        if (key > 10) *IndexPlace(&index, key - 10) = nullptr;
    }
    EXPECT_LE(index.capacity, 32u);
    EXPECT_EQ(IndexFind(index, 99999), &records[9]);
    EXPECT_EQ(IndexFind(index, 99989), nullptr);
    IndexFree(&index);
}

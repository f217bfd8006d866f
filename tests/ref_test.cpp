#include "objs/base/tuvo_ref.h"

#include <gtest/gtest.h>
#include <vector>

struct Thing {
    int values[40] = {};
};

TEST(Ref, FreeingARecordClearsWhatPointsIntoItAndNothingElse) {
    size_t others = RefCount();
    std::vector<Thing> things(2000);
    std::vector<RefOf<int>> starts, insides;
    for (Thing &thing : things) {
        starts.push_back(&thing.values[0]);
        insides.push_back(&thing.values[39]);
    }
    RefOf<int> copy = insides[7];
    LvmInvalidate(&things[7]);
    for (size_t i = 0; i < things.size(); ++i) {
        EXPECT_EQ(starts[i], i == 7 ? nullptr : &things[i].values[0]);
        EXPECT_EQ(insides[i], i == 7 ? nullptr : &things[i].values[39]);
    }
    EXPECT_EQ(copy, nullptr);
    RefOf<int> reborn = &things[7].values[39]; // a new record at the same place
    EXPECT_EQ(copy, nullptr);
    EXPECT_EQ(reborn, &things[7].values[39]);
    LvmInvalidatePointer(things.data(), things.size() * sizeof(Thing));
    EXPECT_EQ(RefCount(), others);
    EXPECT_EQ(reborn, nullptr);
}

TEST(Ref, FollowsRecordsThatMove) {
    int values[10] = {};
    RefOf<int> third = &values[3], fourth = &values[4], last = &values[9];
    LvmInvalidatePointer(&values[3], sizeof(int)); // removed from the middle: the rest closes the gap
    RefMove(&values[4], 6 * sizeof(int), &values[3]);
    EXPECT_EQ(third, nullptr);
    EXPECT_EQ(fourth, &values[3]);
    EXPECT_EQ(last, &values[8]);
    LvmInvalidatePointer(values, sizeof values);
}

// As by an event that goes on after it has removed what it is about.
TEST(Ref, WhatRefersToAFreedRecordOnceMoreReadsAsNullInTheEnd) {
    auto *thing = new Thing;
    RefOf<Thing> late;
    {
        RefHold event;
        RefFree(thing);
        late = thing;
    }
    EXPECT_EQ(late, nullptr);
}

static int released;

TEST(Ref, RetiredRecordsWaitForTheLastHold) {
    auto release = [](void *) { ++released; };
    released = 0;
    {
        RefHold loop;
        {
            RefHold dispatch;
            RefRetire(&released, release);
        }
        EXPECT_EQ(released, 0);
    }
    EXPECT_EQ(released, 1);
    RefRetire(&released, release);
    EXPECT_EQ(released, 2);
}

// Finds a record by a 32-bit key, a uid or a name's hash, whatever the number of records: one flat table,
// linearly probed and at most four fifths full.
#pragma once

#include <cstdint>
#include <cstdlib>

template <class T> struct Index {
    struct Slot {
        uint32_t key;
        bool used;
        T *record; // null once the key's last record was taken out
    };
    Slot *slots = nullptr;
    uint32_t capacity = 0; // a power of two
    uint32_t used = 0;
};

template <class T> typename Index<T>::Slot *index_probe(const Index<T> &index, uint32_t key) {
    uint32_t mask = index.capacity - 1;
    uint32_t at = uint32_t((key * 0x9E3779B97F4A7C15ull) >> 32);
    while (index.slots[at & mask].used && index.slots[at & mask].key != key) ++at;
    return &index.slots[at & mask];
}

template <class T> T *IndexFind(const Index<T> &index, uint32_t key) {
    return index.capacity ? index_probe(index, key)->record : nullptr;
}

inline bool index_holds(uint32_t capacity, uint64_t count) { return count * 5 < uint64_t(capacity) * 4; }

inline uint32_t index_capacity(uint64_t count) {
    uint32_t capacity = 16;
    while (!index_holds(capacity, count)) capacity *= 2;
    return capacity;
}

template <class T> void index_rebuild(Index<T> *index, uint32_t capacity) {
    Index<T> built = {.capacity = capacity};
    built.slots = static_cast<typename Index<T>::Slot *>(calloc(capacity, sizeof *built.slots));
    for (uint32_t i = 0; i < index->capacity; ++i) {
        if (!index->slots[i].record) continue;
        *index_probe(built, index->slots[i].key) = index->slots[i];
        ++built.used;
    }
    free(index->slots);
    *index = built;
}

// Makes room for so many keys at once.
template <class T> void IndexReserve(Index<T> *index, uint32_t count) {
    if (!index_holds(index->capacity, count)) index_rebuild(index, index_capacity(count));
}

// Where the key's record is kept, null for a new key. Valid until the next call.
template <class T> T **IndexPlace(Index<T> *index, uint32_t key) {
    if (!index_holds(index->capacity, index->used + 1)) {
        // Keys that come and go leave their slots behind.
        uint64_t count = 0;
        for (uint32_t i = 0; i < index->capacity; ++i) count += index->slots[i].record != nullptr;
        index_rebuild(index, index_capacity(count + count / 4 + 1));
    }
    typename Index<T>::Slot *slot = index_probe(*index, key);
    if (!slot->used) {
        slot->key = key;
        slot->used = true;
        ++index->used;
    }
    return &slot->record;
}

template <class T> void IndexFree(Index<T> *index) {
    free(index->slots);
    *index = {};
}

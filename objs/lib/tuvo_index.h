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

// Makes room for so many keys at once.
template <class T> void IndexReserve(Index<T> *index, uint32_t count) {
    Index<T> grown;
    grown.capacity = 16;
    while (uint64_t(count) * 5 >= uint64_t(grown.capacity) * 4) grown.capacity *= 2;
    if (grown.capacity <= index->capacity) return;
    grown.slots = static_cast<typename Index<T>::Slot *>(calloc(grown.capacity, sizeof *grown.slots));
    for (uint32_t i = 0; i < index->capacity; ++i) {
        if (!index->slots[i].record) continue;
        *index_probe(grown, index->slots[i].key) = index->slots[i];
        ++grown.used;
    }
    free(index->slots);
    *index = grown;
}

// Where the key's record is kept, null for a new key. Valid until the next call.
template <class T> T **IndexPlace(Index<T> *index, uint32_t key) {
    IndexReserve(index, index->used + 1);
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

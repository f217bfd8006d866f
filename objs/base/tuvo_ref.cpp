// Slots live in one array. Those in use are chained by neighbourhood, 256 bytes of address space each, in a
// hash table that grows with them: freeing a record visits the neighbourhoods it covers, whatever else is
// referred to.
#include "objs/base/tuvo_ref.h"

#include <cstdlib>
#include <pthread.h>
#include <vector>

static constexpr uint32_t kNeighbourhoodBits = 8;

static RefSlot first_slot = {nullptr, 0, 0}; // what a default Ref names
RefSlot *ref_slots = &first_slot;

static uint32_t slot_count = 1, slot_capacity = 1, slot_free, slots_used;
static uint32_t *chains; // heads, by neighbourhood
static uint32_t chain_mask;
static pthread_t owner_thread;

static uintptr_t neighbourhood(const void *address) { return uintptr_t(address) >> kNeighbourhoodBits; }

static uint32_t *chain_of(uintptr_t hood) {
    return &chains[uint32_t((hood * 0x9E3779B97F4A7C15ull) >> 32) & chain_mask];
}

static void link_slot(uint32_t index) {
    uint32_t *head = chain_of(neighbourhood(ref_slots[index].address));
    ref_slots[index].next = *head;
    *head = index;
}

static void grow() {
    uint32_t capacity = slot_capacity == 1 ? 1024 : slot_capacity * 2;
    RefSlot *slots = static_cast<RefSlot *>(malloc(capacity * sizeof(RefSlot)));
    for (uint32_t i = 0; i < slot_count; ++i) slots[i] = ref_slots[i];
    if (ref_slots != &first_slot) free(ref_slots);
    ref_slots = slots;
    slot_capacity = capacity;

    free(chains);
    chains = static_cast<uint32_t *>(calloc(capacity, sizeof(uint32_t)));
    chain_mask = capacity - 1;
    for (uint32_t i = 1; i < slot_count; ++i) {
        if (ref_slots[i].address) link_slot(i);
    }
}

Ref RefTo(const void *address) {
    if (!address) return {};
    if (chains) {
        for (uint32_t i = *chain_of(neighbourhood(address)); i; i = ref_slots[i].next) {
            if (ref_slots[i].address == address) return {i, ref_slots[i].serial};
        }
    } else {
        owner_thread = pthread_self();
    }

    uint32_t index = slot_free;
    if (index) {
        slot_free = ref_slots[index].next;
    } else {
        if (slot_count == slot_capacity) grow();
        index = slot_count++;
        ref_slots[index].serial = 1;
    }
    ref_slots[index].address = const_cast<void *>(address);
    link_slot(index);
    ++slots_used;
    return {index, ref_slots[index].serial};
}

// Calls visit(index) for every slot whose address lies in the range, after taking it out of its chain.
template <class Visit> static void take_range(const void *address, size_t size, Visit visit) {
    uintptr_t start = uintptr_t(address), end = start + size;
    auto take_from = [&](uint32_t *link) {
        while (uint32_t index = *link) {
            uintptr_t at = uintptr_t(ref_slots[index].address);
            if (at >= start && at < end) {
                *link = ref_slots[index].next;
                visit(index);
            } else {
                link = &ref_slots[index].next;
            }
        }
    };
    uintptr_t first = neighbourhood(address), last = (end - 1) >> kNeighbourhoodBits;
    if (last - first < chain_mask) {
        for (uintptr_t hood = first; hood <= last; ++hood) take_from(chain_of(hood));
    } else {
        for (uint32_t i = 0; i <= chain_mask; ++i) take_from(&chains[i]);
    }
}

void LvmInvalidatePointer(const void *address, size_t size) {
    if (!address || !size || !slots_used || !pthread_equal(owner_thread, pthread_self())) return;
    take_range(address, size, [](uint32_t index) {
        ref_slots[index].address = nullptr;
        ++ref_slots[index].serial;
        ref_slots[index].next = slot_free;
        slot_free = index;
        --slots_used;
    });
}

void RefMove(const void *from, size_t size, const void *to) {
    if (from == to || !from || !size || !slots_used) return;
    std::vector<uint32_t> moved;
    take_range(from, size, [&](uint32_t index) { moved.push_back(index); });
    for (uint32_t index : moved) {
        ptrdiff_t offset = static_cast<char *>(ref_slots[index].address) - static_cast<const char *>(from);
        ref_slots[index].address = static_cast<char *>(const_cast<void *>(to)) + offset;
        link_slot(index);
    }
}

size_t RefCount() { return slots_used; }

struct Retired {
    void *record;
    void (*release)(void *record);
};

static int holds;
static std::vector<Retired> retired;

RefHold::RefHold() { ++holds; }

RefHold::~RefHold() {
    if (--holds) return;
    while (!retired.empty()) { // a release may retire more
        std::vector<Retired> batch;
        batch.swap(retired);
        for (Retired &entry : batch) entry.release(entry.record);
    }
}

void RefRetire(void *record, void (*release)(void *record)) {
    if (holds) {
        retired.push_back({record, release});
    } else {
        release(record);
    }
}

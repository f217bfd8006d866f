// References to records that may be freed while something still points at them.
//
// Scripts, events, queues, channels and ray results hold a Ref in place of a pointer. A Ref names a slot, one
// for each address that was ever referred to; freeing a record gives its whole address range to
// LvmInvalidatePointer, which empties the slots inside it, and every Ref on them reads as null from then on.
// So a Ref is copied as plain bytes, and dropping one costs nothing.
#pragma once

#include <cstddef>
#include <cstdint>

struct Ref {
    uint32_t slot = 0;
    uint32_t serial = 0;
};

struct RefSlot {
    void *address;   // null while the slot is free
    uint32_t serial; // raised whenever the slot loses its address, so that older refs no longer match
    uint32_t next;   // in the chain of its neighbourhood of addresses, or in the free list
};

extern RefSlot *ref_slots;

Ref RefTo(const void *address);

inline void *RefGet(Ref ref) {
    const RefSlot &slot = ref_slots[ref.slot];
    return slot.serial == ref.serial ? slot.address : nullptr;
}

// A Ref that knows its record's type.
template <class T> struct RefOf {
    Ref ref;

    RefOf() = default;
    RefOf(T *record) : ref(RefTo(record)) {}
    operator T *() const { return static_cast<T *>(RefGet(ref)); }
    T *operator->() const { return *this; }
};

// The Ref to a record that keeps it in its field "self", for those that are referred to all the time.
template <class T> RefOf<T> RefSelf(T *record) {
    if (record->self != record) record->self = record;
    return record->self;
}

// The bytes at the address are about to be freed: whatever refers to them, or to a part of them, reads as
// null. Only the thread that first made a reference may free records; calls from others do nothing.
void LvmInvalidatePointer(const void *address, size_t size);

template <class T> void LvmInvalidate(const T *record) { LvmInvalidatePointer(record, sizeof(T)); }

// The bytes moved, as when an array grows or closes a gap: references follow them. What referred to the new
// place before must have been invalidated.
void RefMove(const void *from, size_t size, const void *to);

// Engine loops and event dispatches walk records that a script may remove meanwhile. Whoever removes one
// takes it out of every list, invalidates it and retires it; its memory is released once no hold is left.
struct RefHold {
    RefHold();
    ~RefHold();
    RefHold(const RefHold &) = delete;
    RefHold &operator=(const RefHold &) = delete;
};

void RefRetire(void *record, void (*release)(void *record));
// For what new made. What an event has referred to it since then reads as null, too.
template <class T> void RefRetire(T *record) {
    RefRetire(record, [](void *retired) {
        LvmInvalidate(static_cast<T *>(retired));
        delete static_cast<T *>(retired);
    });
}

// The end of a record that scripts and others may refer to.
template <class T> void RefFree(T *record) {
    LvmInvalidate(record);
    RefRetire(record);
}

size_t RefCount(); // addresses that are referred to, for diagnostics and tests

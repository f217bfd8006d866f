// Masks of events, which scripts can hold and pass on.
#pragma once

#include <cstdint>

struct EventMask {
    uint64_t events;
};

template <auto Mask> struct EventMaskOf;
template <class Record, uint64_t Record::*Mask> struct EventMaskOf<Mask> {
    static EventMask get(Record *record) { return {record->*Mask}; }
};

// Names that are free among the records of a list.
#pragma once

#include "objs/base/tuvo_list.h"

// A name that another one answers to is numbered. A null text changes nothing.
template <class Record, class Count>
void ListRename(Record *record, const char *name, const List<Record, Count> &siblings) {
    utils_make_unique_name(
        record->name, name, [&](const char *wanted) { return ListFind(siblings, wanted); }, siblings);
}

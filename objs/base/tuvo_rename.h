// Names that are free among the records of a list.
#pragma once

#include "objs/base/tuvo_list.h"

// A name that another one answers to is numbered. A null text changes nothing.
template <class Record, class Count>
void ListRename(Record *record, const char *name, const List<Record, Count> &siblings) {
    utils_make_unique_name(
        record->name, name, [&](const char *wanted) { return ListFind(siblings, wanted); }, siblings);
}

// The same for records whose own name counts as taken, too. A null text leaves none.
template <class Record, class Count>
void ListRenameAnew(Record *record, const char *name, const List<Record, Count> &siblings) {
    Named renamed;
    utils_make_unique_name(
        renamed.name, name, [&](const char *wanted) { return ListFind(siblings, wanted); }, siblings);
    utils_copy_text(record->name, renamed.name);
}

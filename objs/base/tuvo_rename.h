// Records with names in the list of their owner, and names that are free there.
#pragma once

#include "objs/base/tuvo_list.h"

// Makes a record from "name" or "name@uid". Null when the list is full.
template <class Record, class Count, class Owner, class Base, class Free> Record *
ListAddNamed(List<Record, Count> *list, const char *text, Owner *Base::*place, Owner *owner, Free free_item) {
    Record *record = new Record;
    utils_parse_name_uid(record, text);
    record->*place = owner;
    return ListAddOwned(list, record, free_item);
}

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

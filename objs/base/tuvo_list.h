// Owned, ordered lists of records. The count is as wide as scripts see it; a full list refuses. A list may
// change while it is walked: a ListWalk neither skips nor repeats what stays in it.
#pragma once

#include "objs/base/tuvo_utils.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <utility>

struct ListCursor {
    uint32_t next = 0; // index that the walk visits next
    ListCursor *outer = nullptr;
};

template <class T, class Count = uint8_t> struct List {
    Count count = 0;
    T **items =
        nullptr; // holds as many as the next power of two from the count; the records aren't the list's
    ListCursor *cursors = nullptr;

    List() = default;
    List(List &&other) noexcept { *this = std::move(other); }
    List &operator=(List &&other) noexcept {
        std::swap(count, other.count);
        std::swap(items, other.items);
        return *this;
    }
    ~List() { free(items); }

    T *operator[](size_t index) const { return items[index]; }
    T **begin() const { return items; }
    T **end() const { return items + count; }
};

template <class T, class Count> bool ListAdd(List<T, Count> *list, T *item) {
    if (list->count == std::numeric_limits<Count>::max()) return false;
    size_t count = list->count;
    if ((count & (count - 1)) == 0) {
        list->items = static_cast<T **>(realloc(list->items, (count ? count * 2 : 1) * sizeof(T *)));
    }
    list->items[list->count++] = item;
    return true;
}

// For records that the list owns: null, and the record is freed, when the list is full.
template <class T, class Count, class Free> T *ListAddOwned(List<T, Count> *list, T *item, Free free_item) {
    if (ListAdd(list, item)) return item;
    free_item(item);
    return nullptr;
}

// Searched from the last; -1 when absent.
template <class T, class Count> int64_t ListIndex(const List<T, Count> &list, const T *item) {
    for (int64_t i = int64_t(list.count) - 1; i >= 0; --i) {
        if (list.items[i] == item) return i;
    }
    return -1;
}

// Closes the gap and keeps the order.
template <class T, class Count> void ListRemoveAt(List<T, Count> *list, size_t index) {
    memmove(list->items + index, list->items + index + 1, (list->count - index - 1) * sizeof(T *));
    --list->count;
    for (ListCursor *cursor = list->cursors; cursor; cursor = cursor->outer) {
        if (index < cursor->next) --cursor->next;
    }
}

template <class T, class Count> bool ListRemove(List<T, Count> *list, const T *item) {
    int64_t index = ListIndex(*list, item);
    if (index >= 0) ListRemoveAt(list, size_t(index));
    return index >= 0;
}

// The last item takes the free place, for lists whose order means nothing.
template <class T, class Count> bool ListSwapRemove(List<T, Count> *list, const T *item) {
    int64_t index = ListIndex(*list, item);
    if (index >= 0) list->items[index] = list->items[--list->count];
    return index >= 0;
}

// False when the item is absent, is there already or the index isn't in the list.
template <class T, class Count> bool ListMove(List<T, Count> *list, T *item, size_t index) {
    int64_t from = ListIndex(*list, item);
    if (from < 0 || index >= list->count || size_t(from) == index) return false;
    ListRemoveAt(list, size_t(from));
    memmove(list->items + index + 1, list->items + index, (list->count - index) * sizeof(T *));
    list->items[index] = item;
    ++list->count;
    for (ListCursor *cursor = list->cursors; cursor; cursor = cursor->outer) {
        if (index < cursor->next) ++cursor->next;
    }
    return true;
}

// Takes a record out of the list that owns it and frees it, or all for null, the last first. False when the
// list doesn't hold it.
template <class T, class Count, class Free> bool ListFree(List<T, Count> *list, T *item, Free free_item) {
    if (item) {
        if (!ListRemove(list, item)) return false;
        free_item(item);
    } else {
        while (list->count) ListFree(list, list->items[list->count - 1], free_item);
    }
    return true;
}

// The last record of the uid.
template <class T, class Count> T *ListFind(const List<T, Count> &list, uint32_t uid) {
    for (size_t i = list.count; i-- > 0;) {
        if (list.items[i]->uid == uid) return list.items[i];
    }
    return nullptr;
}

// The last record that a text names: a leading number is a uid, anything else a name. Records for which
// name_of gives null have none.
template <class T, class Count, class NameOf>
T *ListFind(const List<T, Count> &list, const char *key, NameOf name_of) {
    if (!key) return nullptr;
    if (uint32_t uid = UtilsKeyUid(key)) return ListFind(list, uid);
    for (size_t i = list.count; i-- > 0;) {
        const char *name = name_of(list.items[i]);
        if (name && strcmp(name, key) == 0) return list.items[i];
    }
    return nullptr;
}

template <class T, class Count> T *ListFind(const List<T, Count> &list, const char *key) {
    return ListFind(list, key, [](const T *item) -> const char * { return item->name; });
}

// The last record of this name, also when that is a number.
template <class T, class Count> T *ListFindName(const List<T, Count> &list, const char *name) {
    for (size_t i = list.count; name && i-- > 0;) {
        if (strcmp(list.items[i]->name, name) == 0) return list.items[i];
    }
    return nullptr;
}

// The lowest bit that no record has for its own cap; 0 when all are taken.
template <class T, class Count> int32_t ListFreeBit(const List<T, Count> &list) {
    auto is_taken = [&](uint32_t bit) {
        for (const T *item : list) {
            if (item->cap == int32_t(bit)) return true;
        }
        return false;
    };
    uint32_t bit = 1;
    while (bit && is_taken(bit)) bit <<= 1;
    return int32_t(bit);
}

// Visits the items in order: while (T *item = walk.next()) ...
template <class T, class Count> struct ListWalk {
    explicit ListWalk(List<T, Count> *walked) : list(walked) {
        cursor.outer = list->cursors;
        list->cursors = &cursor;
    }
    ~ListWalk() { list->cursors = cursor.outer; }
    ListWalk(const ListWalk &) = delete;
    ListWalk &operator=(const ListWalk &) = delete;

    T *next() { return cursor.next < list->count ? list->items[cursor.next++] : nullptr; }

    List<T, Count> *list;
    ListCursor cursor;
};

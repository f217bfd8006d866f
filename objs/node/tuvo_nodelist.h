// The choices of a node's list value: named items, of which one is selected, or any number by their bits.
#pragma once

#include "objs/base/tuvo_list.h"
#include "objs/base/tuvo_luatext.h"

#include <deque>

struct NodeListItem {
    char name[64] = "", value[64] = "";
};

struct NodeList {
    List<NodeListItem> items;
    int32_t item_selection = 0;    // an index, or a mask
    std::deque<NodeListItem> made; // removed ones too, which scripts may go on reading
};

void NodeListFree(NodeList *list);
NodeListItem *NodeListAddItem(NodeList *list, const char *name, const char *value); // null when it is full
bool NodeListRemoveItem(NodeList *list, NodeListItem *item);                        // null removes all
void NodeListWriteLua(const NodeList &list, bool is_mask, LuaText *text);           // of the value "val"

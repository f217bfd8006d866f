#include "objs/node/tuvo_nodelist.h"

#include "objs/base/tuvo_ref.h"

void NodeListFree(NodeList *list) {
    for (const NodeListItem &item : list->made) LvmInvalidate(&item);
    RefFree(list);
}

NodeListItem *NodeListAddItem(NodeList *list, const char *name, const char *value) {
    if (list->items.count == UINT8_MAX) return nullptr;
    NodeListItem *item = &list->made.emplace_back();
    utils_copy_text(item->name, name ? name : "");
    utils_copy_text(item->value, value ? value : "");
    ListAdd(&list->items, item);
    return item;
}

bool NodeListRemoveItem(NodeList *list, NodeListItem *item) {
    if (!item) list->items.count = 0;
    return !item || ListSwapRemove(&list->items, item);
}

void NodeListWriteLua(const NodeList &list, bool is_mask, LuaText *text) {
    for (const NodeListItem *item : list.items)
        LuaTextPrint(text, "val._list:AddItem(%q,%q)\n", item->name, item->value);
    LuaTextCall(text, "val._list", is_mask ? "SetItemMask" : "SetItemSelection", {list.item_selection});
}

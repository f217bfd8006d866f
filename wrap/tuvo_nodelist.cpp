#include "objs/node/tuvo_nodelist.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_listed.h"

using Items = Listed<&NodeList::items>;

static bool remove_item_at(NodeList *list, uint8_t index) {
    NodeListItem *item = Items::get(list, index);
    return item && NodeListRemoveItem(list, item);
}

static void set_selection(NodeList *list, uint8_t index) {
    if (index < list->items.count) list->item_selection = index;
}

static void set_mask(NodeList *list, int32_t mask) {
    list->item_selection = script_change_flags(list->item_selection, mask);
}

static const ScriptMember kNodeListItem[] = {
    text("name", &NodeListItem::name),
    text("value", &NodeListItem::value),
};

static const ScriptMember kNodeList[] = {
    number("item_selection", &NodeList::item_selection, kReadOnly),
    count("item_count", &NodeList::items),
    method("AddItem", NodeListAddItem),
    method("GetItemAt", Items::get),
    method("GetItemIndex", Items::index),
    method("RemoveItem", NodeListRemoveItem),
    method("RemoveItemAt", remove_item_at),
    method("SetItemSelection", set_selection),
    method("SetItemMask", set_mask),
};

static const ScriptClass kClasses[] = {
    script_class<NodeListItem>("NodeListItem", kNodeListItem),
    script_class<NodeList>("NodeList", kNodeList),
};

extern const ScriptModule kNodeListModule = {.name = "NodeList", .classes = kClasses};

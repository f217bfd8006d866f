#include "objs/node/tuvo_nodeblock.h"

#include "objs/base/tuvo_ref.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/node/tuvo_nodetree.h"

#include <algorithm>

using Pins = Membership<&NodeOutput::pins, &NodePlug::output>;

NodeBlock *NodeBlockNew(NodeTree *tree, const char *catalog, const char *name) {
    NodeBlock *block = new NodeBlock{.nodetree = tree};
    utils_copy_text(block->catalog, catalog ? catalog : "");
    utils_copy_text(block->name, name ? name : "");
    return block;
}

static void free_link(NodeLink *link) { RefFree(link); }

template <class Entry> static void free_entry(Entry *entry) {
    if (entry->nodevalue.list) NodeListFree(entry->nodevalue.list);
    RefFree(entry);
}

void NodeBlockFree(NodeBlock *block) {
    NodeBlockDisconnectAll(block);
    if (block->group) NodeGroupMembers::remove(block->group, block);
    ListFree<NodeLink>(&block->links, nullptr, free_link);
    ListFree<NodePlug>(&block->plugs, nullptr, free_entry<NodePlug>);
    ListFree<NodeInput>(&block->inputs, nullptr, free_entry<NodeInput>);
    ListFree<NodeOutput>(&block->outputs, nullptr, free_entry<NodeOutput>);
    RefFree(block);
}

template <class Entry> static Entry *add_entry(List<Entry> *list, const char *name) {
    static constexpr int kMost = 254;
    if (list->count == kMost) return nullptr;
    Entry *entry = new Entry;
    utils_copy_text(entry->name, name ? name : "");
    ListAdd(list, entry);
    return entry;
}

template <class Entry> static Entry *add_value(List<Entry> *list, const char *name, int32_t type) {
    Entry *entry = add_entry(list, name);
    if (!entry) return nullptr;
    char letter = char(type) == 'w' ? 'l' : char(type);
    if (std::string_view("cfilmpsuv").find(letter) != std::string_view::npos) entry->nodevalue.type = letter;
    if (letter == 'l' || letter == 'm') entry->nodevalue.list = new NodeList;
    return entry;
}

NodeLink *NodeBlockAddLink(NodeBlock *block, const char *name) { return add_entry(&block->links, name); }

NodePlug *NodeBlockAddPlug(NodeBlock *block, const char *name, int32_t type) {
    NodePlug *plug = add_value(&block->plugs, name, type);
    if (plug) plug->nodeblock = block;
    return plug;
}

NodeInput *NodeBlockAddInput(NodeBlock *block, const char *name, int32_t type) {
    return add_value(&block->inputs, name, type);
}

NodeOutput *NodeBlockAddOutput(NodeBlock *block, const char *name, int32_t type) {
    return add_value(&block->outputs, name, type);
}

// The first of the name. Links are looked up from the last.
template <class Entry> static Entry *find_first(const List<Entry> &list, const char *name) {
    auto has_name = [&](const Entry *entry) { return name && strcmp(entry->name, name) == 0; };
    Entry **found = std::find_if(list.begin(), list.end(), has_name);
    return found == list.end() ? nullptr : *found;
}

static bool cut_link(NodeLink *link) {
    if (!link || !link->nodeblock) return false;
    ++link->nodeblock->nodetree->revision;
    link->nodeblock->inlink = nullptr;
    link->nodeblock = nullptr;
    return true;
}

static bool pull_plug(NodePlug *plug) {
    if (!plug || !plug->output) return false;
    ++plug->nodeblock->nodetree->revision;
    return Pins::remove(plug->output, plug);
}

static bool pull_plugs(NodeOutput *output) {
    if (!output || !output->pins.count) return false;
    while (output->pins.count) pull_plug(output->pins[0]);
    return true;
}

bool NodeBlockConnectLink(NodeBlock *block, const char *name, NodeBlock *target) {
    if (!target || target->flags & kNodeUnlinkable || target->nodetree != block->nodetree) return false;
    NodeLink *link = ListFindName(block->links, name);
    if (!link) return false;
    if (link->nodeblock) link->nodeblock->inlink = nullptr;
    if (target->inlink) target->inlink->nodeblock = nullptr;
    link->nodeblock = target;
    target->inlink = link;
    ++block->nodetree->revision;
    return true;
}

bool NodeBlockDisconnectLink(NodeBlock *block, const char *name) {
    return cut_link(ListFindName(block->links, name));
}

bool NodeBlockConnectOutput(NodeBlock *block, const char *name, NodeBlock *target, const char *plug_name) {
    NodeOutput *output = find_first(block->outputs, name);
    NodePlug *plug = target ? find_first(target->plugs, plug_name) : nullptr;
    if (!output || !plug || !Pins::add(output, plug)) return false;
    ++block->nodetree->revision;
    return true;
}

bool NodeBlockDisconnectOutput(NodeBlock *block, const char *name) {
    return pull_plugs(find_first(block->outputs, name));
}

bool NodeBlockDisconnectPlug(NodeBlock *block, const char *name) {
    return pull_plug(find_first(block->plugs, name));
}

bool NodeBlockDisconnectAll(NodeBlock *block) {
    bool changed = cut_link(block->inlink);
    for (NodeLink *link : block->links) changed |= cut_link(link);
    for (NodePlug *plug : block->plugs) changed |= pull_plug(plug);
    for (NodeOutput *output : block->outputs) changed |= pull_plugs(output);
    return changed;
}

template <class Entry>
static void write_value(LuaText *text, const char *variable, const char *method, const Entry &entry) {
    LuaTextLocal(text, variable, "blk:%s(%q,%d)", method, entry.name, entry.nodevalue.type);
    if constexpr (std::is_same_v<Entry, NodeOutput>) {
        if (entry.var_index) LuaTextMembers(text, variable, {{"var_index", entry.var_index}});
    }
    LuaTextLocal(text, "val", "%s.nodevalue", variable);
    ScriptSave(text, "val", &entry.nodevalue);
}

void NodeBlockWriteLua(const NodeBlock &block, LuaText *text) {
    ScriptSave(text, "blk", &block);
    for (const NodeLink *link : block.links) LuaTextPrint(text, "blk:AddLink(%q)\n", link->name);
    for (const NodePlug *plug : block.plugs) write_value(text, "plg", "AddPlug", *plug);
    for (const NodeInput *input : block.inputs) write_value(text, "inp", "AddInput", *input);
    for (const NodeOutput *output : block.outputs) write_value(text, "out", "AddOutput", *output);
}

#include "objs/node/tuvo_nodetree.h"

#include "objs/base/tuvo_ref.h"

#include <algorithm>
#include <unordered_map>

NodeTree *NodeTreeNew(Asset *asset) { return new NodeTree{.asset = asset}; }

void NodeTreeFree(NodeTree *tree) {
    NodeTreeClear(tree);
    RefFree(tree);
}

void NodeTreeClear(NodeTree *tree) {
    NodeTreeRemoveNodeBlock(tree, nullptr);
    NodeTreeRemoveNodeGroup(tree, nullptr);
    NodeTreeRemoveComment(tree, nullptr);
}

NodeBlock *NodeTreeAddNodeBlock(NodeTree *tree, const char *catalog, const char *name) {
    NodeBlock *block = ListAddOwned(&tree->nodeblocks, NodeBlockNew(tree, catalog, name), NodeBlockFree);
    if (block) ++tree->revision;
    return block;
}

// The last block takes the free place.
bool NodeTreeRemoveNodeBlock(NodeTree *tree, NodeBlock *block) {
    List<NodeBlock, uint16_t> *blocks = &tree->nodeblocks;
    while (!block && blocks->count) NodeTreeRemoveNodeBlock(tree, (*blocks)[blocks->count - 1u]);
    if (!block) return true;
    if (!ListSwapRemove(blocks, block)) return false;
    NodeBlockFree(block);
    ++tree->revision;
    return true;
}

static void free_group(NodeGroup *group) {
    NodeGroupMembers::remove(group, nullptr);
    RefFree(group);
}

NodeGroup *NodeTreeAddNodeGroup(NodeTree *tree, const char *name) {
    NodeGroup *group = new NodeGroup{.nodetree = tree};
    utils_copy_text(group->name, name ? name : "");
    return ListAddOwned(&tree->groups, group, free_group);
}

NodeGroup *NodeTreeGetNodeGroup(NodeTree *tree, const char *name) { return ListFindName(tree->groups, name); }

bool NodeTreeRemoveNodeGroup(NodeTree *tree, NodeGroup *group) {
    return ListFree(&tree->groups, group, free_group);
}

Comment *NodeTreeAddComment(NodeTree *tree, const char *text, vec4 bounds, vec4 color) {
    return ListAddOwned(&tree->comments, CommentNew(text, bounds, color), CommentFree);
}

bool NodeTreeRemoveComment(NodeTree *tree, Comment *comment) {
    return ListFree(&tree->comments, comment, CommentFree);
}

static bool is_root(const NodeTree &tree, int32_t index) {
    return tree.nodeblocks[size_t(index)]->flags & kNodeRoot;
}

int32_t NodeTreeGetNextRoot(NodeTree *tree, uint16_t index) {
    for (int32_t i = index + 1; i < tree->nodeblocks.count; ++i) {
        if (is_root(*tree, i)) return i;
    }
    return -1;
}

int32_t NodeTreeGetPrevRoot(NodeTree *tree, uint16_t index) {
    if (index >= tree->nodeblocks.count) return -1;
    for (int32_t i = index - 1; i > 0; --i) {
        if (is_root(*tree, i)) return i;
    }
    return -1;
}

bool NodeGroupAddNodeBlock(NodeGroup *group, NodeBlock *block) {
    return block && block->nodetree == group->nodetree && NodeGroupMembers::add(group, block);
}

void NodeGroupSetName(NodeGroup *group, const char *name) {
    utils_make_unique_name(
        group->name, name, [&](const char *wanted) { return NodeTreeGetNodeGroup(group->nodetree, wanted); },
        group->nodetree->groups);
}

bool NodeGroupIsSelected(NodeGroup *group) {
    return std::ranges::all_of(group->nodeblocks,
                               [](const NodeBlock *block) { return block->flags & kNodeSelected; });
}

using Indices = std::unordered_map<const NodeBlock *, size_t>;

// The target may have become a root since, to which nothing can be linked any more.
static void write_link(size_t from, const NodeLink &link, size_t to, LuaText *text) {
    int32_t flags = link.nodeblock->flags;
    bool is_barred = flags & kNodeUnlinkable;
    if (is_barred) LuaTextPrint(text, "nod:GetNodeBlockAt(%d).flags=0\n", to);
    LuaTextPrint(text, "nod:GetNodeBlockAt(%u):ConnectLink(%q,nod:GetNodeBlockAt(%d))\n", from, link.name,
                 to);
    if (is_barred) LuaTextPrint(text, "nod:GetNodeBlockAt(%d).flags=%d\n", to, flags);
}

// Blocks of other trees are no part of this text.
static void write_connections(const NodeTree &tree, const Indices &indices, LuaText *text) {
    for (size_t i = 0; i < tree.nodeblocks.count; ++i) {
        const NodeBlock &block = *tree.nodeblocks[i];
        LuaTextItem(text);
        for (const NodeLink *link : block.links) {
            if (link->nodeblock) write_link(i, *link, indices.at(link->nodeblock), text);
        }
        for (const NodeOutput *output : block.outputs) {
            for (const NodePlug *plug : output->pins) {
                if (plug->nodeblock->nodetree == &tree)
                    LuaTextPrint(text, "nod:GetNodeBlockAt(%u):ConnectOutput(%q,nod:GetNodeBlockAt(%d),%q)\n",
                                 i, output->name, indices.at(plug->nodeblock), plug->name);
            }
        }
    }
}

void NodeTreeWriteLua(const NodeTree &tree, const char *owner, LuaText *text) {
    LuaTextLocal(text, "nod", "%s:UseNodes(true)", owner);
    LuaTextList list(text);
    Indices indices;
    for (const NodeBlock *block : tree.nodeblocks) {
        indices.emplace(block, indices.size());
        LuaTextItem(text);
        LuaTextLocal(text, "blk", "nod:AddNodeBlock(%q,%q)", block->catalog, block->name);
        NodeBlockWriteLua(*block, text);
    }
    write_connections(tree, indices, text);
    for (const NodeGroup *group : tree.groups) {
        LuaTextLocal(text, "grp", "nod:AddNodeGroup(%q)", group->name);
        LuaTextPrint(text, "--{{\ngrp.color=%v\n--}}\n", group->color);
        for (size_t i = group->nodeblocks.count; i-- > 0;)
            LuaTextPrint(text, "grp:AddNodeBlock(nod:GetNodeBlockAt(%d))\n",
                         indices.at(group->nodeblocks[i]));
    }
    for (const Comment *comment : tree.comments) CommentWriteLua(*comment, "nod", text);
}

// The node graph of a script, a utility or a shader, for editors: blocks and their connections, in groups,
// with comments between them.
#pragma once

#include "objs/base/tuvo_asset.h"
#include "objs/node/tuvo_comment.h"
#include "objs/node/tuvo_nodeblock.h"

struct NodeGroup {
    char name[32] = "";
    NodeTree *nodetree = nullptr;
    vec4 color = {0, 0, 0, 0};
    List<NodeBlock> nodeblocks;
};

struct NodeTree {
    Asset *asset = nullptr;
    uint32_t revision = 0; // raised with every block and connection that comes or goes
    List<NodeBlock, uint16_t> nodeblocks;
    List<NodeGroup> groups;
    List<Comment> comments;
};

NodeTree *NodeTreeNew(Asset *asset);
void NodeTreeFree(NodeTree *tree);
void NodeTreeClear(NodeTree *tree);
void NodeTreeWriteLua(const NodeTree &tree, const char *owner, LuaText *text); // owner: the variable

// Adding gives null when there is no room; removing null removes all.
NodeBlock *NodeTreeAddNodeBlock(NodeTree *tree, const char *catalog, const char *name);
bool NodeTreeRemoveNodeBlock(NodeTree *tree, NodeBlock *block);
NodeGroup *NodeTreeAddNodeGroup(NodeTree *tree, const char *name);
NodeGroup *NodeTreeGetNodeGroup(NodeTree *tree, const char *name);
bool NodeTreeRemoveNodeGroup(NodeTree *tree, NodeGroup *group);
Comment *NodeTreeAddComment(NodeTree *tree, const char *text, vec4 bounds, vec4 color);
bool NodeTreeRemoveComment(NodeTree *tree, Comment *comment);

// The index of the next root, -1 when there is none. The first block counts as no root on the way back.
int32_t NodeTreeGetNextRoot(NodeTree *tree, uint16_t index);
int32_t NodeTreeGetPrevRoot(NodeTree *tree, uint16_t index);

using NodeGroupMembers = Membership<&NodeGroup::nodeblocks, &NodeBlock::group>;
bool NodeGroupAddNodeBlock(NodeGroup *group, NodeBlock *block); // of the same tree
void NodeGroupSetName(NodeGroup *group, const char *name);
bool NodeGroupIsSelected(NodeGroup *group);

// Whoever can carry a graph has one from the moment that it is asked for.
template <class Owner> NodeTree *NodeTreeUse(Owner *owner, bool use) {
    if (use && !owner->nodetree) owner->nodetree = NodeTreeNew(owner->asset);
    if (!use && owner->nodetree) NodeTreeFree(std::exchange(owner->nodetree, nullptr));
    return owner->nodetree;
}
template <class Owner> bool NodeTreeIsUsed(Owner *owner) { return owner->nodetree; }

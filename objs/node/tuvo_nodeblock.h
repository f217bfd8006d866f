// A node of a graph: links to other blocks, and typed values as plugs, inputs and outputs. An output feeds
// any number of plugs, a plug has one output; a link leads to one block, and one link leads to a block.
// Nothing here runs: tools make code of it.
#pragma once

#include "objs/base/tuvo_membership.h"
#include "objs/node/tuvo_nodelist.h"

struct NodeBlock;
struct NodeGroup;
struct NodeTree;

// Holds one value of its type, which never changes: 'b' a flag, 'i' an integer, 'f' a float, 'p' two floats,
// 'v' three, 'c' a colour, 's' and 'u' a text, 'l' a list and 'm' one with a mask.
struct NodeValue {
    NodeValue() : _string() {}

    int32_t type = 'b';
    vec2 range;
    char comment[128] = "";
    union {
        char _string[128];
        bool _bool;
        int32_t _int;
        float _float;
        vec2 _vec2;
        vec3 _vec3;
        vec4 _vec4;
    };
    NodeList *list = nullptr;
};

struct NodeLink {
    char name[64] = "";
    NodeBlock *nodeblock = nullptr; // that it leads to
};

struct NodeOutput;

struct NodePlug {
    char name[64] = "";
    NodeValue nodevalue;
    NodeBlock *nodeblock = nullptr; // whose plug it is
    NodeOutput *output = nullptr;   // that feeds it
};

struct NodeInput {
    char name[64] = "";
    NodeValue nodevalue;
};

struct NodeOutput {
    char name[64] = "";
    NodeValue nodevalue;
    List<NodePlug> pins; // that it feeds
    uint32_t var_index = 0;
};

enum NodeBlockFlag : int32_t {
    kNodeSelected = 1,
    kNodeRoot = 2,
    kNodeUnlinkable = 0x3a, // no link leads to a block with one of these
};

struct NodeBlock {
    char catalog[32] = "", name[64] = "";
    NodeTree *nodetree = nullptr;
    int32_t flags = kNodeSelected;
    NodeLink *inlink = nullptr; // that leads here
    List<NodeLink> links;
    List<NodePlug> plugs;
    List<NodeInput> inputs;
    List<NodeOutput> outputs;
    NodeGroup *group = nullptr;
    uint32_t dna = 0, line_number = 0;
    vec3 location;
};

NodeBlock *NodeBlockNew(NodeTree *tree, const char *catalog, const char *name);
void NodeBlockFree(NodeBlock *block);

// Null when the block has 254 already. The type is a letter; kWidget stands for a list, too.
NodeLink *NodeBlockAddLink(NodeBlock *block, const char *name);
NodePlug *NodeBlockAddPlug(NodeBlock *block, const char *name, int32_t type);
NodeInput *NodeBlockAddInput(NodeBlock *block, const char *name, int32_t type);
NodeOutput *NodeBlockAddOutput(NodeBlock *block, const char *name, int32_t type);

// A new connection replaces those that it can't stand beside. False when nothing changed.
bool NodeBlockConnectLink(NodeBlock *block, const char *link, NodeBlock *target);
bool NodeBlockDisconnectLink(NodeBlock *block, const char *link);
bool NodeBlockConnectOutput(NodeBlock *block, const char *output, NodeBlock *target, const char *plug);
bool NodeBlockDisconnectOutput(NodeBlock *block, const char *output);
bool NodeBlockDisconnectPlug(NodeBlock *block, const char *plug);
bool NodeBlockDisconnectAll(NodeBlock *block);

void NodeBlockWriteLua(const NodeBlock &block, LuaText *text); // but its connections

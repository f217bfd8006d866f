#include "objs/node/tuvo_nodetree.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_comments.h"

using Blocks = Listed<&NodeTree::nodeblocks>;
using Groups = Listed<&NodeTree::groups>;
using Members = Listed<&NodeGroup::nodeblocks>;

static const std::vector<ScriptMember> kNodeTree = script_rows({
    {
        reference("asset", &NodeTree::asset),
        count("nodeblock_count", &NodeTree::nodeblocks),
        count("group_count", &NodeTree::groups),
        count("comment_count", &NodeTree::comments),
        number("revision", &NodeTree::revision),

        method("Clear", NodeTreeClear),
        method("AddNodeBlock", NodeTreeAddNodeBlock),
        method("GetNodeBlockIndex", Blocks::index),
        method("SetNodeBlockIndex", Blocks::set_index),
        method("GetNodeBlockAt", Blocks::get),
        method("RemoveNodeBlock", NodeTreeRemoveNodeBlock),
        method("RemoveNodeBlockAt", Blocks::remove<NodeTreeRemoveNodeBlock>),
        method("GetNextRoot", NodeTreeGetNextRoot),
        method("GetPrevRoot", NodeTreeGetPrevRoot),
        method("AddNodeGroup", NodeTreeAddNodeGroup),
        method("GetNodeGroup", NodeTreeGetNodeGroup),
        method("GetNodeGroupAt", Groups::get),
        method("GetNodeGroupIndex", Groups::index),
        method("RemoveNodeGroup", NodeTreeRemoveNodeGroup),
        method("RemoveNodeGroupAt", Groups::remove<NodeTreeRemoveNodeGroup>),
    },
    comment_methods<&NodeTree::comments, NodeTreeAddComment, NodeTreeRemoveComment>(),
});

static const ScriptClass kClasses[] = {script_class<NodeTree>("NodeTree", kNodeTree)};

extern const ScriptModule kNodeTreeModule = {.name = "NodeTree", .classes = kClasses};

static const ScriptMember kNodeGroup[] = {
    reference("nodetree", &NodeGroup::nodetree),
    count("nodeblock_count", &NodeGroup::nodeblocks),
    script_with_setter(text("name", &NodeGroup::name), NodeGroupSetName).expects("char *"),
    KeptColor<&NodeGroup::color>::row(),

    method("AddNodeBlock", NodeGroupAddNodeBlock),
    method("GetNodeBlockAt", Members::get),
    method("GetNodeBlockIndex", Members::index),
    method("RemoveNodeBlock", NodeGroupMembers::remove),
    method("RemoveNodeBlockAt", Members::remove<NodeGroupMembers::remove>),
    method("IsSelected", NodeGroupIsSelected),
};

static const ScriptClass kGroupClasses[] = {script_class<NodeGroup>("NodeGroup", kNodeGroup)};

extern const ScriptModule kNodeGroupModule = {.name = "NodeGroup", .classes = kGroupClasses};

// Node graphs as scripts build them, and as their owners save them.
#include "objs/lvm/tuvo_script.h"
#include "objs/lvm/tuvo_utility.h"
#include "objs/material/tuvo_shader.h"
#include "tests/lib_fixture.h"
#include "tests/script.h"
#include "tests/written.h"

struct NodeTest : LibTest {
    NodeTest() {
        open_project();
        run("scr=Script.New(nil) nod=scr:UseNodes(true)\n"
            "function names() local text='' for i=0,nod.nodeblock_count-1 do"
            " text=text..nod:GetNodeBlockAt(i).name end return text end\n"
            "function blocks(...) nod:Clear() for _,name in ipairs{...} do"
            " _G[name]=nod:AddNodeBlock(nil,name) end end\n"
            "blocks('a','b','c')");
    }
};

TEST_F(NodeTest, OwnersHaveAGraphFromTheMomentTheyUseOne) {
    run("owners={Script.New(nil),Utility.New(nil),Shader.New(nil,1)}");
    for (const char *owner : {"owners[1]", "owners[2]", "owners[3]"}) {
        run("owner=" + std::string(owner));
        ExpectScripts({
            {"tostring(owner:IsUsingNodes())..tostring(owner.nodetree)", "falsenil"},
            {"userdata_equals(owner:UseNodes(true),owner:UseNodes(true))", "true"},
            {"userdata_equals(owner.nodetree,owner:UseNodes(true)) and owner:IsUsingNodes()", "true"},
            {"tree=owner.nodetree block=tree:AddNodeBlock('','') return owner:UseNodes(false)", "nil"},
            {"userdata_type(tree)..userdata_type(block)", "nilnil"},
            {"owner:UseNodes(false)", "nil"},
        });
    }
}

TEST_F(NodeTest, BlocksMoveWithinTheirTree) {
    ExpectScripts({
        {"nod.revision", "3"},
        {"nod:Clear() return nod.revision", "6"},
        {"blocks('a','b','c') return nod:RemoveNodeBlockAt(0) and names()", "cb"},
        {"userdata_type(a)", "nil"},
        {"blocks('a','b','c') return nod:SetNodeBlockIndex(c,0) and names()", "cab"},
        {"blocks('a','b','c') return nod:SetNodeBlockIndex(a,2) and names()", "bca"},
        {"nod:SetNodeBlockIndex(a,2)", "false"},
        {"nod:SetNodeBlockIndex(a,3)", "false"},
        {"nod:GetNodeBlockIndex(a)..nod:GetNodeBlockIndex(nil)", "2-1"},
        {"nod:GetNodeBlockAt(-1) return", "[string \"test\"]:1: number must not be negative"},
        {"nod:GetNodeBlockAt(3)", "nil"},
        {"nod:RemoveNodeBlockAt(3)", "false"},
        {"nod:RemoveNodeBlockAt(-1) and names()", ""},
        {"nod:RemoveNodeBlock(nil)", "true"},

        {"blocks('a','b','c','d','e') a.flags=2 d.flags=2 return nod:GetNextRoot(0)", "3"},
        {"nod:GetNextRoot(3)..nod:GetNextRoot(4)..nod:GetNextRoot(9)", "-1-1-1"},
        {"nod:GetPrevRoot(4)..nod:GetPrevRoot(3)..nod:GetPrevRoot(5)", "3-1-1"}, // never the first
    });
    run("for i=1,70000 do last=nod:AddNodeBlock('','') end");
    ExpectScripts({{"tostring(last)..nod.nodeblock_count", "nil65535"}});
}

TEST_F(NodeTest, ConnectionsReplaceThoseInTheirWay) {
    run("for _,block in ipairs{a,b,c} do block:AddLink('next') block:AddPlug('in',102)"
        " block:AddOutput('out',102) end"
        " function pins() return a:AddOutput('x',0).nodepin_count end"
        " function target(block) local text='' return text end");
    run("link=a:AddLink('twice') second=a:AddLink('twice') out=a:AddOutput('many',102)"
        " into=b:AddPlug('twice',102) other=b:AddPlug('twice',102) blink=b:AddLink('own')");
    ExpectScripts({
        // One link leads to a block, and a link to one block.
        {"a:ConnectLink('twice',b) and second.nodeblock.name", "b"}, // the last of the name
        {"link.nodeblock", "nil"},
        {"b:ConnectLink('own',b) and blink.nodeblock.name", "b"},
        {"second.nodeblock", "nil"},
        {"b:ConnectLink('own',c) and blink.nodeblock.name", "c"},
        {"a:ConnectLink('twice',b) and b:DisconnectLink('own')", "true"},
        {"c.flags=8 return a:ConnectLink('twice',c)", "false"},
        {"a:ConnectLink('twice',nil)", "false"},
        {"a:ConnectLink(nil,b)", "false"},
        {"a:DisconnectLink('twice')", "true"},
        {"a:DisconnectLink('twice')", "false"},

        // An output feeds many plugs, a plug has one output.
        {"a:ConnectOutput('many',b,'twice') and a:ConnectOutput('many',c,'in') and out.nodepin_count", "2"},
        {"a:ConnectOutput('many',b,'twice')", "false"},
        {"a:ConnectOutput('many',a,'in') and out.nodepin_count", "3"},
        {"b:ConnectOutput('out',b,'twice') and out.nodepin_count", "2"},
        {"a:ConnectOutput('many',b,'none')", "false"},
        {"a:ConnectOutput('many',nil,'in')", "false"},
        {"revision=nod.revision return c:DisconnectPlug('in') and nod.revision-revision", "1"},
        {"c:DisconnectPlug('in')", "false"},
        {"a:DisconnectOutput('many') and out.nodepin_count", "0"},
        {"a:DisconnectOutput('many')", "false"},

        // Whoever goes leaves nothing behind.
        {"a:ConnectOutput('many',b,'in') a:ConnectOutput('many',c,'in') a:ConnectLink('twice',b)"
         " nod:RemoveNodeBlock(b) return out.nodepin_count..tostring(second.nodeblock)",
         "1nil"},
        {"userdata_type(into)..userdata_type(blink)", "nilnil"},
        {"nod:RemoveNodeBlock(a) return c:DisconnectPlug('in')", "false"},
        {"c:DisconnectAll()", "false"},
        {"c:ConnectLink('next',c) c.flags=0 return c:ConnectLink('next',c) and c:DisconnectAll()", "true"},
    });
}

TEST_F(NodeTest, EntriesKeepTheirPlaceWhileListsGrow) {
    run("first=a:AddPlug('first',102) value=first.nodevalue value._float=2"
        " for i=1,300 do last=a:AddPlug(string.rep('n',70),102) end");
    ExpectScripts({
        {"a.nodeplug_count..tostring(last)", "254nil"},
        {"first.name..value._float", "first2"},
        {"#nod:AddNodeBlock(string.rep('c',40),string.rep('n',70)).catalog", "31"},
        {"#nod:GetNodeBlockAt(3).name", "63"},
        {"a.flags=-1 return a.flags", "-1"},
        {"a.flags=4 return a.flags", "4"},
        {"a.dna=-1 return", "[string \"test\"]:1: number must not be negative"},
        {"a.line_number=7.9 return a.line_number", "7"},
        {"a.location.x=3 return a.location.x", "3"},
        {"a:AddPlug('x')", "[string \"test\"]:1: 1: Error in NodeBlock::AddPlug expected 3..3 args, got 2"},
        {"a:AddPlug('x','y')",
         "1: Error in NodeBlock::AddPlug (arg 3), expected 'VariableType const' got 'string'"},
        {"first.name='x' return", "1: This variable is immutable"},
    });
}

TEST_F(NodeTest, ValuesHoldOneType) {
    run("function new(letter) return a:AddInput('',string.byte(letter)).nodevalue end");
    ExpectScripts({
        {"string.char(new('h').type,new('q').type,new('w').type,a:AddOutput('',358).nodevalue.type)", "bblf"},
        {"new('h')._vec4", "nil"},
        {"new('w')._list.item_count", "0"},
        {"i=new('i') i._int=-3.9 return i._int", "-3"},
        {"i._float=5 return i._int+i._float", "0"}, // what is of another type clears the value
        {"i._int=300 i._vec3=Vec3:Set(1,2,3) return i._int..tostring(i._vec3)", "0nil"},
        {"i._bool", "false"},
        {"i._string", "nil"},
        {"c=new('c') c._vec4.x=7 return c._vec4.x", "7"},
        {"c._vec4=nil return", "1: Error in NodeValue::_vec4 (arg 2), expected 'vec4 *' got 'nil'"},
        {"b=new('b') b._bool=0 return b._bool", "true"},
        {"u=new('u') u._string=string.rep('x',200) return #u._string", "127"},
        {"u._string=nil u.comment=nil return '<'..u._string..u.comment..'>'", "<>"},
        {"u.range.y=2 return u.range.y", "2"},
        {"l=new('l') for _,name in ipairs{'_bool','_int','_float','_string'} do l[name]=1 end"
         " l._vec4=Vec4:Set(1,1,1,1) return l._list:AddItem('kept','').name",
         "kept"},
        {"l._list=nil return", "1: This variable is immutable"},
    });
}

TEST_F(NodeTest, Lists) {
    run("list=a:AddPlug('',109).nodevalue._list A=list:AddItem('A','1') B=list:AddItem('B',nil)"
        " C=list:AddItem(nil,'3')");
    ExpectScripts({
        {"list:SetItemSelection(2) list:SetItemSelection(3) return list.item_selection", "2"},
        {"list:SetItemMask(5) list:SetItemMask(-1) return list.item_selection", "6"},
        {"list:SetItemMask(0) return list.item_selection", "0"},
        {"list:RemoveItem(A) and userdata_equals(list:GetItemAt(0),C)", "true"},
        {"A.name..A.value..list:GetItemIndex(A)", "A1-1"}, // it stays readable
        {"list:RemoveItemAt(2)", "false"},
        {"list:RemoveItemAt(-1) return", "[string \"test\"]:1: number must not be negative"},
        {"list:RemoveItem(nil) and list.item_count", "0"},
        {"for i=1,300 do last=list:AddItem('','') end return list.item_count..tostring(last)", "255nil"},
        {"nod:RemoveNodeBlock(a) return userdata_type(A)..userdata_type(list)", "nilnil"},
    });
}

TEST_F(NodeTest, GroupsAndComments) {
    run("one=nod:AddNodeGroup('one') two=nod:AddNodeGroup('two')");
    ExpectScripts({
        {"one:IsSelected() and one:AddNodeBlock(a) and one:AddNodeBlock(b) and one:AddNodeBlock(c)", "true"},
        {"one:AddNodeBlock(a)", "false"},
        {"two:AddNodeBlock(a) and a.group.name..one:GetNodeBlockAt(0).name", "twoc"},
        {"two:AddNodeBlock(nil)", "false"},
        {"two:AddNodeBlock(Script.New(nil):UseNodes(true):AddNodeBlock('',''))", "false"}, // of another tree
        {"a.flags=0 return two:IsSelected()", "false"},
        {"nod:RemoveNodeBlock(a) return two.nodeblock_count", "0"},
        {"one:RemoveNodeBlockAt(-1) and tostring(b.group)", "nil"},
        {"two.name='one' return two.name", "one0"},
        {"two.name='one' return two.name", "one1"}, // its own name counts as taken
        {"two.name=nil return two.name", "one1"},
        {"one.name='77' two.name='77' return two.name", "770"},
        {"nod:GetNodeGroup('77').name", "77"},
        {"two.color.x=3 two.color=nil return two.color.x", "3"},
        {"one:AddNodeBlock(b) return nod:RemoveNodeGroupAt(0) and tostring(b.group)", "nil"},
        {"userdata_type(one)..nod:GetNodeGroupIndex(two)", "nil0"},

        {"note=nod:AddComment(5,Vec4:Set(1,2,3,4)) return note.string..note.color.w..note.bounds.y", "512"},
        {"note.bounds.x=9 note.color.x=9 return note.bounds.x..note.color.x", "19"},
        {"nod:AddComment({},note.bounds) return",
         "[string \"test\"]:1: Wrong arguments for overloaded function 'NodeTree_AddComment'\n"
         "  Possible C/C++ prototypes are:\n"
         "    NodeTree::AddComment(char const *,vec4 const)\n"
         "    NodeTree::AddComment(char const *,vec4 const,vec4 const)\n"},
        {"nod:RemoveCommentAt(0) and userdata_type(note)", "nil"},
    });
}

// One value of each type, with texts that could end their line, and connections to a block of another tree.
TEST_F(NodeTest, GraphsAreSavedWithTheirOwners) {
    write("mover@7.scr", "Script.New('mover')");
    write("tool@8.utl", "Utility.New('tool')");
    write("paint@9.sha", "Shader.New('paint',1)");
    LibClose();
    open_project();
    run(R"(
        scr=Script.New(nil) away=scr:UseNodes(true):AddNodeBlock('','') away:AddPlug('in',102)
        owners={Lib:GetScript(7),Lib:GetUtility(8),Lib:GetShader(9)}
        odd='a"b\\c\n]=]'
        for _,owner in ipairs(owners) do
            local nod=owner:UseNodes(true)
            local one,two=nod:AddNodeBlock(odd,odd),nod:AddNodeBlock('math','two')
            one.location=Vec3:Set(1,2,3) one.line_number=4 one.dna=5 one.flags=0
            for letter in ('bifpvcsulm'):gmatch('.') do
                local value=one:AddInput(letter,letter:byte()).nodevalue
                value._bool=true value._int=-7 value._float=1.5 value._string=odd
                value._vec2=Vec2:Set(1,2) value._vec3=Vec3:Set(1,2,3) value._vec4=Vec4:Set(1,2,3,4)
                if letter=='i' then value._int=-7 value.comment=odd value.range=Vec2:Set(0,1) end
                if letter=='b' then value._bool=true end
                if letter=='f' then value._float=1.5 end
                if letter=='s' or letter=='u' then value._string=odd end
                if letter=='p' then value._vec2=Vec2:Set(1,2) end
                if letter=='v' then value._vec3=Vec3:Set(1,2,3) end
                if value._list then
                    value._list:AddItem(odd,odd) value._list:AddItem('x','y') value._list:AddItem('z','')
                    value._list:SetItemSelection(2)
                    if letter=='m' then value._list:SetItemMask(0) value._list:SetItemMask(6) end
                end
            end
            one:AddOutput('out',102).var_index=3
            two:AddPlug('in',102) two:AddPlug('more',102) two:AddLink(odd)
            one:ConnectOutput('out',two,'in') one:ConnectOutput('out',two,'more')
            one:ConnectOutput('out',away,'in') two:ConnectLink(odd,one)
            local group=nod:AddNodeGroup(odd)
            group.color=Vec4:Set(1,0,0,1) group:AddNodeBlock(one)
            nod:AddComment(odd,Vec4:Set(1,2,3,4))
        end)");
    ASSERT_EQ(run("result=Lib:Save()"), "true");
    std::string saved[] = {read("mover@7.scr"), read("tool@8.utl"), read("paint@9.sha")};
    LibClose();
    ASSERT_EQ(LibOpen(".", 0), kLibOpened);
    for (const char *owner : {"Lib:GetScript(7)", "Lib:GetUtility(8)", "Lib:GetShader(9)"}) {
        run("nod=" + std::string(owner) + ".nodetree one=nod:GetNodeBlockAt(0) two=nod:GetNodeBlockAt(1)");
        ExpectScripts({
            {"one.name==odd and one.catalog==odd and two.catalog=='math'", "true"},
            {"one.location.z..one.line_number..one.dna..one.flags..two.flags", "34501"},
            {"one.nodeinput_count..two.nodeplug_count..two.nodelink_count", "1021"},
            {"nod:GetNodeGroup(odd).color.x..tostring(userdata_equals(one.group,nod:GetNodeGroupAt(0)))",
             "1true"},
            {"nod:GetCommentAt(0).string==odd", "true"},
            {"two:DisconnectLink(odd) and one:DisconnectOutput('out') and two:DisconnectPlug('more')",
             "false"},
        });
    }
    EXPECT_THAT(log(), testing::Not(testing::HasSubstr(">>")));
    // Once more, what was loaded is written the same.
    LibClose();
    ASSERT_EQ(LibOpen(".", 0), kLibOpened);
    EXPECT_EQ(WrittenText([](LuaText *text) { ScriptWriteLua(LibGetScript("mover"), text); }), saved[0]);
    EXPECT_THAT(saved[1],
                testing::HasSubstr("\nlocal nod=utl:UseNodes(true)\nlocal blk=nod:AddNodeBlock(\""));
    EXPECT_THAT(saved[1],
                testing::HasSubstr("blk.flags=1\nblk.location=Vec3:Set(0.000000,0.000000,0.000000)\n"
                                   "blk.line_number=0\nblk.dna=0\nblk:AddLink("));
    EXPECT_THAT(saved[1], testing::HasSubstr("val._list:SetItemSelection(2)\n"));
    EXPECT_THAT(saved[1], testing::HasSubstr("val._list:SetItemMask(6)\n"));
}

// Their text goes on in further functions, since one has no room for all values.
TEST_F(NodeTest, LargeGraphsLoadAgain) {
    run("nod:Clear() for i=1,80 do local list=nod:AddNodeBlock('',''):AddPlug('in',108).nodevalue._list"
        " for j=1,255 do list:AddItem(i..' '..j,i..':'..j) end end nod:GetNodeBlockAt(79):AddOutput('out',102)"
        " nod:GetNodeBlockAt(79):ConnectOutput('out',nod:GetNodeBlockAt(79),'in')");
    std::string text =
        WrittenText([](LuaText *out) { NodeTreeWriteLua(*global<Script>("scr")->nodetree, "scr", out); });
    EXPECT_THAT(text, testing::HasSubstr("function()"));
    run("scr:UseNodes(false)");
    EXPECT_EQ(run(text + "\nresult=scr.nodetree:GetNodeBlockAt(79):DisconnectPlug('in')"), "true");
}

TEST_F(NodeTest, LinksToLaterRootsAreSaved) {
    run("a:AddLink('next') a:ConnectLink('next',b) b.flags=3");
    std::string text =
        WrittenText([](LuaText *out) { NodeTreeWriteLua(*global<Script>("scr")->nodetree, "scr", out); });
    run("scr:UseNodes(false)");
    EXPECT_EQ(run(text + "\nresult=nod:GetNodeBlockAt(1).flags"), "3");
    EXPECT_EQ(run("result=scr.nodetree:GetNodeBlockAt(0):DisconnectLink('next')"), "true");
}

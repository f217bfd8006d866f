#include "objs/camera/tuvo_camera.h"
#include "tests/object_fixture.h"

TEST_F(ObjectTest, IsBornWithItsKindsRecord) {
    Object *lens = SceneAddObject(&scene, "Lens@1234", ObjectType::kCamera, kOrthographic);
    EXPECT_STREQ(lens->name, "Lens");
    EXPECT_EQ(lens->uid, 1234u);
    EXPECT_EQ(lens->data.subkind, kOrthographic);
    ASSERT_TRUE(ObjectGetData<Camera>(lens));
    EXPECT_EQ(ObjectGetData<Camera>(lens)->object, lens);
    EXPECT_EQ(lens->bounds.clip_precision, kLow);
    EXPECT_EQ(SceneAddObject(&scene, nullptr, ObjectType::kText, 3)->bounds.clip_precision, kMedium);

    Object *unknown = SceneAddObject(&scene, "a name of more than thirty-one letters", ObjectType(12345), 5);
    EXPECT_EQ(unknown->data.type, ObjectType::kEmpty);
    EXPECT_EQ(unknown->data.subkind, 0);
    EXPECT_EQ(unknown->data.record, unknown);
    EXPECT_STREQ(unknown->name, "a name of more than thirty-one ");
}

TEST_F(ObjectTest, IsRenamedToAFreeName) {
    Object *box = add("Box");
    add("Crate");
    add("Crate0");
    for (auto [wanted, given] : std::vector<std::pair<const char *, const char *>>{
             {nullptr, "Box"}, {"Box", "Box"}, {"Crate", "Crate1"}, {"Lamp", "Lamp"}}) {
        ObjectRename(box, wanted);
        EXPECT_STREQ(box->name, given);
        EXPECT_EQ(SceneGetObject(scene, given), box);
    }
}

TEST_F(ObjectTest, SeveralMayBeCalledByTheSameNumber) {
    Object *first = add("a"), *second = add("b");
    ObjectRename(first, "5");
    ObjectRename(second, "5");
    EXPECT_STREQ(second->name, "5");
}

TEST_F(ObjectTest, TreesKeepTheirShape) {
    Object *a = add("a"), *b = add("b", a), *c = add("c", a), *d = add("d", a);
    EXPECT_EQ(names(a->attachments), "bcd");
    EXPECT_FALSE(ObjectAttach(a, a));
    EXPECT_FALSE(ObjectAttach(a, b));
    EXPECT_TRUE(ObjectDetach(b));
    EXPECT_EQ(names(a->attachments), "dc");
    EXPECT_FALSE(ObjectDetach(b));
    EXPECT_TRUE(ObjectAttach(d, c));
    EXPECT_TRUE(ObjectAttach(b, c));
    EXPECT_EQ(names(a->attachments) + names(c->attachments), "cdb");
    EXPECT_TRUE(ObjectDetectRootLoop(b, a));
    EXPECT_FALSE(ObjectDetectRootLoop(a, b));
}

TEST_F(ObjectTest, AttachingAndDetachingKeepThePlaceInTheWorld) {
    Object *parent = add("parent"), *child = add("child");
    parent->transform.rotation.z = 90;
    move(parent, {1, 2, 3});
    move(child, {5, 5, 5});
    ObjectUpdate(parent, true);
    ObjectUpdate(child, true);
    for (bool attached : {true, false}) {
        EXPECT_TRUE(attached ? ObjectAttach(child, parent) : ObjectDetach(child));
        ObjectUpdate(attached ? parent : child, true);
        EXPECT_LT(VecDistance(mat4_get_loc(child->model_matrix), {5, 5, 5}), 1e-4f);
    }
    EXPECT_EQ(child->transform.location, (vec3{5, 5, 5}));

    // Also where its parent has just brought it, though it is handed on twice.
    EXPECT_TRUE(ObjectAttach(child, parent));
    move(parent, {2, 2, 3});
    EXPECT_TRUE(ObjectAttach(child, add("other")));
    EXPECT_TRUE(ObjectDetach(child));
    EXPECT_LT(VecDistance(mat4_get_loc(child->transform.basis_matrix), {6, 5, 5}), 1e-4f);
    move(parent, {1, 2, 3});
    move(child, {5, 5, 5});
    ObjectUpdate(parent, true);
    ObjectUpdate(child, true);

    // What is hidden goes along, and is put down where it is now.
    EXPECT_TRUE(ObjectAttach(child, parent));
    child->flags &= ~kObjectVisible;
    for (vec3 place : {vec3{1, 2, 3}, {11, 2, 3}}) {
        move(parent, place);
        UpdatePass().update(scene.objects);
    }
    child->flags |= kObjectVisible;
    EXPECT_TRUE(ObjectDetach(child));
    EXPECT_LT(VecDistance(mat4_get_loc(child->transform.basis_matrix), {15, 5, 5}), 1e-4f);

    // What is sticky stays where it is, though its parent is about to go.
    EXPECT_TRUE(ObjectAttach(child, parent));
    ObjectUpdate(parent, true);
    child->flags |= kObjectSticky;
    move(parent, {1, 2, 3});
    EXPECT_TRUE(ObjectDetach(child));
    EXPECT_LT(VecDistance(mat4_get_loc(child->transform.basis_matrix), {15, 5, 5}), 1e-4f);
    child->flags &= ~kObjectSticky;

    parent->transform.scale = {};
    ObjectUpdateBasis(parent);
    ObjectUpdate(parent, true);
    EXPECT_TRUE(ObjectAttach(child, parent));
    EXPECT_EQ(child->transform.basis_matrix, child->model_matrix);
}

// A bus hears of its update before those that it carries have followed it.
TEST_F(ObjectTest, WhoGetsOffIsWhereTheParentIsNow) {
    Object *bus = add("bus"), *man = add("man", bus), *seat = add("seat", bus);
    listen(bus);
    auto ride = [&](float x, const std::string &script) {
        scripts[kOnUpdate] = "scn:GetObject('man'):" + script;
        move(bus, {x, 0, 0});
        ObjectUpdate(bus, true);
        scripts.clear();
        ObjectUpdate(man, true);
        return man->model_matrix.r3.x;
    };
    ObjectUpdate(bus, true);
    EXPECT_EQ(ride(100, "Attach(scn:GetObject('seat'),nil)"), 100);
    EXPECT_EQ(man->root, seat);
    EXPECT_EQ(ride(200, "Detach()"), 200);

    // Who gets off and on again between two updates rides on as before.
    ObjectAttach(man, bus);
    move(bus, {300, 0, 0});
    ObjectDetach(man);
    ObjectAttach(man, bus);
    ObjectUpdate(bus, true);
    EXPECT_EQ(man->model_matrix.r3.x, 300);
}

TEST_F(ObjectTest, FreeingTakesTheChildrenAlongFromTheLastOn) {
    Object *a = add("a"), *b = add("b", a), *c = add("c", a), *d = add("d", c), *held = add("held", a);
    for (Object *object : {a, b, c, d, held}) listen(object);
    held->flags |= kObjectHeld;
    RefOf<Object> child = d;
    RefOf<vec3> part = &a->transform.location;
    EXPECT_EQ(ObjectFree(held), held);
    EXPECT_EQ(ObjectFree(a), nullptr);
    EXPECT_EQ(take_heard(), "Destroy a Destroy c Destroy d Destroy b ");
    EXPECT_EQ(child, nullptr);
    EXPECT_EQ(part, nullptr);
    ASSERT_EQ(scene.objects.count, 1u);
    EXPECT_EQ(held->root, nullptr);
}

TEST_F(ObjectTest, ScriptsMayFreeObjectsInTheMiddleOfAnything) {
    Object *a = add("a"), *b = add("b", a), *c = add("c", b);
    add("d", a);
    for (Object *object : {a, b, c}) listen(object);
    ObjectUpdate(a, true);
    take_heard();

    // The last event asks once more, for itself and for the parent that is about to free it anyway.
    scripts[kOnDestroy] = "if this.root then this.root:RemoveAttachment(this) end "
                          "if this.name=='c' then scn:GetObject('a'):RemoveAttachment(nil) end";
    scripts[kOnUpdate] = "if this.name=='b' then this.root:RemoveAttachment(this) end";
    ObjectUpdate(a, true);
    EXPECT_EQ(take_heard(), "Update a Update b Destroy b Destroy c ");
    EXPECT_EQ(scene.objects.count, 1u);
    EXPECT_EQ(a->attachments.count, 0);
}

TEST_F(ObjectTest, AChildsLastEventFindsItsParentWhole) {
    Object *parent = add("parent");
    listen(add("child", parent));
    scripts[kOnDestroy] = "kept=this.root kept:AddEmpty('late') kept:AddVariable('v',105) kept.name='last'";
    ObjectFree(parent);
    EXPECT_EQ(scene.objects.count, 0u);
    EXPECT_EQ(run("tostring(userdata_type(kept))"), "nil");
}

TEST_F(ObjectTest, ANewChildStaysAloneWhenItsParentGoesMeanwhile) {
    Object *house = add("house"), *room = add("room", house);
    auto clear_house = [] { ObjectRemoveAttachment(current->scene.objects[0], nullptr); };
    ListAdd(&scene.handler.callbacks, new EventCallback{kOnAdd, clear_house});
    Object *chair = ObjectAddAttachment(room, "chair", ObjectType::kEmpty, 0);
    EXPECT_EQ(chair->root, nullptr);
    EXPECT_EQ(scene.objects.count, 2u);
}

static int answers;
static void answer_the_end() {
    if (++answers == 1000) return;
    Object *late = ObjectAddAttachment(app_event.object->root, "late", ObjectType::kEmpty, 0);
    ListAdd(&late->handler.callbacks, new EventCallback{kOnDestroy, answer_the_end});
}

TEST_F(ObjectTest, EndsThoughEachChildIsAnsweredByAnother) {
    answers = 0;
    Object *parent = add("parent");
    ListAdd(&add("child", parent)->handler.callbacks, new EventCallback{kOnDestroy, answer_the_end});
    ObjectFree(parent);
    EXPECT_EQ(answers, 1);
    EXPECT_EQ(scene.objects.count, 0u);
}

TEST_F(ObjectTest, MovesAloneToAnotherScene) {
    Object *a = add("a"), *b = add("b", a), *c = add("c");
    EXPECT_FALSE(ObjectMoveToScene(a, &other));
    EXPECT_FALSE(ObjectMoveToScene(b, &other));
    EXPECT_FALSE(ObjectMoveToScene(c, nullptr));
    uint32_t revisions = scene.revision + other.revision;
    EXPECT_TRUE(ObjectMoveToScene(c, &other));
    EXPECT_EQ(c->scene, &other);
    EXPECT_EQ(SceneGetObject(scene, "c"), nullptr);
    EXPECT_EQ(SceneGetObject(other, "c"), c);
    EXPECT_EQ(scene.revision + other.revision, revisions + 2);
    EXPECT_TRUE(ObjectMoveToScene(c, &scene));
    EXPECT_TRUE(ObjectMoveToScene(c, &scene));
    EXPECT_EQ(scene.objects[2], c);
    EXPECT_EQ(scene.objects.count, 3u);
}

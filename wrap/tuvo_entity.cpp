#include "objs/scene/tuvo_entity.h"
#include "objs/bind/tuvo_bind.h"

static const ScriptMember kEntity[] = {
    reference("asset", &Entity::asset),
    view("object", &Entity::object, kReadOnly),
    method("SetThumbnail", EntitySetThumbnail)
        .expects(",unsigned short const,unsigned short const,unsigned short const"),
};

static const ScriptClass kClasses[] = {script_class<Entity>("Entity", kEntity)};
static const ScriptMember kFunctions[] = {method("New", EntityNew)};

extern const ScriptModule kEntityModule = {.name = "Entity", .classes = kClasses, .functions = kFunctions};

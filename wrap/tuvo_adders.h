// The methods that make an object of one kind, AddCamera and so on, for whatever owns objects:
//     static const std::vector<ScriptMember> kScene = ObjectAdders<SceneAddObject>::add_methods({
//         the class's own rows });
#pragma once

#include "objs/bind/tuvo_bind.h"
#include "objs/object/tuvo_object.h"

template <auto Add> struct ObjectAdders;
template <class Owner, Object *(*Add)(Owner *, const char *, ObjectType, int)> struct ObjectAdders<Add> {
    template <class Record> static Record *add(Owner *owner, const char *name) {
        return add_typed<Record>(owner, name, -1);
    }
    template <class Record> static Record *add_typed(Owner *owner, const char *name, int subkind) {
        return ObjectGetData<Record>(Add(owner, name, object_type<Record>, subkind));
    }

    static std::vector<ScriptMember> add_methods(std::vector<ScriptMember> rows) {
        rows.insert(rows.end(),
                    {
                        method("AddEmpty", add<Object>),
                        method("AddCamera", add_typed<Camera>).expects(",LensType const"),
                        method("AddStaticMesh", add<StaticMesh>),
                        method("AddDynamicMesh", add<DynamicMesh>),
                        method("AddSkeletalMesh", add<SkeletalMesh>),
                        method("AddSoundSource", add_typed<SoundSource>).expects(",SpeakerType const"),
                        method("AddLightSource", add_typed<LightSource>).expects(",LightType const"),
                        method("AddOccluder", add<Occluder>),
                        method("AddText", add<Text>),
                        method("AddParticleSystem", add_typed<ParticleSystem>).expects(",SystemType const"),
                        method("AddEnergyField", add_typed<EnergyField>).expects(",FieldType const"),
                        method("AddRoute", add<Route>),
                        method("AddRay", add_typed<Ray>).expects(",RayType const"),
                        method("AddProbe", add_typed<Probe>).expects(",ProbeType const"),
                    });
        return rows;
    }
};

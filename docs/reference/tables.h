// The script tables in a maker's words.
#pragma once

#include "objs/bind/tuvo_bind.h"

#include <string>
#include <vector>

// Constants are written ParticleEmitter.EmissionType.kSphere.
struct Group {
    const ScriptModule *module;
    const ScriptGroup *group;

    explicit operator bool() const { return group; }
    bool adds() const { return group && group->name[1] == 'f'; } // a mask's bits
};

struct Type {
    std::string name; // "number", "LightSource", "table of Object"; empty for nothing
    const ScriptType *record = nullptr;
    Group group = {};
};

struct Parameter {
    std::string name;
    Type type;
};

struct Function {
    const ScriptMember *row;
    std::vector<Parameter> parameters;
    Type result;
    std::string comment;
};

struct Member {
    const ScriptMember *row;
    Type type;
    bool is_written;
    bool adds; // a mask: a positive number sets its bits, a negative one clears them, 0 clears all
    std::string comment;
};

struct Class {
    const ScriptModule *module;
    const ScriptClass *info;
    std::string name;   // as scripts see it: "App" of _App
    std::string record; // in C++
    std::string folder; // of objs/, that it comes from
    std::string comment;
    bool is_variable; // its name is a value that scripts can use
    std::vector<Member> members;
    std::vector<Function> methods;
};

struct Tables {
    std::vector<Class> classes;
    std::vector<std::pair<const ScriptModule *, std::vector<Function>>> functions;
    std::vector<std::string> faults; // what the source doesn't tell
};

Tables TablesRead();

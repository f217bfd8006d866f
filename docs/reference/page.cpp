#include "docs/reference/page.h"

#include "docs/reference/source.h"
#include "objs/base/tuvo_event.h"
#include "objs/lvm/tuvo_lvm.h"
#include "wrap/tuvo_modules.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <set>

// The folders of objs/ in the order in which makers meet them.
static const struct Chapter {
    const char *title;
    std::vector<std::string> folders;
} kChapters[] = {
    {"The App, its library and input", {"app", "lib", "base"}},
    {"Scenes and objects", {"object", "scene"}},
    {"Cameras, lights and layers", {"camera"}},
    {"Shapes and texts", {"mesh"}},
    {"Materials and shaders", {"material"}},
    {"Pictures, fonts and films", {"texture"}},
    {"Bodies", {"physics"}},
    {"What breaks", {"fracture"}},
    {"Sounds", {"sound"}},
    {"Particles", {"particle"}},
    {"Actions, controllers and sequences", {"animation"}},
    {"Curves", {"curve"}},
    {"Skeletons", {"skeleton"}},
    {"Constraints", {"constraint"}},
    {"Sensors, regions and rays", {"sensor"}},
    {"Walkers' ways", {"navigation"}},
    {"Scripts", {"lvm"}},
    {"Values and mathematics", {"math"}},
    {"OpenGL", {"gfx"}},
    {"For tools: debug drawing, code as nodes", {"debug", "node"}},
};

static const char kIntroduction[] = R"(# Reference

All names that scripts see. `build/reference` writes this page out of the engine's tables; the index at its end says where a name belongs.

- `name  type  value` is a member and the value that a new record has. What is read only is set by the methods behind "by", or by the engine alone.
- `:AddRenderLayer(name: string, mask: number) → RenderLayer` is called with a colon, `scene:AddRenderLayer("all", 1)`, `Mesh.New(name: string)` with a dot. A name may say the uid too, "lamp@12"; a `key` is either of them. An argument called `_` counts for nothing. Where there is no record, `nil` stands for it.
- Each look at a thing gives another value, so `==` never holds between two. `userdata_equals(a, b)` says whether they are the same thing. `userdata_type(a)` gives its type, and "nil" once the thing is gone.
- Constants are written with all that stands in front of them: `light.falloff = LightSource.FalloffType.kQuadratic`.
- **Masks add.** Writing a positive number to a member marked "mask" sets its bits and leaves the others, a negative one clears them, 0 clears all. So `object.renderlayer_mask = 4` puts an object into one more layer, and `-4` takes it out. Constants that begin with `f` are such bits; `fStaticMesh + fText` is both.
- "For tools" marks what editors use. It does nothing while a game plays.
- Angles are degrees, colours go from 0 to 1.
)";

static std::string group_path(const Group &group) {
    return std::string(group.module->name) + '.' + group.group->variable;
}

// Within its module a group needs no more than its name.
static std::string type_text(const Type &type, const ScriptModule *module) {
    if (!type.group) return type.name;
    return type.group.module == module ? type.group.group->variable : group_path(type.group);
}

static std::string function_text(const Function &function, const ScriptModule *module) {
    std::string text = std::string(function.row->name) + '(';
    const auto &parameters = function.parameters;
    for (size_t i = 0; i < parameters.size();) {
        std::string type = type_text(parameters[i].type, module);
        size_t end = i + 1;
        while (end < parameters.size() && type_text(parameters[end].type, module) == type) ++end;
        text += i ? ", " : "";
        if (end - i > 8) {
            text += parameters[i].name + " ... " + parameters[end - 1].name;
        } else {
            for (size_t name = i; name < end; ++name) text += (name > i ? ", " : "") + parameters[name].name;
        }
        text += ": " + type;
        i = end;
    }
    return text + ')' + (function.result.name.empty() ? "" : " → " + type_text(function.result, module));
}

// "Mesh.". Of all functions only Socket's is called on its module.
static std::string prefix_of(const ScriptModule *module) {
    return module->name + std::string(module->name == std::string_view("Socket") ? ":" : ".");
}

// "AddLightSource(name, light_type)"
static std::string call_text(const Function &function) {
    std::string text = std::string(function.row->name) + '(';
    for (const Parameter &parameter : function.parameters)
        text += (text.ends_with('(') ? "" : ", ") + parameter.name;
    return text + ')';
}

static bool is_maker(const Function &function) {
    for (const char *word : {"Add", "New", "Create", "Use"}) {
        if (!strncmp(function.row->name, word, strlen(word))) return true;
    }
    return false;
}

// What gives a record of the class: what makes one, or else where there is one.
static std::string givers(const Tables &tables, const Class &wanted) {
    std::vector<std::string> makers, members, getters;
    auto add = [](std::vector<std::string> *list, const std::string &text) {
        if (std::find(list->begin(), list->end(), text) == list->end()) list->push_back(text);
    };
    for (const auto &[module, functions] : tables.functions) {
        for (const Function &function : functions) {
            if (function.result.record == wanted.info->type)
                add(is_maker(function) ? &makers : &getters, prefix_of(module) + call_text(function));
        }
    }
    for (const Class &owner : tables.classes) {
        for (const Member &member : owner.members) {
            if (member.type.record == wanted.info->type) add(&members, owner.name + '.' + member.row->name);
        }
        for (const Function &function : owner.methods) {
            if (function.result.record == wanted.info->type && &owner != &wanted)
                add(is_maker(function) ? &makers : &getters, owner.name + ':' + call_text(function));
        }
    }
    std::vector<std::string> &best = !makers.empty() ? makers : !members.empty() ? members : getters;
    if (best.size() > 4) best.resize(4);
    std::string text;
    for (const std::string &giver : best) text += (text.empty() ? "From `" : ", `") + giver + '`';
    return text.empty() ? "" : text + ".";
}

struct Line {
    std::string name, type, value, remark, comment;
};

static size_t width_of(std::string_view text) {
    return size_t(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

static void pad(std::string *text, size_t width) {
    size_t length = width_of(*text);
    text->append(width > length ? width - length : 0, ' ');
}

// Behind the line when there is room for it, below it otherwise.
static void add_line(std::string *text, std::string line, const std::string &comment) {
    static constexpr size_t kWidth = 120;
    if (!line.ends_with("  ")) line += "  ";
    if (!comment.empty() && width_of(line) + width_of(comment) <= kWidth) {
        *text += line + comment + '\n';
        return;
    }
    line.erase(line.find_last_not_of(' ') + 1);
    *text += line + '\n';
    std::string row;
    for (size_t start = 0; start < comment.size();) {
        size_t end = std::min(comment.find(' ', start), comment.size());
        if (!row.empty() && width_of(row) + 1 + end - start > kWidth) {
            *text += row + '\n';
            row.clear();
        }
        row += (row.empty() ? "        " : " ") + comment.substr(start, end - start);
        start = end + 1;
    }
    if (!row.empty()) *text += row + '\n';
}

// In columns; long entries don't widen them.
static std::string lines_text(const std::vector<Line> &lines) {
    size_t name = 0, type = 0, value = 0, remark = 0;
    for (const Line &line : lines) {
        name = std::max(name, std::min<size_t>(line.name.size(), 28));
        type = std::max(type, std::min<size_t>(line.type.size(), 30));
        value = std::max(value, std::min<size_t>(line.value.size(), 16));
        remark = std::max(remark, std::min<size_t>(line.remark.size(), 9));
    }
    std::string text;
    for (const Line &line : lines) {
        std::string row = line.name;
        pad(&row, name);
        row += "  " + line.type;
        pad(&row, name + 2 + type);
        row += "  " + line.value;
        pad(&row, name + 2 + type + 2 + value);
        row += "  " + line.remark;
        bool repeats = &line != lines.data() && (&line)[-1].comment == line.comment;
        if (remark) pad(&row, name + 2 + type + 2 + value + 2 + remark + 2);
        add_line(&text, row, repeats ? "" : line.comment);
    }
    return text;
}

// The methods that take an argument of the member's name.
static std::string setters_of(const Class &owner, const Member &member) {
    std::string setters;
    for (const Function &function : owner.methods) {
        if (strncmp(function.row->name, "Set", 3) && strncmp(function.row->name, "Build", 5)) continue;
        for (const Parameter &parameter : function.parameters) {
            if (parameter.name == member.row->name && parameter.name != "value")
                setters += (setters.empty() ? "" : ", ") + std::string(function.row->name);
        }
    }
    return setters;
}

// "kLamp", or "fMeshes + fText" for bits.
static std::string constant_name(const Group &group, const std::string &value) {
    std::string sum;
    int32_t left = atoi(value.c_str());
    for (const ScriptConstant &constant : group.group->constants) {
        if (std::to_string(constant.value) == value) return constant.name;
        if (!group.adds() || !constant.value || (left & constant.value) != constant.value) continue;
        left -= constant.value;
        sum += (sum.empty() ? "" : " + ") + std::string(constant.name);
    }
    return left || sum.empty() ? value : sum;
}

static Line member_line(const Class &owner, const Member &member, const FirstValues &first) {
    Line line = {member.row->name, type_text(member.type, owner.module), "", "", member.comment};
    std::string setters = member.is_written ? "" : setters_of(owner, member);
    auto value = first.values.find({owner.info->type, member.row->name});
    if ((member.is_written || !setters.empty()) && value != first.values.end()) line.value = value->second;
    if (line.name == "name") line.value = ""; // the one that was given
    if (member.type.group) line.value = constant_name(member.type.group, line.value);
    if (!member.is_written) line.remark = setters.empty() ? "read only" : "by " + setters;
    if (member.adds && member.is_written) line.remark = "mask";
    return line;
}

static bool uses(const Class &owner, const ScriptGroup &group) {
    auto is_it = [&](const Type &type) { return type.group.group == &group; };
    for (const Member &member : owner.members) {
        if (is_it(member.type)) return true;
    }
    for (const Function &function : owner.methods) {
        for (const Parameter &parameter : function.parameters) {
            if (is_it(parameter.type)) return true;
        }
    }
    return false;
}

// The class of the module beside which its constants stand: the first that takes them.
static const Class *home_of(const Tables &tables, const ScriptModule *module, const ScriptGroup &group) {
    const Class *home = nullptr;
    for (const Class &owner : tables.classes) {
        if (owner.module != module) continue;
        if (uses(owner, group)) return &owner;
        if (!home || owner.name == module->name) home = &owner;
    }
    return home;
}

// Kinds of assets have the number that the ending of their files spells: ".scn".
static std::string constant_comment(const ScriptGroup &group, const ScriptConstant &constant) {
    std::string_view letters(reinterpret_cast<const char *>(&constant.value), sizeof constant.value);
    if (letters[0] == '.' && letters[3]) return std::string(letters);
    bool has_chapter = group.name == std::string_view("_kEventType");
    return has_chapter ? "" : SourceEnumeratorComment(constant.name);
}

static std::string groups_text(const Tables &tables, const Class &owner) {
    std::string text;
    for (const ScriptGroup &group : owner.module->groups) {
        if (home_of(tables, owner.module, group) != &owner) continue;
        text += "\n`" + group_path({owner.module, &group}) + '`' +
                (group.name[1] == 'f' ? ", which add" : "") + ": ";
        for (const ScriptConstant &constant : group.constants) {
            if (&constant != group.constants.data()) text += ", ";
            text += constant.name;
            std::string comment = constant_comment(group, constant);
            if (!comment.empty()) text += " (" + comment + ')';
        }
        text += '\n';
    }
    return text;
}

struct Event {
    std::string name, comment;
    std::vector<std::string> hearers;
};

// "Object: it is about to end. ParticleEmitter: particles have ended."
static std::vector<Event> read_events() {
    std::vector<Event> events;
    for (int i = 0; i < kOnIgnoreNotResponding; ++i) {
        std::string_view chunk = lvm_event_chunks[i].text;
        Event event = {std::string(chunk.substr(0, chunk.find('('))), "", {}};
        event.comment = SourceEnumeratorComment('k' + event.name);
        for (size_t start = 0; start < event.comment.size();) {
            size_t end = std::min(event.comment.find(". ", start), event.comment.size());
            std::string sentence = event.comment.substr(start, end - start);
            for (size_t at = 0, colon = sentence.find(':'); colon != sentence.npos && at < colon;) {
                size_t next = std::min(sentence.find(", ", at), colon);
                event.hearers.push_back(sentence.substr(at, next - at));
                at = next + 2;
            }
            start = end + 2;
        }
        events.push_back(event);
    }
    return events;
}

static std::string events_text(const std::vector<Event> &events) {
    std::string text =
        "\n## Events\n\nA script is told of an event by its function of that name. There `this` is what the event is about, and `event` an `AppEvent` with the rest.\n\n```\n";
    for (const Event &event : events) {
        std::string line = event.name;
        pad(&line, 18);
        add_line(&text, line, event.comment);
    }
    return text + "```\n";
}

static std::string heard_events(const std::vector<Event> &events, const Class &owner) {
    std::string text;
    for (const Event &event : events) {
        if (std::find(event.hearers.begin(), event.hearers.end(), owner.name) != event.hearers.end())
            text += (text.empty() ? "Hears " : ", ") + event.name;
    }
    return text.empty() ? "" : text + ".";
}

// What follows them is for those who work on the record.
static std::string first_sentences(const std::string &comment) {
    size_t end = comment.find(". ");
    if (end != comment.npos) end = comment.find(". ", end + 1);
    return comment.substr(0, end == comment.npos ? end : end + 1);
}

static char lower(char c) { return char(tolower(c)); }

// Vec3 computes with vec3: the two are one section.
static const Class *companion_of(const Tables &tables, const Class &value) {
    for (const Class &owner : tables.classes) {
        bool is_same = std::equal(owner.name.begin(), owner.name.end(), value.name.begin(), value.name.end(),
                                  [](char a, char b) { return lower(a) == lower(b); });
        if (is_same && &owner != &value) return &owner;
    }
    return nullptr;
}

// What several methods have in common is said with the first.
static std::string methods_text(const Class &owner, const std::string &receiver) {
    std::string text;
    std::set<std::string> said;
    for (const Function &function : owner.methods) {
        std::string comment = said.insert(function.comment).second ? function.comment : "";
        add_line(&text, receiver + ':' + function_text(function, owner.module), comment);
    }
    return text;
}

static std::string class_text(const Tables &tables, const Class &owner, const FirstValues &first,
                              const std::vector<Event> &events) {
    const Class *companion = companion_of(tables, owner);
    if (companion && owner.is_variable) return "";
    std::string text = "\n### " + owner.name + "\n";
    for (const std::string &paragraph :
         {first_sentences(owner.comment), owner.is_variable || companion ? "" : givers(tables, owner),
          heard_events(events, owner)}) {
        if (!paragraph.empty()) text += '\n' + paragraph + '\n';
    }
    std::vector<Line> members;
    for (const Member &member : owner.members) members.push_back(member_line(owner, member, first));
    std::string body = lines_text(members) + methods_text(owner, "");
    if (companion) body += methods_text(*companion, companion->name);
    for (const auto &[module, functions] : tables.functions) {
        if (module != owner.module || owner.name != module->name) continue;
        for (const Function &function : functions)
            add_line(&body, prefix_of(module) + function_text(function, module), function.comment);
    }
    return text + "\n```\n" + body + "```\n" + groups_text(tables, owner);
}

// Every name with the classes and groups that have it.
static std::string index_text(const Tables &tables) {
    std::map<std::string, std::set<std::string>> names;
    for (const Class &owner : tables.classes) {
        names[owner.name];
        for (const Member &member : owner.members) names[member.row->name].insert(owner.name);
        for (const Function &function : owner.methods) names[function.row->name].insert(owner.name);
    }
    for (const auto &[module, functions] : tables.functions) {
        for (const Function &function : functions) names[function.row->name].insert(module->name);
    }
    for (const ScriptModule *module : ScriptModules()) {
        for (const ScriptGroup &group : module->groups) {
            for (const ScriptConstant &constant : group.constants)
                names[constant.name].insert(group_path({module, &group}));
        }
    }
    std::vector<std::pair<std::string, std::set<std::string>>> sorted(names.begin(), names.end());
    std::stable_sort(sorted.begin(), sorted.end(), [](const auto &a, const auto &b) {
        return std::lexicographical_compare(a.first.begin(), a.first.end(), b.first.begin(), b.first.end(),
                                            [](char a, char b) { return lower(a) < lower(b); });
    });
    std::string text = "\n## Index\n\n```\n";
    for (const auto &[name, places] : sorted) {
        std::string list;
        for (const std::string &place : places) list += (list.empty() ? "" : ", ") + place;
        add_line(&text, name, list);
    }
    return text + "```\n";
}

// As Markdown names the place of a heading.
static std::string link_to(const std::string &title) {
    std::string place;
    for (char c : title) {
        if (isalnum(uint8_t(c)) || c == ' ') place += c == ' ' ? '-' : lower(c);
    }
    return '[' + title + "](#" + place + ')';
}

static std::string contents_text() {
    std::string text = "\n" + link_to("Events");
    for (const Chapter &chapter : kChapters) text += " · " + link_to(chapter.title);
    return text + " · " + link_to("Index") + '\n';
}

std::string PageWrite(const Tables &tables, const FirstValues &first) {
    std::vector<Event> events = read_events();
    std::string text = kIntroduction + contents_text() + events_text(events);
    for (const Chapter &chapter : kChapters) {
        text += "\n## " + std::string(chapter.title) + '\n';
        for (const Class &owner : tables.classes) {
            if (std::find(chapter.folders.begin(), chapter.folders.end(), owner.folder) !=
                chapter.folders.end())
                text += class_text(tables, owner, first, events);
        }
    }
    return text + index_text(tables);
}

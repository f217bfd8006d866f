#include "objs/animation/tuvo_sequence.h"
#include "objs/bind/tuvo_bind.h"
#include "wrap/tuvo_comments.h"

#include <algorithm>

using Folders = Listed<&Sequence::stripfolders>;
using Groups = Listed<&StripFolder::stripgroups>;
using Sections = Listed<&StripFolder::stripsections>;
using Strips = Listed<&StripSection::strips>;

template <class Record> static const char *get_name(Record *record) { return record->name; }
static int get_state(Sequence *sequence) { return sequence->state; }

static const ScriptMember kSequence[] = {
    reference("animation", &Sequence::animation),
    count("stripfolder_count", &Sequence::stripfolders),
    view("handler", &Sequence::handler, kReadOnly),
    property("state", "State", get_state, SequenceSetState).saved(),
    number("fps", &Sequence::fps).saved(),
    number("speed", &Sequence::speed).saved(),
    property("name", "char *", get_name<Sequence>, SequenceSetName),
    flags("flags", &Sequence::flags).saved(),
    number("uid", &Sequence::uid, kReadOnly),

    method("AddStripFolder", SequenceAddStripFolder),
    method("GetStripFolder", Folders::find),
    method("GetStripFolderAt", Folders::get),
    method("GetStripFolderIndex", Folders::index),
    method("SetStripFolderIndex", Folders::set_index),
    method("RemoveStripFolder", SequenceRemoveStripFolder),
    method("RemoveStripFolderAt", Folders::remove<SequenceRemoveStripFolder>),
    method("SwapStripFolders", Folders::swap),
    method("Play", SequencePlay),
    method("Pause", SequencePause),
    method("Stop", SequenceStop),
    method("Seek", SequenceSeek),
    method("GetDuration", SequenceGetDuration),
    method("Update", SequenceUpdate),
};

static const ScriptMember kStripFolder[] = {
    reference("sequence", &StripFolder::sequence),
    count("stripsection_count", &StripFolder::stripsections),
    count("stripgroup_count", &StripFolder::stripgroups),
    number("open", &StripFolder::open),
    property("name", "char *", get_name<StripFolder>, StripFolderSetName),
    number("uid", &StripFolder::uid, kReadOnly),

    method("AddStripGroup", StripFolderAddStripGroup).expects(",StripGroupType const"),
    method("GetStripGroup", Groups::find),
    method("GetStripGroupAt", Groups::get),
    method("GetStripGroupIndex", Groups::index),
    method("SetStripGroupIndex", Groups::set_index),
    method("RemoveStripGroup", StripFolderRemoveStripGroup),
    method("RemoveStripGroupAt", Groups::remove<StripFolderRemoveStripGroup>),
    method("SwapStripGroups", Groups::swap),
    method("AddStripSection", StripFolderAddStripSection),
    method("GetStripSection", Sections::find),
    method("GetStripSectionAt", Sections::get),
    method("GetStripSectionIndex", Sections::index),
    method("RemoveStripSection", StripFolderRemoveStripSection),
    method("RemoveStripSectionAt", Sections::remove<StripFolderRemoveStripSection>),
};

static void add_strip(StripSection *section, Strip *strip) {
    if (strip) StripSectionMembers::add(section, strip);
}

template <StripState State> static void select(StripSection *section) {
    for (Strip *strip : section->strips) strip->state = State;
}

template <StripState State> static bool is_selected(StripSection *section) {
    return section->strips.count &&
           std::ranges::all_of(section->strips, [](const Strip *strip) { return strip->state == State; });
}

static float get_start(StripSection *section) {
    if (!section->strips.count) return 0;
    return (*std::ranges::min_element(section->strips, {}, &Strip::start_time))->start_time;
}
static float get_end(StripSection *section) {
    if (!section->strips.count) return 0;
    return (*std::ranges::max_element(section->strips, {}, &Strip::end_time))->end_time;
}

static const ScriptMember kStripSection[] = {
    reference("folder", &StripSection::folder),
    count("strip_count", &StripSection::strips),
    property("name", "char *", get_name<StripSection>, StripSectionSetName),
    KeptColor<&StripSection::color>::row(),
    number("uid", &StripSection::uid, kReadOnly),

    method("AddStrip", add_strip),
    method("GetStrip", StripSectionMembers::find),
    method("GetStripAt", Strips::get),
    method("GetStripIndex", Strips::index),
    method("RemoveStrip", StripSectionMembers::remove),
    method("RemoveStripAt", Strips::remove<StripSectionMembers::remove>),
    method("SelectAll", select<fRangeSelected>),
    method("SelectAllStartTime", select<fStartTimeSelected>),
    method("SelectAllEndTime", select<fEndTimeSelected>),
    method("DeselectAll", select<fRangeNotSelected>),
    method("IsRangeSelected", is_selected<fRangeSelected>),
    method("IsStartTimeSelected", is_selected<fStartTimeSelected>),
    method("IsEndTimeSelected", is_selected<fEndTimeSelected>),
    method("GetStartTime", get_start),
    method("GetEndTime", get_end),
};

static const ScriptClass kSequenceClasses[] = {script_class<Sequence>("Sequence", kSequence)};
static const ScriptClass kFolderClasses[] = {script_class<StripFolder>("StripFolder", kStripFolder)};
static const ScriptClass kSectionClasses[] = {script_class<StripSection>("StripSection", kStripSection)};

extern const ScriptModule kSequenceModule = {.name = "Sequence", .classes = kSequenceClasses};
extern const ScriptModule kStripFolderModule = {.name = "StripFolder", .classes = kFolderClasses};
extern const ScriptModule kStripSectionModule = {.name = "StripSection", .classes = kSectionClasses};

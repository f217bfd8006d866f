// How things come into the game. Texts make them, maybe over many frames, and none of them begins before all
// that comes with it is there. Whoever lets something play asks for its presence first:
//
//     if (ObjectGetPresence(*object) == Presence::kLoading) return;
//
// Sounds, films, actions, sequences, effects and bodies do so. What they put off begins by their kind's
// begin().
#pragma once

#include "objs/object/tuvo_scene.h"

#include <optional>
#include <utility>

enum class Presence : uint8_t {
    kLoading, // its text isn't over: it neither moves, sounds nor collides
    kLoaded,  // nobody shows its scene: it plays only what scripts ask for
    kNew,     // its scene's first picture is on its way, and comes before the sounds
    kThere,
};

// Saved text sets the records of a scene one by one: what depends on the others has to wait.
inline bool SceneTextRuns(const Scene &scene) {
    return scene.build || (scene.asset && scene.asset->flags & kAssetLoading);
}

inline Presence SceneGetPresence(const Scene &scene) {
    if (scene.is_waiting) return SceneTextRuns(scene) ? Presence::kLoading : Presence::kLoaded;
    return AppAwaitsPicture(scene.arrival) ? Presence::kNew : Presence::kThere;
}

inline Presence ObjectGetPresence(const Object &object) {
    if (object.is_loading) return Presence::kLoading;
    return object.scene ? SceneGetPresence(*object.scene) : Presence::kThere;
}

// What a text adds to a scene that is there already.
struct SceneBuild {
    RefOf<Scene> scene;
    std::vector<RefOf<Object>> made;
};

// While that text runs, or a slice of it. The scene stays, though its scripts may ask for its end.
struct SceneBuildScope {
    explicit SceneBuildScope(SceneBuild *build)
        : scene(build->scene), outer(std::exchange(scene->build, build)) {}
    ~SceneBuildScope() {
        scene->build = outer;
        if (!outer && scene->is_unwanted) SceneFree(scene);
    }
    SceneBuildScope(const SceneBuildScope &) = delete;
    SceneBuildScope &operator=(const SceneBuildScope &) = delete;

    Scene *scene;
    SceneBuild *outer;
};

// All that is in the scene begins to play, however long it took to load.
void SceneBegin(Scene *scene);
void SceneWelcome(SceneBuild *build);       // the same for what a text has added, once it is over
void SceneHalt(Scene *scene);               // nobody hears it or runs into it any more, until it begins anew
void ObjectJoinWorld(const Object &object); // all that is a body of it, if there is a World

// For a text that runs in one go, as long as this lasts.
struct SceneBuildNow {
    explicit SceneBuildNow(Scene *scene) : build{scene}, scope(std::in_place, &build) {}
    ~SceneBuildNow() {
        scope.reset();
        SceneWelcome(&build);
    }

    SceneBuild build;
    std::optional<SceneBuildScope> scope;
};

// While the text of another scene runs for this one, paths that lead to that one lead here.
struct SceneAddition {
    SceneAddition(const Scene &target, const Asset *added, const UidPairs &fresh) : uids("") {
        if (target.asset && added) uids.assets[added->uid] = target.asset->uid;
        uids.fresh = fresh;
    }
    UidMap uids;
};

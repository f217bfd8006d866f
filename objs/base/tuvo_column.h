// Functions in tables of kinds. A column takes any record, a module's function one type of them:
//     {.type = AssetType::kMesh, .free = column<MeshFree>, ...}
#pragma once

#include <type_traits>

struct AnyRecord {
    template <class Record> operator Record *() const { return static_cast<Record *>(record); }

    void *record;
};

template <auto Function> struct Column {
    template <class Result, class... Arguments>
    using Pointer = Result (*)(void *record, Arguments... arguments);

    template <class Result, class... Arguments> constexpr operator Pointer<Result, Arguments...>() const {
        return [](void *record, Arguments... arguments) -> Result {
            return static_cast<Result>(Function(AnyRecord{record}, arguments...));
        };
    }
};

template <auto Function> inline constexpr Column<Function> column;

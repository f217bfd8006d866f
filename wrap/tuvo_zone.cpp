#include "objs/navigation/tuvo_zone.h"
#include "objs/bind/tuvo_bind.h"
#include "objs/navigation/tuvo_connection.h"
#include "wrap/tuvo_listed.h"

using Sectors = Listed<&Zone::sectors>;

template <class Record> static const char *get_name(Record *record) { return record->name; }

static const ScriptMember kTileHeader[] = {
    number("x", &TileHeader::x, kReadOnly),
    number("y", &TileHeader::y, kReadOnly),
    number("layer", &TileHeader::layer, kReadOnly),
};

static const ScriptMember kSector[] = {
    property(
        "point_count", +[](Sector *sector) { return uint32_t(sector->points.size()); }),
    copy("min", &Sector::min, kReadOnly),
    copy("max", &Sector::max, kReadOnly),
    number("height_offset", &Sector::height_offset, kReadOnly),
};

static const ScriptMember kZone[] = {
    reference("map", &Zone::map),
    count("sector_count", &Zone::sectors),
    number("type", &Zone::type, kReadOnly),
    number("junction", &Zone::junction),
    property("name", "char *", get_name<Zone>, ZoneSetName),
    flags("ability_mask", &Zone::ability_mask, ZoneSetAbilityMask),
    property("cost", "unsigned char", &Zone::cost, ZoneSetCost),
    view("color", &Zone::color),
    number("uid", &Zone::uid, kReadOnly),

    method("AddSector", ZoneAddSector),
    method("GetSectorAt", Sectors::get),
    method("GetSectorAtLocation", ZoneGetSectorAtLocation),
    method("GetSectorIndex", Sectors::index),
    method("RemoveSector", ZoneRemoveSector),
    method("RemoveSectorAt", Sectors::remove<ZoneRemoveSector>),
    method("BuildSector", ZoneBuildSector),
    method("AddPoint", ZoneAddPoint),
    method("ClearPoints", ZoneClearPoints),
    method("CreateOutline", ZoneCreateOutline),
    method("UpdateOutline", ZoneUpdateOutline),
};

static const ScriptClass kClasses[] = {
    script_class<TileHeader>("TileHeader", kTileHeader),
    script_class<Sector>("Sector", kSector),
    script_class<Zone>("Zone", kZone),
};

static bool set_data(Zone *zone, uint8_t sector, std::string_view points, uint32_t points_length,
                     std::string_view bounds, std::string_view tiles, uint32_t tiles_length) {
    return zone && ZoneSetData(zone, sector, points, points_length, bounds, tiles, tiles_length);
}

static const ScriptMember kFunctions[] = {method("SetData", set_data)};

extern const ScriptModule kZoneModule = {.name = "Zone", .classes = kClasses, .functions = kFunctions};

static const ScriptMember kConnection[] = {
    reference("map", &Connection::map),
    number("state", &Connection::state),
    number("uid", &Connection::uid, kReadOnly),
    property("name", "char *", get_name<Connection>, ConnectionSetName),
    flags("ability_mask", &Connection::ability_mask, ConnectionSetAbilityMask),
    live("start_point", "connection_start_point", &Connection::start_point, ConnectionSetStartPoint),
    live("end_point", "connection_end_point", &Connection::end_point, ConnectionSetEndPoint),
    view("color", &Connection::color),
    property("radius", "float", &Connection::radius, ConnectionSetRadius),
    property("bidirectional", "bool", &Connection::bidirectional, ConnectionSetBidirectional),
};

static const ScriptClass kConnectionClasses[] = {script_class<Connection>("Connection", kConnection)};

extern const ScriptModule kConnectionModule = {.name = "Connection", .classes = kConnectionClasses};

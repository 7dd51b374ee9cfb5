#pragma once

#include <span>
#include <string_view>

#include "maneuvers/builder/Relations.h"
#include "maneuvers/route/NavRoute.h"
#include "mapdb/records/SRInfo.h"

// Signposts and junction views begin on one road and end on a later one. They are meant for a route
// that drives both.
namespace micro {

// Without what follows a name for its pronunciation and language.
std::string StandardizerStreetName(std::string_view text);

CVexSignage ConvertSRInfoToCVexSignage(const Qz::MapDb::SRInfo& record);

// Hangs signs on the edges where they begin. Those of a motorway that lead elsewhere become exits.
void ParseSignInfo(std::span<const Relations> relations, NavRoute& route);

void ParseJunctionViewInfo(std::span<const Relations> relations, NavRoute& route);

}  // namespace micro

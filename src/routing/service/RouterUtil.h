#pragma once

#include <cstdint>
#include <ostream>
#include <string>
#include <vector>

#include "routing/model/OrigDestInfo.h"
#include "routing/network/RouteAttrsAccess.h"

// Times are local, in seconds as TimePoint counts them: the periods of restrictions know no zone.
namespace micro::RouterUtil {

uint32_t GetCurrentUTCSeconds();  // of the current minute
// Of a text such as "2024-05-17 08:30", with any separators; 0 for a shorter one.
uint32_t DecodingTimeString(const std::string& text);
// On the straight way, at a speed above 0 in metres per second.
uint32_t GetPredictDestUTCSeconds(uint32_t start, const BinPoint& from, const BinPoint& to,
                                  int32_t speed);

// Whole degrees clockwise from east, 0 to 360.
int32_t GetAngle_Ex(const BinPoint& from, const BinPoint& to);

// Replaces the parts. The delimiter is not empty.
void SplitString(const std::string& text, std::vector<std::string>& parts,
                 const std::string& delimiter);

// The nearest places on the roads within that many degrees, one for each open direction.
OrigDestInfos ReverseGeoCode(const BinPoint& point, double delta, size_t maxCount,
                             OrvikReader* reader);

// Lines that map tools read: the shape of a road, and those of the parts of an edge.
void GenerateSingleRouteResult(const FeatureId& road, std::ostream& out, OrvikReader* reader);
void GenerateRoadPlombResult(const DirectedEdgeId& edge, std::ostream& out,
                             RouteAttrsAccess& access);

}  // namespace micro::RouterUtil

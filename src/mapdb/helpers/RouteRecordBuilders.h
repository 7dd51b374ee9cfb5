#pragma once

#include <cstdint>
#include <map>
#include <ostream>
#include <vector>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/records/RoadRelations.h"
#include "mapdb/records/RouteRecord.h"

// For writers of databases: routing records out of the other attributes of roads and shortcuts, and
// as text.
namespace Qz::MapDb::OrvikHelperEx {

// The words of records/CombinedAttrs.h. The first two leave out the bits that announce parts of the
// record; what a feature lacks fills its field with ones.
uint32_t GetBaseEdgeCombinedAttrs(const FeatureId& id, OrvikReader* reader);
uint32_t GetFcShortcutCombinedAttrs(const FeatureId& id, const FeatType& type, OrvikReader* reader);
uint32_t GetBaseEdgeCombinedAttrsEx(RouteAttrsValue& record);
// It announces a count of down links only where following the network gives another. 0 without a
// record. The reader's last record is overwritten.
uint32_t GetShortcutCombinedAttrsEx(const FeatureId& id, OrvikReader* reader);

// The edges across both ends, the headings and the length; ones for what is missing.
void GetMandatoryAttr(const FeatureId& id, const FeatType& type, RouteRecord& record,
                      OrvikReader* reader);
void GetBaseEdgeGradeLevel(const FeatureId& id, const FeatType& type, RouteRecord& record,
                           OrvikReader* reader);

// Appends the restrictions at the road's to end and at its from end, by rising key. With time info
// the words say which depend on the time, and their periods are added there.
void ConvertRestriction(const std::vector<CTInfo>& records, std::vector<Restriction>& nodeOne,
                        std::vector<Restriction>& nodeZero, TimeRelatedInfo* timeInfo = nullptr);
void GetBaseEdgeRestrictions(const FeatureId& id, const FeatType& type,
                             std::vector<Restriction>& nodeOne, std::vector<Restriction>& nodeZero,
                             TimeRelatedInfo& timeInfo, OrvikReader* reader);
void GetBaseEdgeRestrictions(const FeatureId& id, std::vector<Restriction>& nodeOne,
                             std::vector<Restriction>& nodeZero, OrvikReader* reader);
// Unchanged for a feature without a time zone.
void GetTimeZone(const FeatureId& id, const FeatType& type, OrvikReader* reader,
                 TimeRelatedInfo& timeInfo);

// The reader may be null: the feature then counts as a road.
bool RouteAttrToPlomb(const FeatureId& id, RouteAttrsValue& record, OutputStream* out,
                      OrvikReader* reader);

// Lines for tables: each point of a shape; a road's number of points and length; the number of
// points and the length of another line.
void ShapePointsToStatistics(const FeatureId& id, const std::vector<BinPoint>& points,
                             std::ostream& file);
void ShapePointsToStatistics_RF(const FeatureId& id, const std::vector<BinPoint>& points,
                                std::ostream& file, OrvikReader* reader);
void ShapePointsToStatistics_AFLF(const FeatureId& id, const std::vector<BinPoint>& points,
                                  std::ostream& file);
// Counts how often each coordinate occurs.
void InsertMapData(const std::vector<BinPoint>& points, std::map<int32_t, uint32_t>& longitudes,
                   std::map<int32_t, uint32_t>& latitudes);

}  // namespace Qz::MapDb::OrvikHelperEx

/*
 * Chooses the reader for a kind of feature and runs the query that feeds it. Make picks the class
 * from the level's feature type, and GetElements passes each feature found in the rectangle to
 * that class's ReadElement. The attribute numbers in a reader belong to the feature type of the
 * level it was made for, so GetElements needs a context of that level.
 */
#include "maptiles/elements/MapElementReader.h"

#include "mapdb/query/OrvikReader.h"
#include "maptiles/elements/LabelReaders.h"
#include "maptiles/elements/RoadReaders.h"
#include "maptiles/elements/ShapeReaders.h"

namespace micro {

std::unique_ptr<const MapElementReader> MapElementReader::Make(MapConfig::Kind kind,
                                                               const MapContext& context) {
  if (context.FeatureType(kind) == "") return nullptr;
  switch (kind) {
    case MapConfig::Areas:
      return std::make_unique<MapAreaReader>(context);
    case MapConfig::Lines:
      return std::make_unique<MapLineReader>(context);
    case MapConfig::Roads:
      // Both road classes share one kind; only the feature type tells them apart.
      if (context.FeatureType(kind) == "RF") return std::make_unique<MapRoadReader>(context);
      return std::make_unique<MapImgRoadReader>(context);
    case MapConfig::PointLabels:
      return std::make_unique<MapPLFReader>(context);
    case MapConfig::LineLabels:
      return std::make_unique<MapLLFReader>(context);
    case MapConfig::CurvedLabels:
      return std::make_unique<MapSPFReader>(context);
    default:
      return nullptr;
  }
}

bool MapElementReader::GetElements(const MapContext& context, proto::VectorMapTile& tile) const {
  Qz::MapDb::ResultSet features;
  context.reader.Query(features, context.FeatureType(kind_), context.rectangle);
  while (features.Next(true)) {
    // Checked before each feature, so an abort can leave the tile partly filled.
    if (context.isAborted.load(std::memory_order_relaxed)) return false;
    ReadElement(context, features, tile);
  }
  return true;
}

uint32_t MapElementReader::AttributeId(const MapContext& context, const char* name) const {
  return context.reader.GetAttrId(context.FeatureType(kind_), name);
}

}  // namespace micro

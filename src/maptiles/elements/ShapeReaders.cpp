/*
 * Adds areas and lines to the tile. Both readers store the geometry first and skip the feature if
 * none of it lies in the tile, then set main type, name and sub type from its attributes. The main
 * type and sub type stored for an area are the ones MapConfig::GetAfWeight looks at.
 */
#include "maptiles/elements/ShapeReaders.h"

#include "mapdb/attributes/AttrAT4.h"
#include "mapdb/attributes/AttrImgRoad.h"
#include "mapdb/attributes/AttrThemeCode.h"
#include "maptiles/elements/Fields.h"

namespace micro {

using namespace Qz::MapDb;

MapAreaReader::MapAreaReader(const MapContext& context)
    : MapElementReader(MapConfig::Areas),
      codes_(AttributeId(context, "ImgShareAttrs")),
      name_(AttributeId(context, "Name")),
      subType_(AttributeId(context, "@4")) {}

void MapAreaReader::ReadElement(const MapContext& context, ResultSet& features,
                                proto::VectorMapTile& tile) const {
  const BinRing* rings = nullptr;
  const uint32_t count = features.GetGeometry(rings, true);
  if (count == 0) return;
  proto::AreaFeature& area = *tile.add_af();
  for (uint32_t i = 0; i < count; ++i) {
    // Fewer than three points enclose nothing, so such a ring is left out while the others stay.
    if (rings[i].count < 3) continue;
    proto::Polygon& ring = *area.add_rings();
    // Clockwise (1) becomes 1, the other way (0) becomes 2, and any other answer 0.
    ring.set_orient(proto::RingOrientation(MapConfig::ConvertOrientation(rings[i].IsClockwise())));
    writePoints(rings[i].points, rings[i].count, ring);
  }

  const auto* const codes = valueOf<AttrImgShareAttrs>(context, features, codes_);
  // Type 0 covers both a missing attribute and a code without an entry in the table.
  area.set_maintype(
      proto::AreaType(codes ? context.config.ConvertAreaType(codes->GetFeatureCode()) : 0));
  // The first group with an entry decides. If its first name is empty, the area stays without a
  // name and the later groups are not tried.
  if (const auto* name =
          firstName(valueOf<AttrMultiName>(context, features, name_),
                    {&AttrMultiName::GetON, &AttrMultiName::GetRN, &AttrMultiName::GetAN}))
    area.set_name(*name);
  if (const auto* subType = valueOf<AttrAT4>(context, features, subType_))
    area.set_subtype(subType->GetValueString());
}

MapLineReader::MapLineReader(const MapContext& context)
    : MapElementReader(MapConfig::Lines),
      theme_(AttributeId(context, "Theme Code")),
      name_(AttributeId(context, "Name")),
      subType_(AttributeId(context, "@4")) {}

void MapLineReader::ReadElement(const MapContext& context, ResultSet& features,
                                proto::VectorMapTile& tile) const {
  proto::LineFeature* const line = addWithLines(features, *tile.mutable_lf());
  if (!line) return;
  const auto* const theme = valueOf<AttrThemeCode>(context, features, theme_);
  line->set_maintype(
      proto::LineType(theme ? context.config.ConvertLineType(theme->GetThemeCode()) : 0));
  // Lines try AN before RN, the reverse of areas, so a feature with both but no ON gets a
  // different name here.
  if (const auto* name =
          firstName(valueOf<AttrMultiName>(context, features, name_),
                    {&AttrMultiName::GetON, &AttrMultiName::GetAN, &AttrMultiName::GetRN}))
    line->set_name(*name);
  if (const auto* subType = valueOf<AttrAT4>(context, features, subType_))
    line->set_subtype(subType->GetValueString());
}

}  // namespace micro

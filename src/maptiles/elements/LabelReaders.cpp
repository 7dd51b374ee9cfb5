/*
 * Turns label features into the tile's point features. The constructors look up attribute numbers
 * once; ReadElement then fetches the geometry of the current feature, gives up before touching the
 * tile if there is none, and otherwise adds a label and fills in its attributes. Labels at a point
 * and along a line share ParsePoiItem, while curved ones take only name and category. An attribute
 * that a feature lacks leaves its field unset.
 */
#include "maptiles/elements/LabelReaders.h"

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrImgPoi.h"
#include "maptiles/elements/Fields.h"

namespace micro {
namespace {

using namespace Qz::MapDb;

// The feature's line, or the whole one of which it is a piece; null when it has no points.
const BinPolyline* wholeLine(OrvikReader& reader, FeatureId id, uint32_t piece, uint32_t shape) {
  // A piece names the feature that holds the whole line, and only the index of the id is exchanged
  // for it. The id is a copy, so the caller still reads name and category from the piece itself.
  if (reader.IsAttrExist(id, piece)) {
    auto* const reference = ReadAttr<AttrPartialPolyline>(&reader, id, piece);
    if (!reference) return nullptr;
    id.index = reference->GetReferenceId();
  }
  auto* const value = ReadAttr<AttrPolyline>(&reader, id, shape);
  const BinPolyline* const line = value ? value->GetPolyline() : nullptr;
  // Callers rely on at least one point, as MapLLFReader looks at points[0] unchecked.
  return line && line->count > 0 ? line : nullptr;
}

void setName(const AttrImgContent* name, proto::PointFeature& label) {
  if (name) label.set_name(name->GetImgContent());
}

void setCategory(const AttrCategoryType* category, proto::PointFeature& label) {
  if (!category) return;
  const int type = MapConfig::ConvertPointType(category->GetMainType());
  // A type unknown to the enum leaves the main type as it was, yet the sub type is still replaced.
  if (proto::PointType_IsValid(type)) label.set_maintype(proto::PointType(type));
  label.set_subtype(category->GetSubType());
}

void setFont(const AttrFont* font, proto::PointFeature& label) {
  if (!font) return;
  // Style -1 becomes 0; a style the enum lacks is left out, but the size is written all the same.
  const int style = MapConfig::ConvertFontStyle(font->GetFontStyle());
  if (proto::FontStyle_IsValid(style)) label.set_fontstyle(proto::FontStyle(style));
  label.set_fontsize(font->GetFontSize());
}

}  // namespace

// The base class comes first because AttributeId uses the kind stored there to find the feature
// type. MapLLFReader passes its own kind, so these numbers fit line labels too.
MapPLFReader::MapPLFReader(const MapContext& context, MapConfig::Kind kind)
    : MapElementReader(kind),
      font_(AttributeId(context, "Font")),
      name_(AttributeId(context, "Name")),
      category_(AttributeId(context, "Category Type")),
      country_(AttributeId(context, "Country")),
      directions_(AttributeId(context, "Direction")) {}

void MapPLFReader::ReadElement(const MapContext& context, ResultSet& features,
                               proto::VectorMapTile& tile) const {
  BinPoint point;
  if (!features.GetGeometry(point)) return;
  proto::PointFeature& label = *tile.add_pf();
  writePoints(&point, 1, label);
  ParsePoiItem(context, features, label);
}

void MapPLFReader::ParsePoiItem(const MapContext& context, const ResultSet& features,
                                proto::PointFeature& label) const {
  setFont(valueOf<AttrFont>(context, features, font_), label);
  setName(valueOf<AttrImgContent>(context, features, name_), label);
  setCategory(valueOf<AttrCategoryType>(context, features, category_), label);
  // Reads the main type back from the label, so setCategory has to run before this.
  const bool looksDifferByCountry = label.maintype() == proto::PointType_RoadShield ||
                                    label.maintype() == proto::PointType_PlaceOfInterest;
  if (looksDifferByCountry)
    if (const auto* country = valueOf<AttrCountry>(context, features, country_))
      label.set_country(country->GetCountry());
  if (const auto* value = valueOf<AttrDirection>(context, features, directions_)) {
    const uint16_t* directions = nullptr;
    const uint32_t count = value->GetDirection(&directions);
    label.mutable_rdnameori()->Add(directions, directions + count);
  }
}

MapLLFReader::MapLLFReader(const MapContext& context)
    : MapPLFReader(context, MapConfig::LineLabels),
      piece_(AttributeId(context, "Partial Polyline")),
      shape_(AttributeId(context, "ShapeLine")) {}

void MapLLFReader::ReadElement(const MapContext& context, ResultSet& features,
                               proto::VectorMapTile& tile) const {
  const BinPolyline* const line =
      wholeLine(context.reader, features.GetFeatureId(), piece_, shape_);
  // A line crosses many tiles, but its first point picks one, which keeps the label from being
  // repeated. The test uses the whole line, so a piece in a neighbouring tile gives the same
  // answer.
  if (!line || !context.rectangle.Contains(line->points[0])) return;
  proto::PointFeature& label = *tile.add_pf();
  writePoints(line->points, line->count, label);
  ParsePoiItem(context, features, label);
}

MapSPFReader::MapSPFReader(const MapContext& context)
    : MapElementReader(MapConfig::CurvedLabels),
      piece_(AttributeId(context, "Partial Polyline")),
      shape_(AttributeId(context, "ShapeLine")),
      name_(AttributeId(context, "Name")),
      category_(AttributeId(context, "Category Type")) {}

void MapSPFReader::ReadElement(const MapContext& context, ResultSet& features,
                               proto::VectorMapTile& tile) const {
  const BinPolyline* const line =
      wholeLine(context.reader, features.GetFeatureId(), piece_, shape_);
  if (!line) return;
  proto::PointFeature& label = *tile.add_pf();
  // The curve goes into the spline, not into the label's own points as for the other labels.
  writePoints(line->points, line->count, *label.mutable_spline());
  setName(valueOf<AttrImgContent>(context, features, name_), label);
  // Defaults for a curve without a category. They must be set before setCategory, which would
  // otherwise have its values overwritten.
  label.set_maintype(proto::PointType_RoadName);
  label.set_subtype("a");
  setCategory(valueOf<AttrCategoryType>(context, features, category_), label);
}

}  // namespace micro

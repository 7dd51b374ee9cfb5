/*
 * Turns the arguments of the five kinds of query into one record that the search code reads. Each
 * Initialize stores its own geometry or settings and leaves the rest to Start, which sets kind,
 * type and tags and looks up the attribute of the pattern. Start does not clear an attribute or
 * pattern from earlier use, so the record has to be new.
 */
#include "mapdb/query/QueryParam.h"

#include <cmath>
#include <string_view>

#include "mapdb/query/OrvikReaderImpl.h"

namespace Qz::MapDb {

namespace {

// Drops the sign and the fraction, so -2.7 gives 2. From 2^64 on the cast would be undefined; such
// values, infinity and NaN, which fails the comparison, give UINT64_MAX.
uint64_t wholeMetres(double distance) {
  distance = std::fabs(distance);
  return distance < 0x1p64 ? static_cast<uint64_t>(distance) : UINT64_MAX;
}

}  // namespace

std::vector<std::string> SplitTags(const char* tags) {
  std::vector<std::string> pieces;
  for (std::string_view rest = tags ? tags : ""; !rest.empty();) {
    // Without a further comma the piece runs to the end of the text. "a,,b" gives "a", then an
    // empty piece that is dropped, then "b"; blanks are kept.
    const size_t comma = std::min(rest.find(','), rest.size());
    if (comma > 0) pieces.emplace_back(rest.substr(0, comma));
    rest.remove_prefix(std::min(comma + 1, rest.size()));
  }
  return pieces;
}

void QueryParam::SetTagArray(const char* text) { tags = SplitTags(text); }

uint32_t QueryParam::Start(QueryKind queryKind, const OrvikReaderImpl& reader,
                           const FeatType& featType, const char* attrName, const char* text,
                           const char* tagText) {
  kind = queryKind;
  type = featType;
  scanAll = queryKind == QueryKind::All;
  // Set before the early returns below, so tags count even without a pattern or when its attribute
  // is unknown.
  SetTagArray(tagText);
  if (!text) return 0;
  const uint32_t id = reader.GetAttrId(type, attrName);
  // This also catches noAttrId. Attribute and pattern are set together or not at all, so a failed
  // lookup leaves a new record without either.
  if (id >= maxAttrs) return 1;
  attrId = id;
  pattern = text;
  return 0;
}

uint32_t QueryParam::Initialize(const OrvikReaderImpl& reader, const FeatType& featType,
                                const BinRectangle& area, const char* attrName, const char* text,
                                const char* tagText) {
  rectangle = area;
  return Start(QueryKind::Rectangle, reader, featType, attrName, text, tagText);
}

uint32_t QueryParam::Initialize(const OrvikReaderImpl& reader, const FeatType& featType,
                                const BinBandHull& area, const char* attrName, const char* text,
                                const char* tagText) {
  corridor = area;
  // ResultSet compares this box with the coverage of feature sets and trims lines to it, so it
  // must be filled for a corridor as well.
  corridor.GetBoundingBox(rectangle);
  return Start(QueryKind::Corridor, reader, featType, attrName, text, tagText);
}

uint32_t QueryParam::Initialize(const OrvikReaderImpl& reader, const FeatType& featType,
                                bool withoutPartial, const char* attrName, const char* text,
                                const char* tagText) {
  skipPartial = withoutPartial;
  return Start(QueryKind::All, reader, featType, attrName, text, tagText);
}

uint32_t QueryParam::Initialize(const OrvikReaderImpl& reader, const FeatType& featType,
                                const BinPoint& place, const char* attrName, const char* text,
                                const char* tagText) {
  point = place;
  return Start(QueryKind::Contain, reader, featType, attrName, text, tagText);
}

uint32_t QueryParam::Initialize(const OrvikReaderImpl& reader, const FeatType& featType,
                                const BinPoint& place, int32_t minScore, bool useFilter,
                                uint32_t perRoundCount, double maxDistance, const char* attrName,
                                const char* text, const char* tagText) {
  rectangle = {-BinPoint::maxX, -BinPoint::maxY, BinPoint::maxX, BinPoint::maxY};
  // The order is that of the fields in NNSearchParam, where useFilter comes last, not that of the
  // arguments.
  nearest = {place, minScore, perRoundCount, wholeMetres(maxDistance), useFilter};
  return Start(QueryKind::Nearest, reader, featType, attrName, text, tagText);
}

}  // namespace Qz::MapDb

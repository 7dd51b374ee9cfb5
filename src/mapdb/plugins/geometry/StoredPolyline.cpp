/*
 * Gives out the points of a polyline by way of GetPoints, which checks the range and has range_
 * call the encoding's ReadPoints when needed; the whole line and its text are built on that.
 */
#include "mapdb/plugins/geometry/StoredPolyline.h"

#include "mapdb/plomb/PlombGeometry.h"

namespace Qz::MapDb {

const BinPoint* StoredPolyline::GetPoints(uint32_t first, uint32_t last) {
  if (last < first || last >= count_) return nullptr;
  return range_.Get(first, last, [&](BinPoint* out) { return ReadPoints(first, last, out); });
}

const BinPolyline* StoredPolyline::GetPolyline() {
  // Without points, count_ - 1 wraps around and GetPoints refuses the range, so the result is
  // null.
  line_ = {count_, GetPoints(0, count_ - 1)};
  return line_.points ? &line_ : nullptr;
}

bool StoredPolyline::ToPlomb(OutputStream* out) {
  const BinPolyline* const line = GetPolyline();
  if (!out || !line) return false;
  PlombLineString text;
  for (uint32_t i = 0; i < line->count; ++i)
    text.AddPoint({line->points[i].GetLatitude(), line->points[i].GetLongitude()});
  return WriteText(out, text.ToString());
}

uint32_t StoredPolyline::CopyShape(AttrPolyline* other) {
  if (!other) return noShape;
  const BinPolyline* const line = other->GetPolyline();
  if (!line || line->count == 0) return ResultCode::unreadable;
  // Copied before range_ is touched, since other may be this very value.
  std::vector<BinPoint> points(line->points, line->points + line->count);
  count_ = line->count;
  range_.TakeAll() = std::move(points);
  return ResultCode::success;
}

}  // namespace Qz::MapDb

/*
 * Reads and writes points, rings, polygons, boxes and parts of larger shapes as text. Coordinates
 * are a flat list of numbers, latitude before longitude, which PlombMultiPoints pairs up; rings
 * and boxes reuse that reader. The partial shapes hold no line or area of their own but indexes,
 * with ";" between their fields. Some readers store fields as they go, so after a false result an
 * object can be partly new.
 */
#include "mapdb/plomb/PlombGeometry.h"

namespace Qz::MapDb {
namespace {

using PlombStringSpliter::Split;

}  // namespace

bool PlombPoint::FromString(std::string_view text) {
  const size_t comma = text.find(',');
  if (comma == text.npos) return false;
  latitude_ = ReadPlombDouble(text.substr(0, comma));
  longitude_ = ReadPlombDouble(text.substr(comma + 1));
  return true;
}

std::string PlombPoint::ToString() const {
  return WritePlombDouble(latitude_) + ',' + WritePlombDouble(longitude_);
}

void PlombMultiPoints::AddPoints(const PlombMultiPoints& other) {
  const std::vector<PlombPoint> added = other.points_;  // it may be this list
  points_.insert(points_.end(), added.begin(), added.end());
}

bool PlombMultiPoints::FromString(std::string_view text) {
  const auto pieces = Split(text, ',');
  // Empty text is one empty piece, an odd count, and is refused too. The check comes before the
  // clear, so a refused text costs no points.
  if (pieces.size() % 2 != 0) return false;
  points_.clear();
  for (size_t i = 0; i < pieces.size(); i += 2)
    points_.emplace_back(ReadPlombDouble(pieces[i]), ReadPlombDouble(pieces[i + 1]));
  return true;
}

bool PlombLinearRing::IsClockwise() const {
  double sum = 0;
  for (size_t i = 0; i < points_.size(); ++i) {
    // The remainder joins the last point to the first, so a ring need not repeat its first point.
    const PlombPoint &point = points_[i], &next = points_[(i + 1) % points_.size()];
    // The sum is twice the signed area, with longitude as x and latitude as y. The corners (0,0),
    // (1,0), (1,1) in x,y give 0 + 1 + 0 = 1: above 0, so counter-clockwise.
    sum += point.GetLongitude() * next.GetLatitude() - next.GetLongitude() * point.GetLatitude();
  }
  return sum <= 0;
}

bool PlombPolygon::FromString(std::string_view text) {
  rings_.clear();
  for (const std::string_view piece : Split(text, '|')) {
    PlombLinearRing ring;
    if (!ring.FromString(piece)) return false;
    rings_.push_back(ring);
  }
  return true;
}

bool PlombBoundingBox::FromString(std::string_view text) {
  PlombMultiPoints points;
  // Four fields make the two corners, lower first. Their order is not compared, and a refused text
  // leaves the box as it was.
  if (!points.FromString(text) || points.GetPointCount() != 2) return false;
  *this = PlombBoundingBox(*points.GetPoint(0), *points.GetPoint(1));
  return true;
}

bool PlombPartialPolyline::FromString(std::string_view text) {
  const auto pieces = Split(text, ';');
  if (pieces.size() != 2) return false;
  // Stored before the second piece is checked, so it stays even if that piece is refused.
  reference_ = ReadPlombIndex(pieces[0]);
  const auto ends = Split(pieces[1], ',');
  if (ends.size() != 2) return false;
  begin_ = ReadPlombIndex(ends[0]);
  end_ = ReadPlombIndex(ends[1]);
  return true;
}

std::string PlombPartialPolyline::ToString() const {
  return std::to_string(reference_) + ';' + std::to_string(begin_) + ',' + std::to_string(end_);
}

bool PlombPartialPolygon::FromString(std::string_view text) {
  holes_.clear();
  pairs_.clear();
  const auto pieces = Split(text, ';');
  // Empty holes or pairs still need their semicolons, as in "7;255;10,20,11,21;;".
  if (pieces.size() != 5) return false;
  reference_ = ReadPlombIndex(pieces[0]);
  cellType_ = static_cast<uint8_t>(ReadPlombInt(pieces[1]));
  if (!box_.FromString(pieces[2])) return false;
  // Split gives one empty piece for empty text, which would read as hole 0.
  if (!pieces[3].empty())
    for (const std::string_view hole : Split(pieces[3], ','))
      holes_.push_back(ReadPlombIndex(hole));
  return pieces[4].empty() || EntryExitPairParser(pieces[4]);
}

// Adds to pairs_, so FromString clears them first. "0,3|4,9" gives the pairs 0 to 3 and 4 to 9.
bool PlombPartialPolygon::EntryExitPairParser(std::string_view text) {
  for (const std::string_view piece : Split(text, '|')) {
    const auto ends = Split(piece, ',');
    if (ends.size() != 2) return false;
    pairs_.push_back({ReadPlombIndex(ends[0]), ReadPlombIndex(ends[1])});
  }
  return true;
}

std::string PlombPartialPolygon::ToString() const {
  const auto number = [](uint32_t value) { return std::to_string(value); };
  return number(reference_) + ';' + number(cellType_) + ';' + box_.ToString() + ';' +
         JoinPlomb(holes_, ',', number) + ';' +
         JoinPlomb(pairs_, '|', [&number](const EntryExitPair& pair) {
           return number(pair.entry) + ',' + number(pair.exit);
         });
}

}  // namespace Qz::MapDb

/*
 * Writes search conditions as one line of comma-separated fields and reads them back. Each ToQuery
 * and its ParseQuery must agree on the number and order of fields, which split enforces by count
 * alone. The limit is in neither text, and a CityQuery leaves out its box too, so these do not
 * survive the trip.
 */
#include "mapdb/text/Query.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string_view>

#include "foundation/util/Numbers.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/text/AdminAreaInfoHelper.h"

namespace Qz::MapDb {
namespace {

// False unless the text has just this many fields.
template <size_t Count>
bool split(const char* text, std::array<std::string_view, Count>& fields) {
  if (!text) return false;
  std::string_view rest = text;
  // Each field but the last ends at a comma, and the last must hold none: for two fields "a,b"
  // passes, "a" and "a,b,c" do not. The fields are views into the caller's text.
  for (size_t i = 0; i + 1 < Count; ++i) {
    const size_t end = rest.find(',');
    if (end == rest.npos) return false;
    fields[i] = rest.substr(0, end);
    rest.remove_prefix(end + 1);
  }
  fields.back() = rest;
  return rest.find(',') == rest.npos;
}

uint32_t readUnsigned(std::string_view text) {
  uint32_t number = 0;
  const auto result = std::from_chars(text.data(), text.data() + text.size(), number);
  // Without digits in front the number stays 0, and one too large becomes the maximum; what
  // follows the digits is ignored.
  return result.ec == std::errc::result_out_of_range ? UINT32_MAX : number;
}

QueryType readType(std::string_view text) { return static_cast<QueryType>(ReadPlombInt(text)); }

void append(std::string& text, double degrees) { text += Foundation::writeNumber(degrees) + ','; }

}  // namespace

std::string CityQuery::ToQuery() const {
  return std::to_string(static_cast<uint32_t>(type)) + ',' + admin.ToString();
}

bool CityQuery::ParseQuery(const char* text) {
  std::array<std::string_view, 2> fields;
  if (!split(text, fields)) return false;
  type = readType(fields[0]);
  return AdminAreaInfoHelper::ParseAdmin(fields[1], admin, false);
}

std::string StreetQuery::ToQuery() const {
  std::string text = std::to_string(static_cast<uint32_t>(type)) + ',';
  // Half an id counts as none. Both fields are then written empty, so that the text still has ten.
  if (adminId.featSet == noFeatSet || adminId.index == noFeatIndex)
    text += ",,";
  else
    text += std::to_string(adminId.featSet) + ',' + std::to_string(adminId.index) + ',';
  text += name + ',';
  // South-west first and latitude before longitude, the order in which ParseQuery takes fields 4
  // to 7.
  for (const BinPoint& corner : {box.min, box.max}) {
    append(text, corner.GetLatitude());
    append(text, corner.GetLongitude());
  }
  return text + std::to_string(adminKey) + ',' + std::to_string(nameKind);
}

bool StreetQuery::ParseQuery(const char* text) {
  std::array<std::string_view, 10> fields;
  if (!split(text, fields)) return false;
  type = readType(fields[0]);
  if (!fields[1].empty() && !fields[2].empty())
    adminId = {static_cast<uint16_t>(ReadPlombInt(fields[1])), readUnsigned(fields[2])};
  name = fields[3];
  box = {BinPoint::FromLatLon(fields[4], fields[5]), BinPoint::FromLatLon(fields[6], fields[7])};
  adminKey = readUnsigned(fields[8]);
  nameKind = ReadPlombInt(fields[9]);
  return true;
}

}  // namespace Qz::MapDb

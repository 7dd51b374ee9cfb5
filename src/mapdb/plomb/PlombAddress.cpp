/*
 * Reads and writes postal codes, street addresses and point addresses as text. Each level of
 * nesting has a separator of its own, so an object splits its text, hands the pieces to the
 * objects inside and joins their texts again on the way out. A reader that meets a bad piece may
 * return false with part of the object already changed.
 */
#include "mapdb/plomb/PlombAddress.h"

#include <algorithm>

#include "mapdb/plomb/PlombGeometry.h"

namespace Qz::MapDb {
namespace {

using PlombStringSpliter::Split;

HouseNumberRange readRange(std::string_view first, std::string_view last) {
  // A side needs both of its ends; with one missing it counts as a side without numbers.
  if (first.empty() || last.empty()) return {};
  // The pieces are views without a terminating zero, so they are copied first. The copies live
  // only until the range is built.
  return {std::string(first).c_str(), std::string(last).c_str()};
}

std::string writeRange(const HouseNumberRange& range) {
  // The comma is written even without numbers, because FromString wants four fields: a stretch
  // with numbers on the right only becomes ",,2,100".
  return range.IsValid() ? range.GetFromNumber() + ',' + range.GetToNumber() : ",";
}

}  // namespace

bool PlombZipCode::FromString(std::string_view text) {
  for (const std::string_view piece : Split(text, '!')) codes_.emplace(piece);
  return true;
}

std::string PlombZipCode::ToString() const {
  return JoinPlomb(codes_, '!', [](const std::string& code) { return code; });
}

bool PlombStreetAddress::FromString(std::string_view text) {
  numbers_.clear();
  ids_ = {};
  const auto pieces = Split(text, ';');
  if (pieces.size() < 2 || !ids_.FromString(pieces[0])) return false;
  type_ = static_cast<uint8_t>(ReadPlombInt(pieces[1]));
  for (size_t i = 2; i < pieces.size(); ++i) {
    const auto numbers = Split(pieces[i], ',');
    // Fields after the fourth are ignored. With fewer, reading stops, and the stretches before
    // this one stay in the list.
    if (numbers.size() < 4) return false;
    HouseNumberInfo info;
    info.SetHouseNumberLeft(readRange(numbers[0], numbers[1]));
    info.SetHouseNumberRight(readRange(numbers[2], numbers[3]));
    numbers_.push_back(info);
  }
  return true;
}

std::string PlombStreetAddress::ToString() const {
  std::string text = ids_.ToString() + ';' + std::to_string(type_);
  for (const HouseNumberInfo& info : numbers_)
    text +=
        ';' + writeRange(info.GetHouseNumberLeft()) + ',' + writeRange(info.GetHouseNumberRight());
  return text;
}

void PlombMultiStreetAddress::SetADId(const FeatureId* leftAndRight) {
  // The caller must pass two ids in a row, left before right.
  addresses_ = {leftAndRight[0], leftAndRight[1]};
  // From here on ToString writes the "|0|" form, even if streets were added.
  hasStreets_ = false;
}

bool PlombMultiStreetAddress::FromString(std::string_view text) {
  streets_.clear();
  const auto pieces = Split(text, '|');
  if (pieces.size() < 3 || !road_.FromString(pieces[0])) return false;
  // Only a leading 0 selects the address ids; any other mark, an empty one too, means streets.
  hasStreets_ = !pieces[1].starts_with('0');
  if (!hasStreets_) return addresses_.FromString(pieces[2]);
  for (const std::string_view piece : Split(pieces[2], '^'))
    if (!streets_.emplace_back().FromString(piece)) return false;
  return true;
}

std::string PlombMultiStreetAddress::ToString() const {
  return road_.ToString() +
         (hasStreets_ ? "|1|" + JoinPlomb(streets_, '^') : "|0|" + addresses_.ToString());
}

bool PlombPointAddress::GetOnePointAddress(size_t i, PointAddressInfo& info) const {
  if (i >= records_.size()) return false;
  info = records_[i];
  return true;
}

bool PlombPointAddress::ParsePAString(std::string_view text, PANumber& number) {
  constexpr uint32_t greatest = 0xFFFF;
  constexpr size_t lastEnd = 0xFF;
  const auto isDigit = [](char byte) { return byte >= '0' && byte <= '9'; };
  number = {};
  for (size_t at = 0; at < text.size(); ++at) {
    if (!isDigit(text[at])) continue;
    uint32_t value = 0;
    // The value stops at 65536, so a long run of digits cannot overflow and is still seen as too
    // great below.
    for (; at < text.size() && isDigit(text[at]); ++at)
      value = std::min(value * 10 + static_cast<uint32_t>(text[at] - '0'), greatest + 1);
    if (value > greatest || at > lastEnd) continue;
    // "12-14" gives the values 12 and 14 with the ends 2 and 5, each end being the place just
    // behind the last digit.
    number.values.push_back(value);
    number.ends.push_back(static_cast<uint32_t>(at));
  }
  return number.GetCount() > 0;
}

bool PlombPointAddress::InsertRecord(std::string_view text) {
  constexpr size_t longestNumber = 255;
  const auto pieces = Split(text, ':');
  PlombPoint place;
  PointAddressInfo info;
  // Everything is checked before the list is touched, so a bad entry leaves no trace in it.
  if (pieces.size() < 2 || pieces[0].size() > longestNumber || !place.FromString(pieces[1]) ||
      !ParsePAString(pieces[0], info.number))
    return false;
  info.position = BinPoint::FromLatLon(place.GetLatitude(), place.GetLongitude());
  info.text = pieces[0];
  records_.push_back(info);
  return true;
}

bool PlombPointAddress::FromString(std::string_view text) {
  for (const std::string_view piece : Split(text, '!')) InsertRecord(piece);
  // Earlier records count as well, as reading adds to them.
  return !records_.empty();
}

std::string PlombPointAddress::ToString() const {
  return JoinPlomb(records_, '!', [](const PointAddressInfo& info) {
    const PlombPoint place(info.position.GetLatitude(), info.position.GetLongitude());
    // The house number is written from the kept text and not from the parsed values, so "12A"
    // keeps its letter.
    return info.text + ':' + place.ToString();
  });
}

}  // namespace Qz::MapDb

/*
 * Keeps the names of a road's places by language and turns them into text and back. Reading goes
 * through split twice: a road's text falls into areas, an area's text into five fields, and what
 * parses is added by AddAdminArea. That method keeps two sorted lists in step, the areas and their
 * distinct language tags, and the lookups rely on that order.
 */
#include "mapdb/records/Admin.h"

#include <algorithm>

namespace Qz::MapDb {
namespace {

constexpr std::string_view fieldEnd = ">>";
constexpr std::string_view areaEnd = "^^";

// Gives one piece more than there are separators, so an empty text gives one empty piece; that is
// why reading an empty road text fails.
std::vector<std::string> split(std::string_view text, std::string_view separator) {
  std::vector<std::string> pieces;
  for (size_t end; (end = text.find(separator)) != text.npos;
       text.remove_prefix(end + separator.size()))
    pieces.emplace_back(text.substr(0, end));
  pieces.emplace_back(text);
  return pieces;
}

}  // namespace

std::string AdminArea::ToString() const {
  std::string text;
  for (const std::string* name : {&GetCountry(), &GetState(), &GetCity(), &GetSubCity()})
    text.append(*name).append(fieldEnd);
  return text + langTag_;
}

bool AdminArea::FromString(std::string_view text) {
  const std::vector<std::string> pieces = split(text, fieldEnd);
  if (pieces.size() != 5) return false;
  *this = AdminArea(pieces[0], pieces[1], pieces[2], pieces[3], pieces[4]);
  return true;
}

void RoadAdmin::AddAdminArea(const AdminArea& area) {
  // The place behind all areas of equal language keeps their order of arrival. Tags that share
  // their first four characters also end up side by side, as GetAdminArea needs.
  const auto place = std::upper_bound(areas_.begin(), areas_.end(), area,
                                      [](const AdminArea& a, const AdminArea& b) {
                                        return CompareNoCase(a.GetLangTag(), b.GetLangTag()) < 0;
                                      });
  areas_.insert(place, area);
  const LangTag tag(area.GetLangTag().c_str());
  const auto found = std::lower_bound(tags_.begin(), tags_.end(), tag);
  if (found == tags_.end() || !(*found == tag)) tags_.insert(found, tag);
}

size_t RoadAdmin::GetLangTagList(const LangTag** tags) const {
  *tags = tags_.empty() ? nullptr : tags_.data();
  return tags_.size();
}

size_t RoadAdmin::GetAdminArea(const LangTag* tag, const AdminArea** areas) const {
  const auto isInLanguage = [tag](const AdminArea& area) {
    return !tag || LangTag(area.GetLangTag().c_str()) == *tag;
  };
  // The areas of a language form one run, so finding its two ends is enough. An unknown language
  // gives an empty run and a null pointer.
  const auto first = std::find_if(areas_.begin(), areas_.end(), isInLanguage);
  const auto end = std::find_if_not(first, areas_.end(), isInLanguage);
  *areas = first == areas_.end() ? nullptr : &*first;
  return static_cast<size_t>(end - first);
}

std::string RoadAdmin::ToString() const {
  std::string text;
  for (const AdminArea& area : areas_) {
    if (!text.empty()) text += areaEnd;
    text += area.ToString();
  }
  return text;
}

bool RoadAdmin::FromString(std::string_view text) {
  for (const std::string& piece : split(text, areaEnd)) {
    AdminArea area;
    if (!area.FromString(piece)) return false;
    AddAdminArea(area);
  }
  return true;
}

bool RoadAdmin::operator<(const RoadAdmin& other) const {
  if (areas_.size() != other.areas_.size()) return areas_.size() < other.areas_.size();
  return areas_ < other.areas_;
}

}  // namespace Qz::MapDb

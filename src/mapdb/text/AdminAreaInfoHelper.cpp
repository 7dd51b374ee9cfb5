#include "mapdb/text/AdminAreaInfoHelper.h"

#include <algorithm>
#include <array>

#include "mapdb/plomb/PlombObject.h"
#include "mapdb/text/GeocodeStringUtils.h"

namespace Qz::MapDb {
namespace {

constexpr const char* bothSides = "&";

// Calls back with each side that the raw text names and its area.
template <typename Area>
void forEachSide(std::string_view text, bool trim, const std::array<std::string_view, 4>& tags,
                 Area area) {
  std::array<AdminAreaInfoHelper::Parts, 4> levels;  // country, state, city, sub-city
  for (size_t i = 0; i < levels.size(); ++i)
    if (!tags[i].empty()) AdminAreaInfoHelper::GetPartPage(text, tags[i], ",", levels[i], true);

  for (const char* const side : {"+", "-", bothSides}) {
    std::array<std::string, 4> names;
    bool isNamed = false, isWhole = true;
    for (size_t i = 0; i < levels.size(); ++i) {
      isNamed |= AdminAreaInfoHelper::FindSubString(levels[i], side, names[i]);
      isWhole &= !names[i].empty() || levels[i].empty();
      if (trim) AdminAreaInfoHelper::TrimLangMark(names[i]);
    }
    if (isNamed && isWhole) area(*side, Admin(names[0], names[1], names[2], names[3]));
  }
}

}  // namespace

bool AdminAreaInfoHelper::ParseAdmin(std::string_view text, Admin& admin, bool trimLangMarks) {
  std::vector<std::string> names;
  GeocodeStringUtils::Split(StringToUpper(text), "!", names);
  if (names.size() != 3 && names.size() != 4) return false;
  names.resize(4);
  if (trimLangMarks) std::for_each(names.begin(), names.end(), TrimLangMark);
  admin.Init(std::move(names[0]), std::move(names[2]), std::move(names[1]), std::move(names[3]));
  return true;
}

void AdminAreaInfoHelper::ParseAdminInfo(std::string_view text, std::vector<Admin>& admins,
                                         bool trimLangMarks) {
  for (const std::string_view piece :
       PlombStringSpliter::Split(text.substr(0, text.find('\0')), ';'))
    if (Admin admin; ParseAdmin(piece, admin, trimLangMarks)) admins.push_back(std::move(admin));
}

void AdminAreaInfoHelper::TrimLangMark(std::string& text) {
  for (size_t colon; (colon = text.rfind(':')) != text.npos;)
    text.erase(colon, std::min(text.find('\\', colon), text.size()) - colon);
}

size_t AdminAreaInfoHelper::GetPartPage(std::string_view text, std::string_view tag,
                                        std::string_view separator, Parts& parts, bool firstOnly) {
  const std::string upper = StringToUpper(text);
  for (size_t at = 0; (at = upper.find(tag, at)) != upper.npos;) {
    const size_t next = std::min(upper.find('%', at + 1), upper.size());
    std::string_view field(upper.data() + at, next - at);
    at = next;
    field.remove_prefix(std::min(tag.size(), field.size()));
    std::string side = bothSides;
    if (field.starts_with('+') || field.starts_with('-')) {
      side = field.front();
      field.remove_prefix(1);
    }
    field.remove_prefix(std::min<size_t>(1, field.size()));

    const size_t end = field.find(separator);
    if (end == field.npos) continue;
    const auto length = static_cast<size_t>(std::max(ReadPlombInt(field.substr(0, end)), 0));
    const std::string_view value = field.substr(end + separator.size(), length);
    if (firstOnly && side == bothSides) {
      if (parts.empty()) parts.emplace(side, value);
      break;
    }
    const auto [found, isNew] = parts.emplace(side, value);
    if (!isNew && !firstOnly) found->second.append("\\").append(value);
  }
  return parts.size();
}

bool AdminAreaInfoHelper::FindSubString(const Parts& parts, const std::string& side,
                                        std::string& value) {
  const auto own = parts.find(side);
  const auto found = own != parts.end() ? own : parts.find(bothSides);
  value = found != parts.end() ? found->second : "";
  return own != parts.end();
}

void AdminAreaInfoHelper::ParseRawAdminInfo(std::string_view text, std::vector<Admin>& admins,
                                            bool trimLangMarks, std::string_view countryTag,
                                            std::string_view stateTag, std::string_view cityTag,
                                            std::string_view subCityTag) {
  forEachSide(text, trimLangMarks, {countryTag, stateTag, cityTag, subCityTag},
              [&admins](char, Admin admin) { admins.push_back(std::move(admin)); });
}

void AdminAreaInfoHelper::ParseAdminAreaRaw(std::string_view text, Admin sides[2]) {
  forEachSide(text, true, {"%IC", "%L2", "%L3", "%L4"}, [sides](char side, const Admin& admin) {
    if (side != '-') sides[0] = admin;
    if (side != '+') sides[1] = admin;
  });
}

void AdminAreaInfoHelper::ParseZipCode(std::string_view text, std::set<std::string>& codes) {
  Parts parts;
  GetPartPage(text, "%PS", ",", parts, true);
  for (const auto& [side, code] : parts) codes.insert(code);
}

void AdminAreaInfoHelper::GetPartPage(std::string_view text, std::string_view tag,
                                      std::string_view endMark, std::string_view startMark,
                                      std::set<std::string>& values) {
  const std::string upper = StringToUpper(text);
  for (size_t at = 0; (at = upper.find(tag, at)) != upper.npos;) {
    at = upper.find(startMark, at + tag.size() + 1);
    if (at == upper.npos) return;
    const size_t start = at + startMark.size();
    const std::string value = upper.substr(start, upper.find(endMark, start) - start);
    values.insert(value.substr(0, value.find('|')));
  }
}

}  // namespace Qz::MapDb

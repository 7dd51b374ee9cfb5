#pragma once

#include <cstddef>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/records/Admin.h"

namespace Qz::MapDb {

// Reads admin areas from the texts that hold them. All names come out in capitals; what is none is
// left out. Any thread.
//
// The short form is "country!city!state!subcity", the last one optional, with ";" between areas.
//
// The raw form tags each name with its level and length: "%IC=3,USA%L2=2,CA". A "+" or "-" behind
// the tag says that the name is that of one side of a road only. Names may come in several
// languages: "PARIS:FRE\PARIGI:ITA".
namespace AdminAreaInfoHelper {

// By side: "+", "-", or "&" for both.
using Parts = std::map<std::string, std::string>;

bool ParseAdmin(std::string_view text, Admin& admin, bool trimLangMarks);
// Appends the areas.
void ParseAdminInfo(std::string_view text, std::vector<Admin>& admins, bool trimLangMarks);

void TrimLangMark(std::string& text);  // leaves "PARIS\PARIGI"

// Collects the values of one tag; the size of the map then. With firstOnly each side keeps its
// first value and the first value for both sides ends the search, and is left out when one side has
// a value; else further values are joined by a backslash.
size_t GetPartPage(std::string_view text, std::string_view tag, std::string_view separator,
                   Parts& parts, bool firstOnly);
// The value of the side; else that for both sides, with the result false.
bool FindSubString(const Parts& parts, const std::string& side, std::string& value);

// Appends an area for each side that the raw text names. An empty sub-city tag leaves that level
// out.
void ParseRawAdminInfo(std::string_view text, std::vector<Admin>& admins, bool trimLangMarks,
                       std::string_view countryTag, std::string_view stateTag,
                       std::string_view cityTag, std::string_view subCityTag);
// Sets the areas on the "+" and the "-" side of a road, as far as the raw text names them.
void ParseAdminAreaRaw(std::string_view text, Admin sides[2]);

// Adds the postal codes of a raw text.
void ParseZipCode(std::string_view text, std::set<std::string>& codes);

// Adds what stands between the marks behind each tag, up to its first "|".
void GetPartPage(std::string_view text, std::string_view tag, std::string_view endMark,
                 std::string_view startMark, std::set<std::string>& values);

}  // namespace AdminAreaInfoHelper
}  // namespace Qz::MapDb

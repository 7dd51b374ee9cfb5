#pragma once

#include <string>
#include <string_view>

namespace Qz::MapDb {

// The tags of an XML text without what lies between them, for files whose settings are attributes.
// A parser that calls itself for every level can take them from anywhere: a text whose elements lie
// more than a hundred deep, or that is no XML, has none.
std::string tagsOf(std::string_view text);

}  // namespace Qz::MapDb

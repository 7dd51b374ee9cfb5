#pragma once

namespace Qz::MapDb {

// A place in the tables of traffic messages, such as "107+01234": country, table, direction, code.
struct TmcId {
  char text[10] = {};  // ends with a zero
};

}  // namespace Qz::MapDb

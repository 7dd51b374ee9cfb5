#include <cstring>

#include "mapdb/attributes/AttrMgr.h"

// A library with one attribute plugin, for the loader's test. Nobody asks it for a codec.
extern "C" [[gnu::visibility("default")]] int32_t ListEncoding(
    Qz::MapDb::RegisterAttrImpl* records) {
  if (records) {
    std::strcpy(records->name, "Loaded");
    records->version = 0x3000000;
  }
  return 1;
}

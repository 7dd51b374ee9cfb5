/*
 * Counts the Init objects per function, so that a module is set up with its first and torn down
 * with its last.
 */
#include "foundation/log/Init.h"

#include <cassert>

namespace Qz::Foundation {

constinit Init::CountMap* Init::count_map = nullptr;

Init::Init(Function function) {
  if (!count_map) count_map = new CountMap;
  m_entry = count_map->find(function);
  if (m_entry == count_map->end()) {
    // Before the count exists, so a set-up that throws leaves no entry.
    function(true);
    m_entry = count_map->emplace(function, 0).first;
  }
  ++m_entry->second;
}

Init::~Init() {
  assert(count_map);
  if (--m_entry->second > 0) return;
  m_entry->first(false);
  count_map->erase(m_entry);
  if (!count_map->empty()) return;
  delete count_map;
  count_map = nullptr;
}

}  // namespace Qz::Foundation

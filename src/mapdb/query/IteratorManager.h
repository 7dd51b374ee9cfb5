#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace Qz::MapDb {

class IIterator;

// The iterators of one reader. A few free ones of each kind are kept for the next query.
class IteratorManager {
 public:
  IteratorManager();
  ~IteratorManager();

  // For a feature set's geometry kind; an unknown kind gives the iterator that finds nothing. The
  // caller gives it back.
  IIterator* GetIterator(uint8_t kind);
  void FreeIterator(IIterator* iterator);

 private:
  static constexpr size_t mostFree = 5;

  std::array<std::vector<std::unique_ptr<IIterator>>, 6> free_;
};

}  // namespace Qz::MapDb

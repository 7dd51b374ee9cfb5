#pragma once

#include <memory>

namespace CPNL {

// A part of a record that most records don't have. A copy of the record gets a copy of the part.
template <class Part>
class Owned : public std::unique_ptr<Part> {
 public:
  using std::unique_ptr<Part>::unique_ptr;
  Owned() = default;
  Owned(const Owned& other) : std::unique_ptr<Part>(other ? new Part(*other) : nullptr) {}
  Owned(Owned&&) noexcept = default;
  Owned& operator=(const Owned& other) { return *this = Owned(other); }
  Owned& operator=(Owned&&) noexcept = default;
  ~Owned() = default;
};

}  // namespace CPNL

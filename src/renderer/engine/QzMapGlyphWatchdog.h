#pragma once

#include <atomic>
#include <cstdint>

// Decides when the views must give up their labels to free cells of the glyph atlas: once in each
// shortage, and on request.
class QzMapGlyphWatchdog {
 public:
  // Any thread. During a shortage that was already answered it comes to nothing.
  void Force() { forced_ = true; }
  // Once a frame, on the drawing thread. True when the labels are to be cleared.
  bool CheckGlyphSlotCount(uint32_t unusedSlots);

 private:
  std::atomic<bool> forced_ = false;
  bool recovered_ = false;
  uint32_t loggedSlots_ = 0;
};

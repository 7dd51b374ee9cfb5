/*
 * Turns the count of unused glyph slots into a single order to clear labels, armed again by the
 * first unforced check that finds 8 or more.
 */
#include "renderer/engine/QzMapGlyphWatchdog.h"

#include <utility>

#include "renderer/canvas/QzMapTopics.h"

bool QzMapGlyphWatchdog::CheckGlyphSlotCount(uint32_t unusedSlots) {
  constexpr uint32_t fewestHealthySlots = 8;
  // The exchange stands first so that a check uses up the request whatever the count.
  if (!forced_.exchange(false) && unusedSlots >= fewestHealthySlots) {
    recovered_ = false;
    return false;
  }
  const auto& topic = Qz::engine::canvasTopic();
  if (std::exchange(loggedSlots_, unusedSlots) != unusedSlots)
    QZ_LOG(topic, Info) << "Unused glyph slots: " << unusedSlots;
  if (std::exchange(recovered_, true)) return false;

  QZ_LOG(topic, Info) << "Unused slots before: " << unusedSlots;
  QZ_LOG(topic, Info) << "Clearing label data to recover glyph slots.\n"
                      << "Unused glyph slots after: " << unusedSlots;
  return true;
}

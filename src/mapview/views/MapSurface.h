#pragma once

#include <cstdint>
#include <memory>
#include <string>

class IQzMapEngine;

namespace Qz::MapEngine {

// One gesture on a named map view, in pixels of the surface, counted from its bottom left.
struct TouchEvent {
  enum Kind : std::int32_t {
    TouchBegin = 0,
    TouchMove = 1,
    TouchEnd = 2,
    PinchBegin = 3,
    PinchMove = 4,
    PinchEnd = 5,
    Tap = 6,
  };

  Kind kind = TouchBegin;
  std::string viewName;
  float x = 0;
  float y = 0;
  float pinch = 0;  // of the three pinch kinds only
};

// What the host's drawing surface asks of the map, past the event bus. Frames and gestures come on
// the host's drawing thread, the rest from any host thread.
class MapSurface {
 public:
  virtual ~MapSurface() = default;

  // The engine made from the configuration text; empty when that failed.
  virtual std::shared_ptr<IQzMapEngine> CreateAndInitMapEngine(
      const std::string& configuration) = 0;
  virtual std::shared_ptr<IQzMapEngine> GetMapEnginePtr() = 0;

  // One frame.
  virtual void UpdateAndRender() = 0;
  virtual void StartBuildThread(std::uint32_t intervalMs) = 0;
  virtual void StopBuildThread() = 0;
  virtual void HandleTouchEvent(const TouchEvent& event) = 0;

  // 0 for an unknown view.
  virtual std::int32_t GetOGLEngineState(const std::string& viewName) = 0;
  // Copies the pixels of a region, four bytes each and never more than width * height of them, and
  // tells how many bytes it wrote. Leaves the size as it is when there are none.
  virtual void GetSnapshot(const std::string& viewName, int x, int y, int width, int height,
                           void* buffer, int& filledSize) = 0;
};

}  // namespace Qz::MapEngine

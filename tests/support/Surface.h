#pragma once

#include "support/Picture.h"

namespace support {

// An OpenGL ES 2 context on a screen that nobody sees (RGBA8, depth 24), drawn in software. It is
// current on the thread that makes it. Throws when the machine has none to give.
class Surface {
 public:
  Surface(int width, int height);
  ~Surface();
  Surface(const Surface&) = delete;
  Surface& operator=(const Surface&) = delete;

  // To hand it to another thread: release here, then take it there.
  void makeCurrent() const;
  void release() const;

  int width() const { return width_; }
  int height() const { return height_; }
  // Of the frame buffer that is bound. Alpha is 255 throughout, as on a screen.
  Picture picture() const;

  // For RenderInterface::InitGraphicsLibrary.
  static void* lookUp(const char* name);

 private:
  const int width_, height_;
  void *display_, *surface_, *context_;
};

}  // namespace support

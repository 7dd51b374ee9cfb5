/*
 * Gives a test an OpenGL ES 2 context that draws into an offscreen buffer, without a window
 * system. The constructor opens the display, picks a configuration, makes the buffer and context
 * and makes them current on the calling thread. To draw from another thread, release the context
 * on the first and make it current on the second. The pixels can then be read back as a picture.
 */
#include "support/Surface.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>
#include <stdlib.h>

#include <stdexcept>

#include "support/Folders.h"

namespace support {
namespace {

// eglGetError() reports on the latest EGL call of this thread, so no other may come between the
// failure and this check.
void require(bool success, const std::string& what) {
  if (!success)
    throw std::runtime_error(what + " failed with EGL error " + std::to_string(eglGetError()));
}

// It is never terminated: that would unload the driver, and leave what it keeps looking like leaks.
EGLDisplay openDisplay() {
  // The variables have to be set before eglInitialize() loads the driver. The last argument, 0,
  // keeps a value that the environment already has.
  setenv("LIBGL_ALWAYS_SOFTWARE", "1", 0);
  // Tests run side by side already, and the sanitizers cannot see into the driver's threads.
  setenv("LP_NUM_THREADS", "0", 0);
  // Without a cache it has no program binaries.
  setenv("MESA_SHADER_CACHE_DIR", buildPath("").c_str(), 0);
  EGLDisplay display =
      eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
  // Initialising a display again has no effect, so each Surface may come through here.
  require(eglInitialize(display, nullptr, nullptr), "eglInitialize");
  return display;
}

EGLConfig chooseConfig(EGLDisplay display) {
  const EGLint wanted[][2] = {{EGL_SURFACE_TYPE, EGL_PBUFFER_BIT},
                              {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT},
                              {EGL_BUFFER_SIZE, 32},
                              {EGL_ALPHA_SIZE, 8},
                              {EGL_DEPTH_SIZE, 24},
                              {EGL_NONE}};
  EGLConfig config = nullptr;
  EGLint count = 0;
  // The pairs lie in memory as the flat list that EGL expects. The call also succeeds when nothing
  // matches, hence the test of the count.
  require(eglChooseConfig(display, wanted[0], &config, 1, &count) && count == 1, "eglChooseConfig");
  return config;
}

}  // namespace

Surface::Surface(int width, int height) : width_(width), height_(height), display_(openDisplay()) {
  EGLConfig config = chooseConfig(display_);
  const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
  surface_ = eglCreatePbufferSurface(display_, config, size);
  context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, version);
  require(surface_ && context_, "making a context");
  makeCurrent();
}

Surface::~Surface() {
  // EGL puts off destroying a context while it is current, so it is let go first.
  release();
  eglDestroyContext(display_, context_);
  eglDestroySurface(display_, surface_);
}

void Surface::makeCurrent() const {
  require(eglMakeCurrent(display_, surface_, surface_, context_), "eglMakeCurrent");
}

// Unchecked, since the destructor calls it and must not throw.
void Surface::release() const {
  eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

Picture Surface::picture() const {
  Picture picture{width_, height_, std::vector<Rgba>(width_ * height_)};
  for (int y = 0; y < height_; ++y) {
    // OpenGL counts rows from the bottom and the picture from the top: at a height of 100, row 0
    // is read from 99. The context must be current on the calling thread.
    glReadPixels(0, height_ - 1 - y, width_, 1, GL_RGBA, GL_UNSIGNED_BYTE,
                 &picture.pixels[y * width_]);
  }
  // What the drawing left in the alpha channel does not reach the picture.
  for (Rgba& pixel : picture.pixels) pixel.alpha = 255;
  return picture;
}

// A result that is not null does not prove that the driver supports the function.
void* Surface::lookUp(const char* name) { return reinterpret_cast<void*>(eglGetProcAddress(name)); }

}  // namespace support

// The native half of Surface.java. It is the host's own: the SDK draws into whatever context is
// current.
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <jni.h>

extern "C" JNIEXPORT jboolean JNICALL Java_Surface_open(JNIEnv*, jclass, jint width, jint height) {
  // The rows of two lie in memory as one flat list of names and values, which EGL reads up to
  // EGL_NONE.
  const EGLint wanted[][2] = {{EGL_SURFACE_TYPE, EGL_PBUFFER_BIT},
                              {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT},
                              {EGL_BUFFER_SIZE, 32},
                              {EGL_ALPHA_SIZE, 8},
                              {EGL_DEPTH_SIZE, 24},
                              {EGL_NONE}};
  const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};

  // This platform needs no window system; the drawing goes to a pbuffer.
  EGLDisplay display =
      eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
  EGLConfig config = nullptr;
  EGLint count = 0;
  // eglChooseConfig also succeeds when nothing matches, hence the look at count.
  if (!eglInitialize(display, nullptr, nullptr) ||
      !eglChooseConfig(display, wanted[0], &config, 1, &count) || count != 1)
    return JNI_FALSE;
  EGLSurface surface = eglCreatePbufferSurface(display, config, size);
  EGLContext context = eglCreateContext(display, config, EGL_NO_CONTEXT, version);
  // The context becomes current on the calling thread only, so drawing has to happen there.
  return surface && context && eglMakeCurrent(display, surface, surface, context);
}

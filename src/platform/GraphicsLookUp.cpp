#include "platform/GraphicsLookUp.h"

#include <dlfcn.h>

#include <initializer_list>

namespace Qz::Platform {

// The context is the host's, so EGL is borrowed from the process and not linked.
void* lookUpGraphicsFunction(const char* name) {
  for (const char* file : {"libEGL.so.1", "libEGL.so"}) {
    void* const egl = dlopen(file, RTLD_LAZY | RTLD_NOLOAD);
    if (!egl) continue;
    const auto lookUp = reinterpret_cast<void* (*)(const char*)>(dlsym(egl, "eglGetProcAddress"));
    void* const address = lookUp ? lookUp(name) : nullptr;
    dlclose(egl);
    return address;
  }
  return nullptr;
}

}  // namespace Qz::Platform

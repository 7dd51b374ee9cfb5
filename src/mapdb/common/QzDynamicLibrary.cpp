#include "mapdb/common/QzDynamicLibrary.h"

#include <dlfcn.h>

#include <cstdio>

namespace Qz::MapDb {

std::string QzDynamicLibrary::DllGetLastError() {
  const char* const text = dlerror();
  return text ? text : "";
}

int QzDynamicLibrary::LoadDynamicLibrary(const char* path) {
  if (!path || !*path) return -1;
  handle_ = dlopen(path, RTLD_NOW);
  if (handle_) return 0;
  std::fprintf(stderr, "Load library error %s, %s", path, DllGetLastError().c_str());
  return -1;
}

void* QzDynamicLibrary::GetFunction(const char* name) const {
  if (!handle_) return nullptr;
  void* const function = dlsym(handle_, name);
  if (!function)
    std::fprintf(stderr, "Load function error %s, %s", name, DllGetLastError().c_str());
  return function;
}

int QzDynamicLibrary::UnLoadDynamicLibrary() {
  if (!handle_) return -1;
  const int result = dlclose(handle_);
  handle_ = nullptr;
  return result;
}

}  // namespace Qz::MapDb

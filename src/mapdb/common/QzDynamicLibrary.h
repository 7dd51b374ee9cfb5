#pragma once

#include <string>

namespace Qz::MapDb {

// A shared library loaded at run time. It stays loaded past the object until it is unloaded.
class QzDynamicLibrary {
 public:
  int LoadDynamicLibrary(const char* path);   // 0, or -1
  void* GetFunction(const char* name) const;  // null when the library does not export it
  int UnLoadDynamicLibrary();                 // 0; -1 when nothing is loaded
  bool IsLoaded() const { return handle_ != nullptr; }

  static std::string DllGetLastError();

 private:
  void* handle_ = nullptr;
};

}  // namespace Qz::MapDb

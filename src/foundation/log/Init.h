#pragma once

#include <cstdint>
#include <map>

namespace Qz::Foundation {

// Sets a module up before anything in a translation unit needs it: each unit defines a static Init
// with the module's function, which is called with true when the first is made and with false when
// the last is gone. For static initialisation and its end only, in one thread.
class Init {
 public:
  using Function = void (*)(bool setUp);

  explicit Init(Function function);
  ~Init();
  Init(const Init&) = delete;
  Init& operator=(const Init&) = delete;

 private:
  using CountMap = std::map<Function, int32_t>;

  static CountMap* count_map;  // null while there is no Init
  CountMap::iterator m_entry;
};

}  // namespace Qz::Foundation

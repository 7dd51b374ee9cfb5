#pragma once

#include <atomic>
#include <string>

namespace Qz {

class NavigationSDKUtil {
 public:
  // Crashes the process, so that a host can try its crash reports.
  static void DebugCrash();

  static void EnableCNMAPTEST(bool enable) { m_bCNTestFlag = enable; }
  static bool GetCNTestFlag() { return m_bCNTestFlag; }

 private:
  static inline std::atomic<bool> m_bCNTestFlag = false;
};

// Rewrites quotes, line feeds and tabs for display in markup.
void replaceSpecialCharacters(std::string& text);

}  // namespace Qz

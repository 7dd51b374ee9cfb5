#pragma once

#include <string>

namespace Qz::Common {

// Brings what an older version left in the data cache path into today's form. It runs at the start,
// before anything reads there. What fails is skipped.
class AppUpgrade {
 public:
  // Also marks the folder as this version's, so that an upgrade is tried once.
  bool CheckNeedUpgrade();
  void Upgrade() const;

 private:
  static void UpgradeFrom11Or12();
  static bool TransformTaskRecordFile();

  std::string oldVersion_;
};

}  // namespace Qz::Common

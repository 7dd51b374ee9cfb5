#pragma once

#include <string>

namespace Qz::Common {

// Brings what an older version left in the data cache path into today's form. It runs at the start,
// before anything but the settings is read there; those are read again. What fails is skipped.
class AppUpgrade {
 public:
  // These mark the folder as this version's, which ends the upgrades. One from 1.1 or 1.2 is marked
  // only when it is done: after a kill it runs again.
  bool CheckNeedUpgrade();
  void Upgrade() const;

 private:
  bool IsFrom11Or12() const;
  static bool UpgradeFrom11Or12();
  static bool TransformTaskRecordFile();

  std::string oldVersion_;
};

}  // namespace Qz::Common

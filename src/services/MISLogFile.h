#pragma once

#include <vector>

#include "messages/public/NavigationSDKBase/MISLogEvents.h"

// "tmp/mislog.bin" in the data cache path: serialised usage records, each followed by "+|+". For
// one thread at a time.
namespace Qz::MISReport::MISLogFile {

using Records = std::vector<DerUvo::Events::SendMISLog>;

// Without what is damaged or cut off.
Records load();
// No records, no file.
void save(const Records& records);

}  // namespace Qz::MISReport::MISLogFile

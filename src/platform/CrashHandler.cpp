#include "platform/CrashHandler.h"

#include <client/linux/handler/exception_handler.h>
#include <dlfcn.h>

#include "platform/Log.h"

namespace Qz::Platform {
namespace {

// The virtual machine itself looks for this name to learn whether signals are chained.
bool chainsSignals() {
#ifdef __ANDROID__
  return true;
#else
  return dlsym(RTLD_DEFAULT, "JVM_get_signal_action") != nullptr;
#endif
}

// Runs in the crashing process: no locks and no memory.
bool OnMinidumpWritten(const google_breakpad::MinidumpDescriptor& descriptor, void*,
                       bool succeeded) {
  logInCrash("NavigationSDKCrashLog", "Crashed!!! Dump path: ", descriptor.path());
  return succeeded;
}

}  // namespace

bool installCrashHandler(const std::string& folder) {
  if (!chainsSignals()) {
    log(LogPriority::Warn, "NavigationSDKCrashLog",
        "No crash dumps: the virtual machine runs without libjsig");
    return false;
  }
  const google_breakpad::MinidumpDescriptor descriptor(folder);
  static const auto* const handler = new google_breakpad::ExceptionHandler(
      descriptor, nullptr, OnMinidumpWritten, nullptr, true, -1);
  return handler != nullptr;
}

}  // namespace Qz::Platform

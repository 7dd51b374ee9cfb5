/*
 * Sends log lines to the hook if one is set, and otherwise to Android's log or to stderr. Lines
 * from a crash take a path of their own, past the hook and its lock.
 */
#include "platform/Log.h"

#include <sys/uio.h>

#include <cstdio>
#include <cstring>
#include <mutex>

#ifdef __ANDROID__
extern "C" int __android_log_print(int priority, const char* tag, const char* format, ...);
#endif

namespace Qz::Platform {
namespace {

struct Hook {
  std::mutex lock;
  LogHook call;  // guarded by lock
};

Hook& hook() {
  static Hook* const instance = new Hook;  // threads may still log while the process ends
  return *instance;
}

void write(LogPriority priority, const char* tag, const std::string& text) {
#ifdef __ANDROID__
  // The text goes in as an argument, so a percent sign in it is not read as a format.
  __android_log_print(static_cast<int>(priority), tag, "%s", text.c_str());
#else
  const char letter = priority == LogPriority::Error  ? 'E'
                      : priority == LogPriority::Warn ? 'W'
                                                      : 'I';
  const bool ended = !text.empty() && text.back() == '\n';
  std::fprintf(stderr, "%c/%s: %s%s", letter, tag, text.c_str(), ended ? "" : "\n");
#endif
}

}  // namespace

void log(LogPriority priority, const char* tag, const std::string& text) {
  LogHook call;
  {
    const std::lock_guard guard(hook().lock);
    // Copied under the lock and called outside it, so a hook may itself log or set another hook
    // without a deadlock.
    call = hook().call;
  }
  if (call)
    call(priority, tag, text);
  else
    write(priority, tag, text);
}

void logInCrash(const char* tag, const char* text, const char* detail) {
#ifdef __ANDROID__
  __android_log_print(static_cast<int>(LogPriority::Error), tag, "%s%s\n", text, detail);
#else
  const char* const parts[] = {"E/", tag, ": ", text, detail, "\n"};
  // The parts are written from where they lie, in one call, with no buffer to allocate.
  iovec pieces[std::size(parts)];
  for (size_t i = 0; i < std::size(parts); ++i)
    pieces[i] = {const_cast<char*>(parts[i]), std::strlen(parts[i])};
  if (writev(2, pieces, std::size(pieces)) < 0) return;  // nobody is left to be told
#endif
}

void setLogHook(LogHook call) {
  const std::lock_guard guard(hook().lock);
  hook().call = std::move(call);
}

}  // namespace Qz::Platform

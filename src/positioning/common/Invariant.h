#pragma once

namespace CPNL {

// The engine goes on when one of its invariants is broken: it logs the condition with its place and
// takes a safe way out. Any thread may call these; the place is always the caller's.
void ReportBroken(const char* condition, const char* file = __builtin_FILE(),
                  int line = __builtin_LINE(), const char* function = __builtin_FUNCTION());

// Returns `holds`, and reports the condition when it doesn't:
//   if (!Expect(count > 0, "count>0")) return 0;
inline bool Expect(bool holds, const char* condition, const char* file = __builtin_FILE(),
                   int line = __builtin_LINE(), const char* function = __builtin_FUNCTION()) {
  if (!holds) [[unlikely]]
    ReportBroken(condition, file, line, function);
  return holds;
}

}  // namespace CPNL

#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "routing/costs/RcmItem.h"

namespace micro {

// The route cost models of the process, by route style. Any thread may call it.
class RcmMan {
 public:
  static RcmMan* GetInstance();

  void Reset();
  // Adds the file's models, each in place of an earlier one of its style. False when the file or
  // one of its models cannot be read; those before it stay.
  bool OpenRcm(const std::string& path);

  std::shared_ptr<const RcmItem> GetRcm(int32_t style) const;  // null for none
  bool IsEmpty() const;

 private:
  mutable std::mutex lock_;  // guards models_
  std::map<int32_t, std::shared_ptr<const RcmItem>> models_;
};

}  // namespace micro

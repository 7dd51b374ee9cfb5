#pragma once

#include <future>
#include <memory>
#include <mutex>

#include "host/NavigationSDK.h"

namespace Qz {

// Where the host's calls find the running system. Any thread may call anything at any time.
class SdkSlot {
 public:
  // Does nothing while the system runs. Throws what the start throws.
  void start();
  // Waits for those who have borrowed the system, then stops it. Refused on the bus thread, which
  // it would have to join.
  void stop();
  // Null while the system is off. For the length of one call, which must not be stop.
  std::shared_ptr<NavigationSDK> borrow() const;

 private:
  std::mutex changeLock_;  // held through a start or a stop; guards the next two
  std::shared_ptr<NavigationSDK> owned_;
  std::future<void> allReturned_;

  mutable std::mutex lentLock_;  // taken inside changeLock_
  // The same object under a count of its own: the last borrower never runs the destructor.
  std::shared_ptr<NavigationSDK> lent_;
};

}  // namespace Qz

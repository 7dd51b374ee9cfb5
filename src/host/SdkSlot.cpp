#include "host/SdkSlot.h"

#include <utility>

#include "platform/Log.h"

namespace Qz {

void SdkSlot::start() {
  if (NavigationSDK::IsBusThread())
    return;  // it runs; and a stop may hold the lock and wait for us
  const std::lock_guard change(changeLock_);
  if (owned_) return;
  owned_ = NavigationSDK::CreateHybridInstance();
  if (!owned_) return;
  const auto returned = std::make_shared<std::promise<void>>();
  allReturned_ = returned->get_future();
  const std::lock_guard guard(lentLock_);
  lent_.reset(owned_.get(), [returned](NavigationSDK*) { returned->set_value(); });
}

void SdkSlot::stop() {
  if (NavigationSDK::IsBusThread()) {
    Platform::log(Platform::LogPriority::Error, "NavigationSDK",
                  "uninit refused: it was called from inside sendToJavaBus");
    return;
  }
  const std::lock_guard change(changeLock_);
  if (!owned_) return;
  {
    const std::lock_guard guard(lentLock_);
    lent_.reset();
  }
  allReturned_.wait();
  owned_.reset();
}

std::shared_ptr<NavigationSDK> SdkSlot::borrow() const {
  const std::lock_guard guard(lentLock_);
  return lent_;
}

}  // namespace Qz

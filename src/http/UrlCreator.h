#pragma once

#include <memory>
#include <mutex>

#include "http/AbstractUrl.h"

namespace Qz::Url {

// Makes the implementation of each new QzUrl, with the installed factory. Any thread may call.
class UrlCreator {
 public:
  // Made at the first call and never destroyed.
  static std::shared_ptr<UrlCreator> GetInstance();

  // An empty pointer changes nothing.
  void SetUrlFactory(std::shared_ptr<AbstractUrlFactory> factory);
  std::shared_ptr<AbstractUrlFactory> GetDefaultUrlFactory() const { return m_defaultFactory; }
  std::shared_ptr<AbstractUrl> CreateUrl();

 private:
  UrlCreator();

  const std::shared_ptr<AbstractUrlFactory> m_defaultFactory;
  std::mutex m_lock;
  std::shared_ptr<AbstractUrlFactory> m_factory;  // guarded by m_lock
};

}  // namespace Qz::Url

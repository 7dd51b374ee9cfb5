#include "http/UrlCreator.h"

#include "http/DefaultUrl.h"

namespace Qz::Url {

UrlCreator::UrlCreator()
    : m_defaultFactory(std::make_shared<DefaultUrlFactory>()), m_factory(m_defaultFactory) {}

std::shared_ptr<UrlCreator> UrlCreator::GetInstance() {
  static const auto* const instance = new std::shared_ptr<UrlCreator>(new UrlCreator);
  return *instance;
}

void UrlCreator::SetUrlFactory(std::shared_ptr<AbstractUrlFactory> factory) {
  const std::lock_guard guard(m_lock);
  if (factory) m_factory = std::move(factory);
}

std::shared_ptr<AbstractUrl> UrlCreator::CreateUrl() {
  std::unique_lock guard(m_lock);
  const auto factory = m_factory;
  guard.unlock();
  return factory->CreateUrl();
}

}  // namespace Qz::Url

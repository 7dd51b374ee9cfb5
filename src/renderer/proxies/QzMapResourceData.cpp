/*
 * Carries bytes and a result from the thread that delivers them to those that read or wait, with
 * one mutex for both. The bytes must be set before the result, since a waiter may read them as
 * soon as it wakes. Creation, result and destruction are each counted in the process's statistics.
 */
#include "renderer/proxies/QzMapResourceData.h"

#include <chrono>

#include "foundation/log/TopicLog.h"
#include "renderer/proxies/QzMapStatistics.h"

namespace {
const Qz::Foundation::Topic topic("QzMapResourceData");
}

QzMapResourceData::QzMapResourceData(std::string name) : m_resourceName(std::move(name)) {
  if (m_resourceName.empty()) {
    QZ_LOG(topic, Warning) << "QzMapResourceData: Resource requested with no name!\n";
  }
  QzMapStatistics::Instance()->LogResourceRequestCreated();
}

QzMapResourceData::~QzMapResourceData() {
  QzMapStatistics::Instance()->LogResourceRequestDestroyed();
}

void QzMapResourceData::SetResource(QzMapResource resource) {
  const std::lock_guard lock(m_mutex);
  m_resource = std::move(resource);
}

QzMapResource QzMapResourceData::GetResource() const {
  const std::lock_guard lock(m_mutex);
  return m_resource;
}

void QzMapResourceData::SetRequestResult(eQzMapRequestResult result) {
  QzMapStatistics::Instance()->LogResourceRequestResult(result);
  const std::string name = m_resourceName.empty() ? "Unnamed resource completed" : LoggedName();
  if (result == eQzMapRequestResult_Complete) {
    QZ_LOG(topic, Info) << "QzMapResourceData: " << name << ": Complete";
  } else {
    QZ_LOG(topic, Warning) << "QzMapResourceData: " << name
                           << (result == eQzMapRequestResult_Fail ? ": Fail" : ": NotFound");
  }
  // Locked only now, so that counting and logging hold up no reader.
  const std::lock_guard lock(m_mutex);
  m_result = result;
  m_done.notify_all();
}

eQzMapRequestResult QzMapResourceData::Wait(long milliseconds) {
  std::unique_lock lock(m_mutex);
  // The predicate returns at once if the result came before the wait, and resumes waiting after a
  // spurious wake-up.
  m_done.wait_for(lock, std::chrono::milliseconds(milliseconds),
                  [this] { return m_result.has_value(); });
  // Running out of time does not end the request: a result may still come, and a later Wait then
  // returns it.
  return m_result.value_or(eQzMapRequestResult_Fail);
}

#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>

#include "renderer/proxies/QzMapDataRequest.h"
#include "renderer/proxies/QzMapResource.h"

// A request for the bytes of a file below the resource root, or of a URL. A proxy calls SetResource
// if it has them, then SetRequestResult. Any thread may call it.
class QzMapResourceData : public QzMapDataRequest {
 public:
  explicit QzMapResourceData(std::string name);
  ~QzMapResourceData() override;

  const std::string& GetResourceName() const { return m_resourceName; }
  void SetResource(QzMapResource resource);
  QzMapResource GetResource() const;

  // Wakes those who wait, so an override does its own work first and calls this last.
  void SetRequestResult(eQzMapRequestResult result) override;
  // The result, or "fail" when there is none within the time.
  eQzMapRequestResult Wait(long milliseconds);

 protected:
  // The name as it may be logged: a URL's query can hold a key.
  std::string LoggedName() const { return m_resourceName.substr(0, m_resourceName.find('?')); }

 private:
  const std::string m_resourceName;
  mutable std::mutex m_mutex;  // guards what follows
  std::condition_variable m_done;
  std::optional<eQzMapRequestResult> m_result;
  QzMapResource m_resource;
};

// A request for a shader file.
class QzMapShaderData : public QzMapResourceData {
 public:
  using QzMapResourceData::QzMapResourceData;
  QzMapResource GetProgram() const { return GetResource(); }
};

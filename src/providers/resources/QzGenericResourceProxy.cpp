#include "providers/resources/QzGenericResourceProxy.h"

#include "foundation/log/TopicLog.h"
#include "http/HttpHeaders.h"

namespace {

const Qz::Foundation::Topic proxyTopic("QzGenericResourceProxy");

constexpr unsigned workersEach = 4;

bool isUrl(const QzMapResourceData& request) {
  return request.GetResourceName().find("://") != std::string::npos;
}

}  // namespace

QzGenericResourceProxy::QzGenericResourceProxy(QzFileTranslate::Function translate)
    : urls_(workersEach), files_(translate, workersEach) {
  QZ_LOG(proxyTopic, Info) << "Constructing generic resource proxy";
}

bool QzGenericResourceProxy::RequestResourceSynchronously(
    const std::shared_ptr<QzMapResourceData>& request) {
  return request && !isUrl(*request) && files_.HandleRequestSynchronously(request);
}

void QzGenericResourceProxy::RequestResource(const std::shared_ptr<QzMapResourceData>& request,
                                             int priority) {
  if (!request) {
    QZ_LOG(proxyTopic, Warning) << "Requested resource with null data pointer.";
    return;
  }
  const auto name = [&] { return Qz::Url::urlForLog(request->GetResourceName()); };
  QZ_LOG(proxyTopic, Info) << "Requesting resource" << name();
  if (isUrl(*request)) {
    QZ_LOG(proxyTopic, Info) << "Pushing URL:" << name() << " to URL loader.";
    urls_.Push(request, priority);
  } else {
    QZ_LOG(proxyTopic, Info) << "Pushing File:" << name() << " to File loader.";
    files_.Push(request, priority);
  }
}

void QzGenericResourceProxy::CancelRequest(const std::shared_ptr<QzMapResourceData>& request) {
  if (request) isUrl(*request) ? urls_.Cancel(request) : files_.Cancel(request);
}

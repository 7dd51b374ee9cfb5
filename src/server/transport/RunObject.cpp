#include "server/transport/RunObject.h"

#include <google/protobuf/message_lite.h>

#include "http/QzUrlPool.h"
#include "server/transport/HttpChunkResponse.h"
#include "server/transport/WriteHttpChunk.h"

namespace Qz::Network {
namespace {

template <typename Transfer>
QzUrl::ErrorCode withPooledUrl(const Proxies::CServerRequest& request, Transfer transfer) {
  const std::string& address = request.m_url;
  if (address.empty()) return QzUrl::UNSPECIFIED;  // says nothing about the network: not recorded
  auto url = QzUrlPool::GetInstance()->Get(address);
  // An upload ends by its body, whose last words may be those of the cancellation.
  url->CancelOn(request.m_upload ? nullptr : &request.m_bCancel);
  const QzUrl::ErrorCode code = transfer(*url);
  url->CancelOn(nullptr);
  QzUrlPool::GetInstance()->Release(url);
  return code;
}

std::string_view viewOf(const std::vector<char>& bytes) { return {bytes.data(), bytes.size()}; }

}  // namespace

void RunObject::BuildRequest() {
  if (!body_.empty()) return;
  for (const auto& [name, data] : request_->m_packageList)
    Proxies::appendPackage(body_, name, data);
  const auto appendCommon = [this](const char* name, const auto& own, const auto& shared) {
    auto message = own.lock();
    if (!message) message = shared;
    if (message) Proxies::appendPackage(body_, name, message->SerializePartialAsString());
  };
  appendCommon(Proxies::profilePackage, request_->m_ownUserProfile, request_->m_sharedUserProfile);
  appendCommon(Proxies::gpsPackage, request_->m_ownGpsFix, request_->m_sharedGpsList);
}

std::string RunObject::BuildUDPRequest(const Proxies::CServerRequest& request) {
  std::string body;
  for (const auto& package : request.m_packageList) body += package.m_packageData;
  return body;
}

QzUrl::ErrorCode RunObject::Run() {
  if (request_->m_bCancel) return QzUrl::OK;
  BuildRequest();
  if (request_->m_bChunkResponse) return RunStreamed();
  std::vector<char> reply;
  std::vector<std::string> headers;
  const auto code = withPooledUrl(
      *request_, [&](QzUrl& url) { return url.Post(request_->m_url, body_, reply, headers); });
  if (code != QzUrl::OK) return code;
  if (isHtml(headers))
    NetworkError(QzUrl::HTTP_ERROR);
  else
    NetworkRequestFinished(viewOf(reply));
  return QzUrl::OK;
}

QzUrl::ErrorCode RunObject::RunStreamed() {
  toSkip_ = handedOn_;
  bool damaged = false;
  const auto chunkEnd = [this] {
    if (request_->m_responseHandler && !request_->m_bCancel)
      request_->m_responseHandler->HttpChunkEnd();
  };
  HttpChunkResponse reply(
      [&](std::string_view packages) {
        damaged = !HandOnPackages(packages);
        return !damaged;
      },
      chunkEnd);
  const auto code = withPooledUrl(*request_, [&](QzUrl& url) {
    return url.Post(request_->m_url, body_, reply, reply.m_headers);
  });
  if (code != QzUrl::OK && !damaged) return code;
  if (damaged || isHtml(reply.m_headers) ||
      (!reply.HasUnits() && !HandOnPackages(reply.WholeBody()))) {
    NetworkError(QzUrl::HTTP_ERROR);
    return QzUrl::OK;
  }
  if (!reply.HasUnits()) chunkEnd();
  Finish();
  return QzUrl::OK;
}

QzUrl::ErrorCode RunObject::RunGet() {
  if (request_->m_bCancel) return QzUrl::OK;
  std::vector<char> reply;
  std::vector<std::string> headers;
  const auto code = withPooledUrl(
      *request_, [&](QzUrl& url) { return url.Get(request_->m_url, reply, headers, 0); });
  if (code != QzUrl::OK) return code;
  const auto& packages = request_->m_packageList;
  HandOn({packages.empty() ? "undefined" : packages[0].m_packageName.c_str(), viewOf(reply)});
  Finish();
  return QzUrl::OK;
}

QzUrl::ErrorCode RunObject::HttpChunkRun(std::chrono::milliseconds limit) {
  if (request_->m_bCancel) return QzUrl::OK;
  WriteHttpChunk& body = *request_->m_upload;
  body.StartClock(limit);
  std::vector<char> reply;
  std::vector<std::string> headers;
  const auto code = withPooledUrl(
      *request_, [&](QzUrl& url) { return url.Post(request_->m_url, body, reply, headers); });
  body.Close();
  if (code == QzUrl::OK) NetworkRequestFinished(viewOf(reply));
  return code;
}

bool RunObject::HandOnPackages(std::string_view bytes) {
  if (request_->m_bCancel) return true;
  const auto packages = Proxies::ParseResponse(bytes);
  if (!packages) return false;
  for (const auto& package : *packages) HandOn(package);
  return true;
}

void RunObject::HandOn(const Proxies::PackageView& package) {
  if (const auto known = toSkip_.find(package.name); known != toSkip_.end()) {
    toSkip_.erase(known);
    return;
  }
  handedOn_.emplace(package.name);
  if (request_->m_responseHandler && !request_->m_bCancel)
    request_->m_responseHandler->GetResponse(*request_, package.name, package.data);
}

void RunObject::NetworkRequestFinished(std::string_view body) {
  if (HandOnPackages(body))
    Finish();
  else
    NetworkError(QzUrl::HTTP_ERROR);
}

void RunObject::Finish() const {
  if (request_->m_bCancel || !request_->m_responseHandler) return;
  if (handedOn_.empty())
    NetworkError(QzUrl::FAILED);
  else
    request_->m_responseHandler->ReplyEnded(*request_);
}

void RunObject::NetworkError(QzUrl::ErrorCode code) const {
  if (request_->m_responseHandler && !request_->m_bCancel)
    request_->m_responseHandler->NetworkError(code, *request_);
}

}  // namespace Qz::Network

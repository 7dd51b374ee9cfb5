#include "server/transport/DsrProxy.h"

#include "messages/server/ProtoDSRReq.pb.h"
#include "server/transport/NetworkManager.h"
#include "server/transport/QzUtil.h"
#include "server/transport/WriteHttpChunk.h"

namespace Qz::Proxies {
namespace {

void sendChunk(const RequestPtr& request, const std::vector<char>& packages, bool last) {
  std::vector<char> chunk;
  QzUtil::writeInt(chunk, QzUtil::wordSize + packages.size());
  chunk.insert(chunk.end(), packages.begin(), packages.end());
  const auto manager = Network::NetworkManager::GetInstance();
  manager->SendChunkData(request, chunk);
  if (last) manager->SetLastChunkFlag(request);
}

}  // namespace

RequestPtr DsrProxy::CreateChunkDsrRequest(const std::string& url, HandlerPtr handler) {
  auto request = std::make_shared<CServerRequest>();
  request->m_url = url;
  request->m_responseHandler = std::move(handler);
  request->m_upload = std::make_shared<Network::WriteHttpChunk>();
  return request;
}

void DsrProxy::SendChunkDsrRequest(std::string_view action, const RequestPtr& request,
                                   const protocol::ProtoDSRReq& message, bool last) const {
  CServerRequest common;
  AppendCommonRequest(common);
  std::vector<char> packages;
  if (common.m_sharedUserProfile)
    appendPackage(packages, profilePackage, common.m_sharedUserProfile->SerializePartialAsString());
  if (common.m_sharedGpsList)
    appendPackage(packages, gpsPackage, common.m_sharedGpsList->SerializePartialAsString());
  appendPackage(packages, action, message.SerializePartialAsString());
  sendChunk(request, packages, last);
}

void DsrProxy::SendChunkDataRequest(std::string_view action, const RequestPtr& request,
                                    std::string_view audio, bool last) {
  if (audio.empty()) return;
  std::vector<char> packages;
  appendPackage(packages, action, audio);
  sendChunk(request, packages, last);
}

}  // namespace Qz::Proxies

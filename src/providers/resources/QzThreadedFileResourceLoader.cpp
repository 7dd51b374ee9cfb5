#include "providers/resources/QzThreadedFileResourceLoader.h"

#include <filesystem>
#include <fstream>

#include "foundation/log/TopicLog.h"

namespace {

const Qz::Foundation::Topic fileTopic("QzFileResourceProxy");

constexpr uintmax_t largestFile = 256 << 20;

eQzMapRequestResult load(const std::string& path, QzMapResourceData& request) {
  std::error_code error;  // also for a folder
  const uintmax_t size = std::filesystem::file_size(path, error);
  std::ifstream file;
  if (!error) file.open(path, std::ios::binary);
  if (!file.is_open()) {
    QZ_LOG(fileTopic, Warning) << "Failed to open resource file: " << path;
    return eQzMapRequestResult_NotFound;
  }
  QzMapResource resource{nullptr, static_cast<uint32_t>(size)};
  if (size <= largestFile) resource.data.reset(new uint8_t[resource.size]);
  if (!resource.data || !file.read(reinterpret_cast<char*>(resource.data.get()), resource.size)) {
    QZ_LOG(fileTopic, Warning) << "Failed to load resource file: " << path;
    return eQzMapRequestResult_Fail;
  }
  QZ_LOG(fileTopic, Info) << "Loaded file resource: " << path;
  request.SetResource(std::move(resource));
  return eQzMapRequestResult_Complete;
}

bool HandleRequest(const QzFileTranslate& translate, QzMapResourceData& request) {
  const auto result = load(translate.GetResourcePath(request.GetResourceName()), request);
  request.SetRequestResult(result);
  return result == eQzMapRequestResult_Complete;
}

}  // namespace

std::optional<std::string> QzFileTranslate::Translate(const std::string& name) const {
  if (!function_) return name;
  std::string path = function_(name);
  if (path.empty() || path == name) return std::nullopt;
  return path;
}

std::string QzFileTranslate::GetResourcePath(const std::string& name) const {
  QZ_LOG(fileTopic, Info) << "Requesting development resource: " << name;
  if (isDevMode_)
    if (const auto path = Translate(name.substr(name.rfind('/') + 1))) return *path;
  return Translate(name).value_or(name);
}

QzThreadedFileResourceLoader::QzThreadedFileResourceLoader(
    const std::shared_ptr<QzFileTranslate>& translate, unsigned workerCount)
    : QzThreadedResourceLoader(
          workerCount,
          [translate](const Request& request, Worker&) { HandleRequest(*translate, *request); }),
      translate_(translate) {}

bool QzThreadedFileResourceLoader::HandleRequestSynchronously(const Request& request) const {
  return request && HandleRequest(*translate_, *request);
}

#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "renderer/proxies/NullProxyFactory.h"
#include "renderer/proxies/QzMapResourceData.h"
#include "renderer/text/QzMapGlyphData.h"
#include "support/Folders.h"
#include "support/TemporaryFolder.h"

// Small sources for the renderer's tests, each for one thread at a time.
namespace support {

// Serves the files that a test puts in, and else those that the build makes.
class Resources : public IQzMapResourceProxy {
 public:
  using Request = std::shared_ptr<QzMapResourceData>;

  bool RequestResourceSynchronously(const Request& request) override {
    const std::string& name = asked.emplace_back(request->GetResourceName());
    const std::string bytes = files.contains(name) ? files[name] : readFile(folder + "/" + name);
    if (!bytes.empty()) request->SetResource(QzMapResource::CopyOf(bytes));
    request->SetRequestResult(bytes.empty() ? eQzMapRequestResult_NotFound
                                            : eQzMapRequestResult_Complete);
    return !bytes.empty();
  }
  void RequestResource(const Request& request, int) override {
    waiting.push_back(request);
    if (answersAtOnce) answerAll();
  }
  void CancelRequest(const Request& request) override { std::erase(waiting, request); }

  void answerAll() {
    for (const Request& request : std::exchange(waiting, {})) RequestResourceSynchronously(request);
  }

  std::string folder = resourcePath();
  std::map<std::string, std::string> files;  // an empty one is missing
  bool answersAtOnce = true;
  std::vector<Request> waiting;
  std::vector<std::string> asked;  // the names of those answered
};

// A font whose every glyph is a full block, half as wide as it is high, with a pixel on either
// side.
class BlockFont : public IQzMapGlyphProxy {
 public:
  void RequestGlyph(const std::shared_ptr<QzMapGlyphData>& request) override {
    const uint32_t height = request->GetFontSize(), width = height / 2;
    QzBitmap block(nullptr, width, height, Qz::Graphics::eColorFormat_Alpha);
    if (request->GetCode() != ' ') QzSetChannel(block, 0, 255);
    auto info = std::make_shared<QzMapGlyphInfo>();
    info->code = request->GetCode();
    info->size = height;
    info->origin = {-1, 0};
    info->center = {width / 2.0f, height / 2.0f};
    info->horizontalAdvance = width + 2;
    info->verticalAdvance = height + 2;
    request->SetGlyph(info, block);
    request->SetRequestResult(eQzMapRequestResult_Complete);
    ++requestCount;
  }
  void CancelRequest(const std::shared_ptr<QzMapGlyphData>&) override {}

  int requestCount = 0;
};

struct Proxies : NullProxyFactory {
  IQzMapResourceProxyPtr GetResourceProxy() override { return resources; }
  std::shared_ptr<IQzMapGlyphProxy> GetGlyphProxy() override { return font; }

  std::shared_ptr<Resources> resources = std::make_shared<Resources>();
  std::shared_ptr<BlockFont> font = std::make_shared<BlockFont>();
};

}  // namespace support

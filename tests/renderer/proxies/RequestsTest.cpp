/*
 * Follows requests from their creation to their result: who is woken, what is counted and logged,
 * and who receives the bytes. Configuration and model requests are answered at once by the support
 * proxies and pass what was found to a Receiver, which stands in for both targets. The last test
 * covers a proxy factory that forwards to whichever factory is set at the moment.
 */
#include <gmock/gmock.h>

#include <future>

#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/proxies/QzMap3DModelData.h"
#include "renderer/proxies/QzMapConfigData.h"
#include "renderer/proxies/QzMapInternalProxyFactory.h"
#include "renderer/proxies/QzMapStatistics.h"
#include "support/LogLines.h"
#include "support/RendererProxies.h"

namespace {

TEST(ResourceRequest, WakesAllWhoWaitAndIsCounted) {
  // The statistics are one object for the whole process, so the counts below assume that no
  // earlier test left a request pending or ended one as NotFound.
  const QzMapStatistics& statistics = *QzMapStatistics::Instance();
  support::LogLines log;
  {
    QzMapResourceData request("http://localhost/a.png?key=secret");
    EXPECT_EQ(statistics.ResourcePending(), 1);
    // Without a result, a wait that runs out reports Fail.
    EXPECT_EQ(request.Wait(0), eQzMapRequestResult_Fail);
    const auto wait = [&] { return request.Wait(100'000); };
    auto first = std::async(std::launch::async, wait),
         second = std::async(std::launch::async, wait);
    // The result may come before or after the two begin to wait, and both must get it.
    request.SetRequestResult(eQzMapRequestResult_NotFound);
    EXPECT_EQ(first.get(), eQzMapRequestResult_NotFound);
    EXPECT_EQ(second.get(), eQzMapRequestResult_NotFound);
  }
  EXPECT_EQ(statistics.ResourcePending(), 0);
  EXPECT_EQ(statistics.ResourceResults(eQzMapRequestResult_NotFound), 1);
  // The log leaves out the query, and with it the key.
  EXPECT_EQ(log.count("QzMapResourceData: http://localhost/a.png: NotFound"), 1);
}

struct Receiver {
  void Reconfigure(const QzMapConfigData::Text& bytes) {
    text.append(bytes->begin(), bytes->end());
  }
  void AddBinaryData(const QzMapTextureLoaderPtr&, QzMapBytes bytes, uint32_t size) {
    // Text is appended, so a second delivery would show up in the comparison.
    text += QzMapResource{bytes, size}.View();
  }
  std::string text;
};

TEST(ResourceRequest, HandsOnWhatWasFoundAndNothingElse) {
  const auto proxies = std::make_shared<support::Proxies>();
  proxies->resources->files["found"] = R"({"a":2})";
  const auto conf = std::make_shared<QzMapConf>(R"({"a":1})");
  const auto loader = std::make_shared<QzMapTextureLoader>(nullptr, proxies, conf);
  const auto canvas = std::make_shared<Receiver>(), model = std::make_shared<Receiver>();
  for (const char* name : {"missing", "found"}) {
    // In the second round this also proves that the missing file left the configuration alone.
    EXPECT_EQ(*conf->GetParam<double>("a"), 1);
    const auto request = std::make_shared<QzMapConfigData>(name, conf);
    request->AddCanvas(canvas);
    proxies->resources->RequestResource(request, 0);
    proxies->resources->RequestResource(std::make_shared<QzMap3DModelData>(name, model, loader), 0);
  }
  EXPECT_EQ(*conf->GetParam<double>("a"), 2);
  EXPECT_EQ(canvas->text, R"({"a":2})");
  EXPECT_EQ(model->text, canvas->text);
}

TEST(InternalProxyFactory, AnswersAsTheFactoryOfTheMoment) {
  QzMapInternalProxyFactory factory;
  EXPECT_FALSE(factory.GetResourceProxy());
  const auto outer = std::make_shared<support::Proxies>();
  factory.Set(outer);
  EXPECT_EQ(factory.GetGlyphProxy(), outer->font);
  // The outer factory offers no route proxy, and that null is passed on.
  EXPECT_FALSE(factory.GetRouteProxy());
  factory.Set(nullptr);
  EXPECT_FALSE(factory.GetGlyphProxy());
  // Replacing the factory must release the earlier one.
  EXPECT_EQ(outer.use_count(), 1);
}

}  // namespace

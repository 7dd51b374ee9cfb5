/*
 * Hands out textures at once and arranges for their pixels to follow. A load by name shares a live
 * texture with the same key, or makes one and sends a request through the resource proxy; a load
 * from pixels goes straight to the queue. Pump advances the queue and then drops entries that have
 * served their purpose. The mutex guards both maps and is not held during calls to the proxy or
 * the queue.
 */
#include "renderer/images/QzMapTextureLoader.h"

#include <algorithm>

#include "foundation/log/TopicLog.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzBitmap.h"
#include "renderer/images/QzMapTextureData.h"

using namespace Qz::Graphics;

namespace {

const Qz::Foundation::Topic topic("QzMapTextureLoader");

// By eMipPolicy.
constexpr std::string_view policyNames[] = {"hardware", "software", "software_on_update",
                                            "disable"};

uint32_t loadsPerFrame(const QzMapConf& conf) {
  const double speed = conf.GetParam<double>("texture_load_speed").ValueOr(5);
  // Limited before the cast, which is undefined for a double out of range. NaN fails the
  // comparison and gives 0; a fraction is cut, so 0.5 gives 0 as well.
  return speed > 0 ? uint32_t(std::min<double>(speed, UINT32_MAX)) : 0;
}

}  // namespace

QzMapTextureLoader::QzMapTextureLoader(RenderInterfacePtr renderInterface,
                                       IQzMapProxyFactoryPtr proxyFactory, const QzMapConfPtr& conf)
    : renderInterface_(std::move(renderInterface)),
      proxyFactory_(std::move(proxyFactory)),
      mipmap_(conf->GetParam<std::string>("mipmap")),
      queue_(std::make_shared<QzMapTextureLoaderQueue>(loadsPerFrame(*conf))) {}

QzMapTexture::eMipPolicy QzMapTextureLoader::GetMipPolicy() const {
  const std::string name = mipmap_.ValueOr("disable");
  const auto* found = std::ranges::find(policyNames, name);
  // The position in the table is the enum's value, so both must keep the same order: "software" is
  // at 1, as is eMipPolicy_Software.
  if (found != std::end(policyNames)) return QzMapTexture::eMipPolicy(found - policyNames);
  QZ_LOG(topic, Error) << "QzMapTextureLoader::GetMipPolicy(\"" << name << "\"): invalid policy\n";
  return QzMapTexture::eMipPolicy_Disable;
}

QzMapTexturePtr QzMapTextureLoader::MakeTexture(bool mipmaps, eSamplerAddressMode addressMode,
                                                bool keepPixels) const {
  const auto policy = mipmaps ? GetMipPolicy() : QzMapTexture::eMipPolicy_Disable;
  return std::make_shared<QzMapTexture>(renderInterface_, policy, addressMode, keepPixels);
}

QzMapTexturePtr QzMapTextureLoader::AsyncLoad(const std::string& name, eColorFormat format,
                                              bool mipmaps, eSamplerAddressMode addressMode,
                                              QzMapTileDataStatesWeakPtr tile, eTileDataType kind) {
  if (name.empty()) return nullptr;
  return AsyncLoadURL("textures/" + name, format, mipmaps, addressMode, std::move(tile), kind);
}

QzMapTexturePtr QzMapTextureLoader::AsyncLoadURL(const std::string& url, eColorFormat, bool mipmaps,
                                                 eSamplerAddressMode addressMode,
                                                 QzMapTileDataStatesWeakPtr tile,
                                                 eTileDataType kind) {
  // Holds what shapes the texture besides its address, so one address with and without mipmaps
  // gives two textures.
  const Key key(url, mipmaps, addressMode, PersistRawData(kind));
  {
    const std::lock_guard lock(mutex_);
    const auto known = named_.find(key);
    // An expired entry counts as unknown and is overwritten below.
    if (auto texture = known != named_.end() ? known->second.lock() : nullptr) return texture;
  }
  QzMapTexturePtr texture = MakeTexture(mipmaps, addressMode, PersistRawData(kind));
  const auto proxy = proxyFactory_->GetResourceProxy();
  // The texture is returned empty and without an entry in either map, so the next call for this
  // address tries again.
  if (!proxy) {
    QZ_LOG(topic, Warning)
        << "QzMapTextureLoader::AsyncLoad: Called without valid Resource Proxy.\n";
    return texture;
  }
  const auto request =
      std::make_shared<QzMapTextureData>(queue_, texture, url, std::move(tile), kind);
  {
    const std::lock_guard lock(mutex_);
    // Entered before the request goes out, so that an answer or a cancellation finds the entries
    // in place. The lock ends first, which lets the proxy call back into this class.
    named_[key] = texture;
    pending_[texture] = request;
  }
  proxy->RequestResource(request, 0);
  return texture;
}

QzMapTexturePtr QzMapTextureLoader::AsyncLoad(SharedBytes pixels, uint32_t width, uint32_t height,
                                              eColorFormat format, bool mipmaps,
                                              eSamplerAddressMode addressMode, bool tileOwned,
                                              bool keepPixels) {
  QzMapTexturePtr texture = MakeTexture(mipmaps, addressMode, keepPixels);
  queue_->EnqueueLoad(texture, std::move(pixels), width, height, format, tileOwned);
  return texture;
}

QzMapTexturePtr QzMapTextureLoader::AsyncLoad(const uint8_t* pixels, uint32_t width,
                                              uint32_t height, eColorFormat format, bool mipmaps,
                                              eSamplerAddressMode addressMode, bool tileOwned) {
  // Wraps the raw pointer in a bitmap to get the shared bytes that the queue takes.
  return AsyncLoad(QzBitmap(pixels, width, height, format).pixels, width, height, format, mipmaps,
                   addressMode, tileOwned);
}

void QzMapTextureLoader::CancelAsyncLoad(const QzMapTexturePtr& texture) {
  const auto proxy = proxyFactory_->GetResourceProxy();
  std::shared_ptr<QzMapTextureData> request;
  {
    const std::lock_guard lock(mutex_);
    if (const auto found = pending_.find(texture); found != pending_.end())
      request = found->second.lock();
    // Without a proxy or a live request there is nothing to cancel, and the name stays known.
    if (!proxy || !request) return;
    // Forgets the name, so that a later load of the same address starts afresh and does not share
    // the cancelled texture.
    std::erase_if(named_, [&](const auto& entry) { return entry.second.lock() == texture; });
  }
  proxy->CancelRequest(request);
}

void QzMapTextureLoader::Pump() {
  queue_->Pump();
  const std::lock_guard lock(mutex_);
  // The map does not keep requests alive; an entry goes once its request has been released
  // elsewhere.
  std::erase_if(pending_, [](const auto& entry) { return entry.second.expired(); });
  std::erase_if(named_, [](const auto& entry) {
    const QzMapTexturePtr texture = entry.second.lock();
    // Dropping a failed texture lets the next load by that name send a new request, even while
    // someone still holds the old one.
    return !texture || texture->Failed();
  });
}

// Empties the queue alone; known names and pending requests remain.
void QzMapTextureLoader::Clear() { queue_->Clear(); }

/*
 * Tests the texture loader from request to GPU upload, against a recorded drawing device and
 * resources held in memory. AsyncLoad returns a texture at once, and Pump later uploads what is
 * queued, so a texture is not loaded before a Pump. The tests follow that path through sharing,
 * failure, cancellation, upload budget, mip levels and reading heights back. GPU memory is checked
 * through the QzMapStatistics singleton, so textures must give back their share when they die.
 */
#include <thread>

#include "ImageFiles.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/images/QzMapTextureLoaderQueue.h"
#include "renderer/proxies/QzMapStatistics.h"
#include "support/Drawing.h"
#include "support/LogLines.h"
#include "support/RendererProxies.h"

namespace {

using namespace Qz::Graphics;
using namespace std::string_literals;
using testing::Contains;
using testing::StartsWith;

// Keeps the last state reported for each kind of tile data, so that a test can look it up after
// loading.
struct Tile : QzMapTileDataStates {
  void SetTileDataState(eTileDataType kind, eState state) override { states[kind] = state; }
  std::map<eTileDataType, eState> states;
};

// Members are built in the order declared, and loader needs drawing, proxies and conf, so it must
// stay below them.
struct TextureLoader : testing::Test {
  TextureLoader() {
    // The loader puts "textures/" before the name asked for. The upper row is 0 and 0x40, the
    // lower 0x80 and 0xc0.
    resources.files["textures/grey.png"] = pngFile(2, 2, 8, Grey, "\0\0\x40\0\x80\xc0"s);
  }

  QzMapTexturePtr load(const std::string& name, eTileDataType kind = eTileDataType_Aerial,
                       eSamplerAddressMode mode = eSamplerAddressMode_Clamp) {
    return loader.AsyncLoad(name, eColorFormat_RGBA, false, mode, tile, kind);
  }
  QzMapTexturePtr blank(uint32_t width, uint32_t height, bool mipmaps, bool tileOwned = false) {
    return loader.AsyncLoad(zeros.data(), width, height, eColorFormat_RGBA, mipmaps,
                            eSamplerAddressMode_Clamp, tileOwned);
  }

  support::Drawing drawing;
  support::LogLines log;
  // Enough for 100 by 60 RGBA pixels; blank must not be asked for a picture of more than these
  // 24000 bytes.
  const std::vector<uint8_t> zeros = std::vector<uint8_t>(100 * 60 * 4);
  const std::shared_ptr<support::Proxies> proxies = std::make_shared<support::Proxies>();
  support::Resources& resources = *proxies->resources;
  const QzMapConfPtr conf =
      std::make_shared<QzMapConf>(R"({"mipmap":"software", "texture_load_speed":2.9})");
  QzMapTextureLoader loader{drawing.device, proxies, conf};
  const std::shared_ptr<Tile> tile = std::make_shared<Tile>();
};

TEST_F(TextureLoader, SharesATextureWhileItLives) {
  QzMapTexturePtr texture = load("grey.png");
  EXPECT_EQ(load("grey.png"), texture);
  // The address mode is part of what makes two requests the same.
  EXPECT_NE(load("grey.png", eTileDataType_Aerial, eSamplerAddressMode_Wrap), texture);
  EXPECT_EQ(tile->states[eTileDataType_Aerial], Tile::eLoaded);
  EXPECT_FALSE(texture->IsLoaded());
  loader.Pump();
  EXPECT_EQ(texture->GetParams().format, eColorFormat_Alpha);
  // Four grey pixels of one byte each: the decoded format counts, not the RGBA asked for.
  EXPECT_EQ(QzMapStatistics::Instance()->GPUTextureFootprint(), 4);
  texture.reset();
  EXPECT_EQ(QzMapStatistics::Instance()->GPUFootprint(), 0);
  load("grey.png");
  // The first load, the one with Wrap and the one after the reset; the repeated load was shared
  // and asked for nothing.
  EXPECT_EQ(resources.asked.size(), 3u);
  EXPECT_FALSE(load(""));
}

TEST_F(TextureLoader, TriesAgainAfterAFailureOrACancellation) {
  resources.files["textures/broken.png"] = "no image";
  for (const auto& [name, state] :
       {std::pair("missing.png", Tile::eNoData), {"broken.png", Tile::eFailed}}) {
    const QzMapTexturePtr texture = load(name);
    EXPECT_TRUE(texture->Failed());
    EXPECT_EQ(tile->states[eTileDataType_Aerial], state);
    loader.Pump();
    // The failed texture is still held here, so a different pointer proves that a new one was
    // made.
    EXPECT_NE(load(name), texture);
  }
  // Leaves the request waiting, so that there is something to cancel.
  resources.answersAtOnce = false;
  const QzMapTexturePtr cancelled = load("grey.png");
  loader.CancelAsyncLoad(cancelled);
  EXPECT_TRUE(resources.waiting.empty());
  EXPECT_NE(load("grey.png"), cancelled);
}

TEST_F(TextureLoader, UploadsWithinItsBudgetAndClearsOnlyWhatNoTileHolds) {
  // No one outside the loader holds this texture once the statement ends, so Clear can drop it.
  const std::weak_ptr<QzMapTexture> abandoned = blank(1, 1, false, true);
  const QzMapTexturePtr textures[] = {blank(1, 1, false, true), blank(1, 1, false),
                                      blank(1, 1, false)};
  loader.Clear();
  EXPECT_TRUE(abandoned.expired());
  loader.Pump();
  // A load speed of 2.9 allows two uploads in this Pump. Had the abandoned texture stayed queued
  // ahead, it would have used up one of them.
  EXPECT_TRUE(textures[0]->IsLoaded() && textures[1]->IsLoaded());
  EXPECT_FALSE(textures[2]->IsLoaded());

  QzMapTextureLoaderQueue queue(1);
  queue.EnqueueLoad(textures[2], std::make_shared<uint8_t[]>(1), 1, 1, eColorFormat_Alpha, false);
  // An unload that follows a load still in the queue must win over it.
  queue.EnqueueUnload(textures[2]);
  queue.Pump();
  EXPECT_FALSE(textures[2]->IsLoaded());
}

TEST_F(TextureLoader, MakesMipLevelsAsConfigured) {
  // With mip levels, 100 by 60 grows to 128 by 128: 65536 bytes, times 4/3 for the smaller levels,
  // rounded down to 87381. The eight software uploads are the levels from 128 down to 1. Without
  // mip levels the size stays 100 x 60 x 4 = 24000.
  const struct {
    std::string policy;
    int uploads, updates, generations;
    uint64_t bytes;
  } cases[] = {{"hardware", 1, 1, 2, 87381},
               {"software", 8, 3, 0, 87381},
               {"software_on_update", 1, 3, 1, 87381},
               {"disable", 1, 1, 0, 24000},
               {"other", 1, 1, 0, 24000}};
  for (const auto& c : cases) {
    // The loader shares conf, so the new policy must reach it without building another loader.
    conf->ExtendFromJSON(R"({"mipmap":")" + c.policy + "\"}");
    const QzMapTexturePtr texture = blank(100, 60, true);
    const auto calls = drawing.callsOf([&] {
      loader.Pump();
      texture->Update(zeros.data(), 4, 2, 8, 8, eColorFormat_RGBA);
    });
    EXPECT_THAT(calls, Contains(StartsWith("glTexImage2D")).Times(c.uploads)) << c.policy;
    EXPECT_THAT(calls, Contains(StartsWith("glTexSubImage2D")).Times(c.updates)) << c.policy;
    EXPECT_THAT(calls, Contains(StartsWith("glGenerateMipmap")).Times(c.generations)) << c.policy;
    EXPECT_EQ(texture->SizeInBytes(), c.bytes);
  }
  // Once for each of the three policies that enlarge the picture.
  EXPECT_EQ(log.count("H:60 W:100"), 3);
  EXPECT_EQ(log.count("invalid policy"), 1);
  EXPECT_EQ(QzMapTexture::SizeOf(8192, 8192, eColorFormat_RGBA, true), 357913941u);
}

TEST_F(TextureLoader, ALongStripIsNotPaddedToAHugeSquare) {
  // Padded to a square, 16 KiB of pixels would take 4096 x 4096 x 4 bytes, or 64 MiB, before any
  // smaller levels.
  const QzMapTexturePtr padded = blank(4096, 1, true), plain = blank(4096, 1, false);
  loader.Pump();
  EXPECT_TRUE(padded->Failed());
  EXPECT_TRUE(plain->IsLoaded());
  EXPECT_EQ(QzMapStatistics::Instance()->GPUFootprint(), 4096 * 4);
}

TEST_F(TextureLoader, HeightsCanBeReadBackFromAnyThread) {
  const QzMapTexturePtr heights = load("grey.png", eTileDataType_Terrain),
                        picture = load("grey.png");
  // Reads while the main thread pumps. Being declared after heights, the thread is joined before
  // that pointer goes away.
  const std::jthread reader([&] {
    while (heights->GetNormalizedPixelValue(0, 0) != 0.5f) std::this_thread::yield();
  });
  loader.Pump();
  EXPECT_EQ(heights->GetParams().format, eColorFormat_LuminanceAlpha);
  // Blending the four texels gives 0.625 midway along the bottom and 0.125 along the top; a
  // quarter of the way up that makes 0.5.
  EXPECT_FLOAT_EQ(heights->GetNormalizedPixelValue(0.5, 0.25), 0.5);
  // Too large a coordinate stops at the right edge, while a negative one below gives 0.
  EXPECT_FLOAT_EQ(heights->GetNormalizedPixelValue(1e30, 1), 0.25);
  EXPECT_EQ(heights->GetNormalizedPixelValue(-0.1, 0), 0);
  EXPECT_EQ(heights->Access(0, 2, 2, 65536), 0);
  std::vector<float> all;
  // The picture was not loaded as terrain, so it has no heights to hand out.
  EXPECT_FALSE(picture->GetNormalizedPixelVector(all));
  EXPECT_TRUE(heights->GetNormalizedPixelVector(all));
  EXPECT_THAT(all, testing::ElementsAre(0.5, 0.75, 0, 0.25));
}

TEST_F(TextureLoader, ATextureCountsAsLoadedOnlyWithPixelsOnTheGpu) {
  const SharedBytes pixels = std::make_shared<uint8_t[]>(4);
  const auto pending = [&](SharedBytes bytes, eColorFormat format) {
    auto texture = std::make_shared<QzMapTexture>(drawing.device, bytes, 1, 1,
                                                  QzMapTexture::eMipPolicy_Disable,
                                                  eSamplerAddressMode_Wrap, format, false);
    texture->StartUsing();
    return texture;
  };
  EXPECT_FALSE(pending(nullptr, eColorFormat_RGBA)->IsLoaded());
  EXPECT_FALSE(pending(pixels, eColorFormat_DXT3)->IsLoaded());
  const QzMapTexturePtr texture = pending(pixels, eColorFormat_RGBA);
  EXPECT_TRUE(texture->IsLoaded());
  // The count is back to 1 because the texture lets go of its pixels after the upload.
  EXPECT_EQ(pixels.use_count(), 1);
}

}  // namespace

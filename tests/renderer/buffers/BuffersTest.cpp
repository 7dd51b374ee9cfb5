/*
 * Checks how vertex and index buffers are counted, updated and released. A buffer reaches the GPU
 * when it is baked; when it ends, its GPU part goes to a graveyard, is let go by Prune and is
 * deleted at the device's next Begin.
 */
#include "renderer/buffers/QzMapGraveyard.h"
#include "renderer/buffers/QzMapIBO.h"
#include "renderer/buffers/QzMapVBO.h"
#include "renderer/proxies/QzMapStatistics.h"
#include "support/Drawing.h"
#include "support/LogLines.h"

namespace {

using Vbo = QzMapVBO<Qz::math::VertexTP3>;

// The statistics are shared by the whole process, so the sums below hold only while no other
// test's buffer is alive.
int64_t footprint() { return QzMapStatistics::Instance()->GPUVboFootprint(); }

TEST(Buffers, CountOnlyWhatIsOnTheGpu) {
  support::Drawing drawing;
  {
    const auto vertices = std::make_shared<Vbo::Vertices>(6);
    Vbo baked(drawing.device, vertices), unbaked(drawing.device, vertices),
        empty(drawing.device, nullptr);
    QzMapIBO indices(drawing.device);
    vertices->resize(9);
    empty.Bake();
    indices.Bake();
    EXPECT_FALSE(empty.GetGpuBuffer() || indices.GetGpuBuffer());
    indices.Add(1);
    for (int i = 0; i < 2; ++i) {
      baked.Bake();
      indices.Bake();
    }
    // Six vertices of 16 bytes, as many as when the buffer was made and not the nine of later, and
    // one index of 2 bytes. Baking twice counts once, and the unbaked and empty buffers count
    // nothing.
    EXPECT_EQ(footprint(), 6 * 16 + 2);
    EXPECT_EQ(indices.Count(), 1u);
    // One is the local pointer and one the unbaked buffer's; the baked one has let go of its
    // vertices.
    EXPECT_EQ(vertices.use_count(), 2);
  }
  EXPECT_EQ(footprint(), 0);
  QzMapGraveyard::ForGpuBuffers()->Prune();
  EXPECT_THAT(drawing.callsOf([&] { drawing.device->Begin(); }),
              testing::Contains(testing::StartsWith("glDeleteBuffers")).Times(2));
}

TEST(Buffers, RefuseAnUpdateThatDoesNotFit) {
  support::Drawing drawing;
  support::LogLines log;
  Vbo buffer(drawing.device, 3, Qz::Graphics::eGpuBufferUsage_Dynamic);
  for (int round = 0; round < 2; ++round) {
    // Two vertices fit into three from 1 but not from 2, nor from UINT32_MAX, where the end would
    // wrap round to 1. Two refusals before baking and two after it make the 4.
    for (const uint32_t first : {1u, 2u, UINT32_MAX}) buffer.Update(Vbo::Vertices(2), first);
    buffer.Bake();
  }
  EXPECT_EQ(log.count("does not fit"), 4);
}

TEST(Graveyard, EndsWhatNobodyElseHoldsEvenIfThatBuriesMore) {
  QzMapGraveyard graveyard;
  // When the last reference goes, the deleter buries another object, which happens in the middle
  // of the second Prune.
  std::shared_ptr<void> tile(&graveyard,
                             [](QzMapGraveyard* g) { g->Insert(std::make_shared<int>()); });
  graveyard.Insert(tile);
  EXPECT_EQ(graveyard.Insert(tile), 1u);
  EXPECT_EQ(graveyard.Prune(), 1u);
  tile.reset();
  EXPECT_EQ(graveyard.Prune(), 0u);
  // The object buried during Prune was not in the count of 0 it returned, but it is still there,
  // so this one is the second.
  EXPECT_EQ(graveyard.Insert(std::make_shared<int>()), 2u);
}

}  // namespace

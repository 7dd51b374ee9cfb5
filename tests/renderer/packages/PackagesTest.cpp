/*
 * Checks two things that run frame by frame: the delivery of queued packages within a vertex
 * budget, and the trail of crumbs behind a vehicle. NamedPackage writes its letter when delivered,
 * so one string records the order over several frames. The trail takes positions through Add,
 * shows a part of them as quads that suit the zoom, and saves them as bytes for another trail to
 * read. GetData may run on another thread while positions are added.
 */
#include <thread>

#include "../builders/BuildersFixture.h"
#include "renderer/packages/QzMapBreadcrumbTrail.h"
#include "renderer/packages/QzMapRenderPackage.h"

namespace {

using namespace Qz::math;

struct NamedPackage : QzMapRenderPackage {
  NamedPackage(std::string& into, char letter, uint32_t vertices, int refusals)
      : delivered(into), name(letter), count(vertices), waits(refusals) {}
  uint32_t Count() override { return count; }
  bool Deliver() override {
    // Refuses as many times as it was told to, then delivers.
    if (waits-- > 0) return false;
    delivered += name;
    return true;
  }

  std::string& delivered;
  char name;
  uint32_t count;
  int waits;
};

TEST(RenderPackages, AreDeliveredWithinABudgetThatThoseWhoWaitDoNotUse) {
  support::LogLines log;
  std::string delivered;
  QzMapRenderPackageQueue queue;
  for (const auto& [name, count, waits] : {std::tuple('a', 99, 1),
                                           {'b', 500, 0},
                                           {'c', 75, 0},
                                           {'d', 50, 0},
                                           {'e', 1, 2},
                                           {'f', 1, 0}})
    queue.push(std::make_shared<NamedPackage>(delivered, name, count, waits));
  for (int frame = 0; frame < 4; ++frame) {
    QzMapDeliverPackages(queue, 100, 500);
    delivered += '|';
  }
  // In frame 1, a refuses and goes to the back, b is dropped as too big, and c and d are
  // delivered: at 75 the budget of 100 is still open, so d may overrun it. In frame 2, e refuses,
  // and f and a use exactly 100. Then e refuses once more and comes in frame 4.
  EXPECT_EQ(delivered, "cd|fa||e|");
  EXPECT_EQ(log.count("VBO size is too big. MaxSize:500 ActualSize:500. Just ignore"), 1);
}

// On the equator 1000 m are 837 units. Positions are kept 64 apart, as are the crumbs of zoom 0.
struct Breadcrumbs : BuildersFixture {
  static DM5Position at(double x) { return {1000 + x, MaxGlobalCoordinate() / 2.0, 0}; }
  void drive(int from, int to) {
    for (int x = from; x <= to; x += 10) trail.Add(at(x));
  }
  static std::set<int> crumbsOf(const QzMapBreadcrumbTrail& trail) {
    std::set<int> places;
    for (uint32_t first = 0; first < trail.VertexCount(); first += 6) {
      // A crumb is a square of six vertices, and the middle of its bounds plus the trail's origin
      // gives back the place.
      const auto bounds = boundsOf(*trail.GetVBO()->GetVertices(), {first, 6});
      places.insert(std::lround((bounds[0] + bounds[2]) / 2 + trail.GetOrigin().X() - 1000));
    }
    return places;
  }

  QzMapBreadcrumbTrail trail{device, conf, loader, 0, 256, 1};
};

TEST_F(Breadcrumbs, FollowTheVehicleForTheirLengthAndThinOutWithTheZoom) {
  drive(0, 200);
  // Positions come every 10 units, and 70 is the first at least 64 from the last one kept.
  EXPECT_EQ(crumbsOf(trail), (std::set{0, 70, 140}));
  EXPECT_NEAR(areaOf(*trail.GetVBO()->GetVertices(), {0, 6}), 6.4 * 6.4, 0.01);

  drive(210, 2100);
  const std::set<int> whole = crumbsOf(trail);
  EXPECT_EQ(whole.size(), 15u);
  // Crumbs lie 70 apart, so 15 of them span 980; the one at 1050 is already beyond the trail's
  // length.
  EXPECT_EQ(std::pair(*whole.begin(), *whole.rbegin()), std::pair(1120, 2100));

  trail.SetZoomLevel(1, 2);
  // Every fourth crumb stays, 280 apart. The others are hidden, not lost, since going back to zoom
  // 0 below shows the whole set again.
  EXPECT_EQ(crumbsOf(trail), (std::set{1120, 1400, 1680, 1960}));
  // Unusable distances must leave no lasting trace, so the last call, with an ordinary one,
  // restores the picture.
  for (const double eyeDistance : {1e-9, 0.0, 1e300, double(NAN), 0.3, 1.0})
    trail.SetZoomLevel(0, eyeDistance);
  EXPECT_EQ(crumbsOf(trail), whole);

  drive(200000, 200070);
  EXPECT_EQ(trail.GetOrigin(), at(200000));
  trail.Clear();
  drive(5, 5);
  EXPECT_EQ(crumbsOf(trail), std::set{5});

  conf->SetParam("breadcrumb.spacing", 0.0);
  drive(100, 500);
  // With a spacing of 0, new positions leave the crumbs as they were.
  EXPECT_EQ(crumbsOf(trail), std::set{5});
}

TEST_F(Breadcrumbs, AreSavedWhileDrivingAndRestoredFromAnyBytes) {
  std::thread host([&] {
    std::vector<uint8_t> early;
    trail.GetData(early);
  });
  drive(24, 100);
  host.join();
  std::vector<uint8_t> bytes;
  trail.GetData(bytes);
  // Positions 24 and 94 are kept, each as three doubles of 8 bytes.
  ASSERT_EQ(bytes.size(), 48u);
  EXPECT_THAT(std::span(bytes).first(8),
              testing::ElementsAre(0, 0, 0, 0, 0, 0, 0x90, 0x40));  // 1024

  const auto restore = [&](std::span<const uint8_t> saved) {
    QzMapBreadcrumbTrail restored(device, conf, loader, 0, 256, 1);
    restored.SetData(saved);
    EXPECT_TRUE(!restored.GetVBO() || allFinite(*restored.GetVBO()->GetVertices()));
    return crumbsOf(restored);
  };
  EXPECT_EQ(restore(bytes), (std::set{24, 94}));
  for (size_t i = 0; i < bytes.size(); ++i) {
    // A position that is cut off is left out: 47 bytes still give one crumb.
    EXPECT_EQ(restore(std::span(bytes).first(i)).size(), i / 24);
    for (const uint8_t other : {0x42, 0x7F, 0xFF}) {
      std::vector<uint8_t> damaged = bytes;
      damaged[i] = other;
      // A changed byte touches one of the two positions, so something must remain to show.
      EXPECT_FALSE(restore(damaged).empty());
    }
  }
}

}  // namespace

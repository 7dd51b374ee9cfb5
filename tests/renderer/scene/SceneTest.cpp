/*
 * Checks the parts of the scene around the map against worked numbers: sun, moon and stars, the
 * sky dome, the scale bar, blending between zoom levels, circle steps and the vehicle. Most are
 * built without a device and judged by their getters or by the vertices they fill in. The vehicle
 * tests share a fixture with two sources of time: Update takes seconds for the damped values,
 * while the accuracy rings follow QzMapClock. A test has to move the one its subject listens to.
 */
#include <gmock/gmock.h>

#include <limits>
#include <numbers>

#include "renderer/proxies/NullProxyFactory.h"
#include "renderer/scene/QzMapCircle.h"
#include "renderer/scene/QzMapEphemeris.h"
#include "renderer/scene/QzMapPreethamSkyDome.h"
#include "renderer/scene/QzMapRenderInterpolate.h"
#include "renderer/scene/QzMapScale.h"
#include "renderer/scene/QzMapVehicle.h"

namespace {

using namespace Qz::math;
using namespace std::chrono_literals;
using std::numbers::pi;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

// std::tm counts years from 1900 and months from 0, so both are shifted here.
std::tm utc(int year, int month, int day, int hour, int minute = 0, int second = 0) {
  std::tm time{};
  time.tm_year = year - 1900;
  time.tm_mon = month - 1;
  time.tm_mday = day;
  time.tm_hour = hour;
  time.tm_min = minute;
  time.tm_sec = second;
  return time;
}

TEST(Ephemeris, PlacesTheSunAndFindsThePhase) {
  const struct {
    std::tm time;
    // All four are in radians, and the elevation is negative while the sun is up: -1.1679 is 67
    // degrees above the horizon, at noon on the equator in January.
    double latitude, longitude, elevation, azimuth;
    int phase;
  } cases[] = {{utc(2000, 1, 1, 12), 0, 0, -1.167901, 0.031637, 4},
               {utc(2013, 7, 4, 3, 30, 15), 0.5, -2, 0.180059, -2.152817, 3}};
  for (const auto& c : cases) {
    QzMapEphemeris sky(nullptr, 4, 0);
    EXPECT_TRUE(sky.Update(&c.time, c.latitude, c.longitude));
    // The same time and place again changes nothing, which Update reports as false.
    EXPECT_FALSE(sky.Update(&c.time, c.latitude, c.longitude));
    EXPECT_NEAR(sky.SunElevation(), c.elevation, 1e-5);
    EXPECT_NEAR(sky.SunAzimuth(), c.azimuth, 1e-5);
    EXPECT_EQ(sky.MoonPhase(), c.phase);
    // The phase picks a column one fifth of the texture wide, stored as a 16-bit fraction: phase 4
    // gives 0.8 * 32767, or about 26214.
    EXPECT_NEAR(sky.MoonVBO()->GetVertices()->front().tex_coord[0], c.phase * 0.2 * 32767, 1);
  }
}

// Late on 13 January 2024 Sirius stood due south of Greenwich, 21.8 degrees high, and
// the moon was two days old.
TEST(Ephemeris, ShowsTheStarsWhereTheyWere) {
  QzMapEphemeris sky(nullptr, 4, 5000);
  const std::tm time = utc(2024, 1, 13, 23, 15);
  sky.Update(&time, toRadians(51.48), 0);

  const auto& vertices = *sky.StarfieldVBO()->GetVertices();
  // Each star takes six vertices.
  ASSERT_EQ(vertices.size(), 6u * 3140);
  EXPECT_EQ(vertices.front().color[3], 236);
  // The first star in the buffer is Sirius. Its stored direction is fixed, and the matrix turns it
  // to the time and place of the last Update.
  const auto [x, y, z] = vertices.front().coord;
  const Vec3f sirius = transform(sky.StarfieldMatrix(), Vec3f(x, y, z));
  // In the turned frame y points up and z south, so asin(y) is the height and atan2(x, z) is 0 for
  // a star due south.
  EXPECT_NEAR(toDegrees(std::asin(sirius.y())), 21.8, 1);
  EXPECT_NEAR(toDegrees(std::atan2(sirius.x(), sirius.z())), 0, 1.5);
  EXPECT_EQ(sky.MoonPhase(), 22);
}

TEST(SkyDome, IsBlueByDayAndClearByNight) {
  QzMapPreethamSkyDome dome(nullptr, QzMapColor(1, 2, 3, 200), 91, 36);
  // The reference is taken before Update and read after it, so Update has to recolour these
  // vertices in place.
  const auto& vertices = *dome.GetVBO()->GetVertices();
  dome.Update(QzMapColor(7, 8, 9, 0), 0, -pi / 6, 2, 1);
  EXPECT_THAT(vertices.front().color, ElementsAre(63, 110, 231, 244));
  // Vertex 0 is the top, followed by rings of 36. This skips 89 of them and goes half way round
  // the next.
  const size_t southOnHorizon = 1 + 89 * 36 + 18;
  EXPECT_THAT(vertices[southOnHorizon].color, ElementsAre(255, 238, 213, 255));
  // The last vertex belongs to the ground: its colour comes from Update, but its opacity of 200
  // from the constructor, so the 0 passed to Update has no effect.
  EXPECT_THAT(vertices.back().color, ElementsAre(7, 8, 9, 200));
  EXPECT_GT(dome.GetColor().red, 150);

  dome.Update(QzMapColor(), 0, pi / 3, 2, 1);
  // This covers the top and 91 rings. The last ring and the final vertex are left out, as they do
  // not fade with the sky.
  for (size_t i = 0; i <= 91 * 36; ++i) ASSERT_THAT(vertices[i].color, ElementsAre(0, 0, 0, 0));
  EXPECT_EQ(dome.GetColor(), QzMapColor::Black());
}

TEST(SkyDome, IsAWholeMeshWhateverItsSteps) {
  // The count is (thetaSteps + 1) * phiSteps + 2, so 10 and 36 give 398. Steps of 0 are raised to
  // 1 and 3. Too many are cut to 654 by 100, since one more ring would make 65602 vertices, beyond
  // 16-bit indices.
  const struct {
    uint32_t thetaSteps, phiSteps, vertices;
  } cases[] = {{1, 3, 8}, {0, 0, 8}, {10, 36, 398}, {100000, 100, 65502}};
  for (const auto& c : cases) {
    const QzMapPreethamSkyDome dome(nullptr, QzMapColor(), c.thetaSteps, c.phiSteps);
    const auto& indices = *dome.GetIndexBuffer()->GetIndices();
    EXPECT_EQ(dome.GetVBO()->Count(), c.vertices);
    // Every vertex has to be used by some index, and none may lie past the end.
    EXPECT_EQ(std::set(indices.begin(), indices.end()).size(), c.vertices);
    EXPECT_EQ(std::ranges::max(indices), c.vertices - 1);
  }
}

TEST(Scale, ChoosesARoundDistance) {
  // The metres are what the full width of 100 covers. 201 m allows a 200 m bar of 99.5, while
  // exactly 200 m falls back to 100 m. 1609 m is 5278.9 ft, just short of a mile, so it is
  // labelled in feet. Zero and NaN still yield one unit at full width.
  const struct {
    float meters;
    bool english;
    const char* label;
    float width;
  } cases[] = {{200, false, "100 m", 50},      {201, false, "200 m", 99.5},
               {500, false, "200 m", 40},      {999, false, "500 m", 50.05},
               {1000, false, "1 km", 100},     {1500, false, "1 km", 66.67},
               {1609, true, "5000 ft", 94.72}, {1609.35, true, "1 mi", 100},
               {0, false, "1 m", 100},         {float(notANumber), true, "1 ft", 100}};
  for (const auto& c : cases) {
    const QzMapScale::Bar bar = QzMapScale::CalcBar(c.meters, 100, c.english);
    EXPECT_EQ(bar.label, c.label);
    EXPECT_NEAR(bar.width, c.width, 0.01) << c.label;
  }
}

TEST(RenderInterpolate, BlendsBetweenLevels) {
  // Both widths are scaled to the ground before the blend: 2 * 8 = 16 and 1.5 * 16 = 24, and a
  // quarter of the way between them is 18. At a whole level the second width has no say, and below
  // level 0 the zoom counts as 0.
  EXPECT_EQ(QzMapRenderInterpolate(3.25).Interpolate(2, 1.5), 18);
  EXPECT_EQ(QzMapRenderInterpolate(3).Interpolate(2, 9), 16);
  EXPECT_EQ(QzMapRenderInterpolate(-0.7).Interpolate(2, 9), 2);
}

TEST(Circle, HasEnoughSidesAndNeverTooMany) {
  // This agrees with chords that stray at most 1 from the circle: each spans 2 * acos(0.999) =
  // 0.0894 radians, and a quarter turn of 1.5708 needs 17.6 of them, rounded up. The result stays
  // within 2 and 256, also for NaN.
  EXPECT_EQ(QzMapCircle::QuarterStepsFor(1000, 1), 18u);
  for (const double radius : {0.0, 0.5, notANumber}) {
    EXPECT_EQ(QzMapCircle::QuarterStepsFor(radius, 1), 2u);
  }
  EXPECT_EQ(QzMapCircle::QuarterStepsFor(1e30, 1), 256u);
}

// At the equator, with every damping 1 s: a step of 1 s goes half the way.
class Vehicle : public testing::Test {
 protected:
  static QzMapConfPtr makeConf(const char* json) {
    QzMapConfPtr conf = QzMapConf::DefaultView();
    conf->ExtendFromJSON(R"({"vehicle": {"position_damping": 1, "heading_damping": 1,
        "accuracyradius_damping": 1, "speed_average_samples": 2, "range_rings": {"damping": 1}}})");
    // The test's own settings go in last, so they win over the common ones above.
    conf->ExtendFromJSON(json);
    return conf;
  }
  void restart(const char* json = "{}", float heading = 0) {
    conf = makeConf(json);
    vehicle.emplace(nullptr, conf, loader);
    vehicle->SetPosition(LatLonHeight(), heading);
    vehicle->Update(0);
    QzMapClock::advance(0s);
  }
  void SetUp() override { restart(); }

  // In metres, after so much more time.
  std::vector<float> ringsAfter(std::chrono::duration<double> time) {
    QzMapClock::advance(time);
    std::vector<float> radii;
    for (const auto& ring : vehicle->GetAccuracyRings(1)) {
      EXPECT_TRUE(ring.strip);
      radii.push_back(ring.radius / metersToGlobalAtLat(1, 0));
    }
    return radii;
  }
  static auto are(const std::vector<float>& radii) { return Pointwise(FloatNear(0.1), radii); }

  // The loader and the settings are declared before the vehicle that is given them, so they are
  // destroyed after it.
  const QzMapTextureLoaderPtr loader = std::make_shared<QzMapTextureLoader>(
      nullptr, std::make_shared<NullProxyFactory>(), QzMapConf::DefaultEngine());
  const DM5Position start{LatLonHeight()};
  QzMapConfPtr conf;
  std::optional<QzMapVehicle> vehicle;
};

TEST_F(Vehicle, GlidesToANearPlaceAndJumpsToAFarOne) {
  vehicle->SetPosition(DM5Position(start.Raw() + Vec3d(999, -999, 10)));
  vehicle->SetAccuracyRadius(40);
  // A step this short is dropped and not saved up: the next second still goes exactly half way,
  // 499.5 of 999.
  vehicle->Update(0.004f);
  EXPECT_EQ(vehicle->GetPositionDM5(), start);
  vehicle->Update(1);
  EXPECT_EQ(vehicle->GetPositionDM5().Raw(), start.Raw() + Vec3d(499.5, -499.5, 5));

  // The setting is looked up when the position is read, so it works without an Update. The
  // accuracy radius stays damped, half way from 0 to 40.
  conf->SetParam("view.defaults.disable_vehicle_smoothing", true);
  EXPECT_EQ(vehicle->GetPositionDM5().X(), start.X() + 999);
  EXPECT_EQ(vehicle->GetAccuracyRadius(), 20);
  conf->SetParam("view.defaults.disable_vehicle_smoothing", false);

  vehicle->SetPosition(LatLonHeight(1, 2, 0), 0);
  // A fix that is not a number is ignored, and the jump just before it stands.
  vehicle->SetPosition(LatLonHeight(notANumber, 2, 0), float(notANumber));
  vehicle->Update(0.1f);
  EXPECT_EQ(vehicle->GetPositionLatLonHeight(), LatLonHeight(1, 2, 0));
  EXPECT_EQ(vehicle->GetHeading(), 0);
}

TEST_F(Vehicle, TurnsTheShortWayButAcrossTheOncomingLane) {
  // After one second the heading is half way round. For 200 to 21 the short way is 179 degrees to
  // the left, but in left-hand traffic the vehicle turns 181 to the right, to 200 + 90.5. Headings
  // outside 0 to 360 are wrapped, so -80 means 280.
  const struct {
    float from, to;
    bool rightHandTraffic;
    float halfWay;
  } cases[] = {{350, 20, true, 5},   {10, 340, true, 355},   {0, 180, true, 270},
               {0, 180, false, 90},  {200, 21, true, 110.5}, {200, 21, false, 290.5},
               {300, -80, true, 290}};
  for (const auto& c : cases) {
    restart("{}", c.from);
    conf->SetParam("traffic_rules.drive_right_side", c.rightHandTraffic);
    vehicle->SetPosition(LatLonHeight(), c.to);
    vehicle->Update(1);
    EXPECT_NEAR(vehicle->GetHeading(), c.halfWay, 1e-3) << c.from << " to " << c.to;
  }
}

TEST_F(Vehicle, KnowsTheRoadAheadUntilTheNextPlainFix) {
  vehicle->SetPosition(LatLonHeight(), 0, LatLonHeight(0, 1, 0), LatLonHeight());
  vehicle->Update(1000);
  EXPECT_NEAR(vehicle->GetPredictiveHeading().value(), 90, 0.1);
  vehicle->SetPosition(LatLonHeight(), 0);
  EXPECT_FALSE(vehicle->GetPredictiveHeading());
}

TEST_F(Vehicle, AveragesItsLastSpeeds) {
  // Degrees of longitude for 10 m on an equator of 40,030 km.
  constexpr double tenMeters = 360 / 4.003e6;
  // Speeds are in km/h, averaged over two samples that begin at 0: 10 m in a second is 36, so (0 +
  // 36) / 2 = 18, and 20 m is 72, so (36 + 72) / 2 = 54. The jump adds no sample; standing still
  // then gives (72 + 0) / 2 = 36.
  const std::pair<double, float> fixes[] = {
      {tenMeters, 18}, {3 * tenMeters, 54}, {1, 54} /* a jump */, {1, 36} /* standing */};
  for (const auto& [longitude, speed] : fixes) {
    vehicle->Update(1);
    vehicle->SetPosition(LatLonHeight(0, longitude, 0), 90);
    EXPECT_NEAR(vehicle->GetSpeed(), speed, 0.1);
  }
}

TEST_F(Vehicle, GrowsItsRangeRings) {
  QzMapRangeRings& rings = vehicle->GetRangeRings();
  EXPECT_FALSE(rings.GetVBO());
  vehicle->SetRangeRadius(1000, 0);
  const auto first = rings.GetVBO();
  EXPECT_TRUE(rings.GetBorders(1, 1)[0]);
  EXPECT_FALSE(rings.GetBorders(1, 1)[1]);
  EXPECT_FALSE(rings.GetBorders(99, 1)[0]);

  // A change this small is rounded away, and the buffer is kept.
  vehicle->SetRangeRadius(1004, 0);
  EXPECT_EQ(rings.GetVBO(), first);
  vehicle->SetRangeRadius(2000, 0);
  // The new buffer is built for 2000 and drawn at half scale, so the rings set out from their old
  // size of 1000. One second later they are half way, 1500 / 2000.
  EXPECT_FLOAT_EQ(rings.GetSegments()[0].scale, 0.5);
  vehicle->Update(1);
  EXPECT_FLOAT_EQ(rings.GetSegments()[0].scale, 0.75);
}

// Three rings a second, at 200 m/s.
TEST_F(Vehicle, RipplesWhileItsPositionIsCoarse) {
  vehicle->SetGPSAccuracyAnimation(false, 150);
  // The animation starts when the rings are first asked for, so the nine seconds before do not
  // count.
  EXPECT_THAT(ringsAfter(9s), are({0}));
  // Larger rings come first. The second was born at 1/3 s and has grown for 1/6 s, which makes
  // 33.3 m.
  EXPECT_THAT(ringsAfter(0.5s), are({100, 33.3}));
  // The first ring would now be at 160 m, past the limit of 150, and is gone.
  EXPECT_THAT(ringsAfter(0.3s), are({93.3, 26.7}));
  // After a long gap only the latest ring appears. The ones missed in between are not made up for.
  EXPECT_THAT(ringsAfter(10s), are({26.7}));

  vehicle->SetGPSAccuracyAnimation(false, 50);
  EXPECT_THAT(ringsAfter(0.1s), are({26.7}));
  vehicle->SetGPSAccuracyAnimation(false, 0);
  EXPECT_THAT(ringsAfter(0s), are({}));
  EXPECT_THAT(ringsAfter(1s), are({}));
}

// Thirty rings a second, at 800 m/s, three in all.
TEST_F(Vehicle, KeepsOneRingOnceItsPositionIsAccurate) {
  vehicle->SetGPSAccuracyAnimation(false, 500);
  vehicle->SetGPSAccuracyAnimation(true, 100);
  // Once accurate, rings shrink from the old radius of 500 to the new one of 100, which takes 400
  // / 800 = 0.5 s. After 0.05 s the first is at 460, and the second, born at 1/30 s, at 486.7.
  EXPECT_THAT(ringsAfter(0s), are({500}));
  EXPECT_THAT(ringsAfter(0.05s), are({486.7, 460}));
  size_t most = 0;
  // Thirty frames of 0.04 s cover 1.2 s, longer than all the shrinking, so the peak cannot be
  // missed.
  for (int frame = 0; frame < 30; ++frame) most = std::max(most, ringsAfter(0.04s).size());
  EXPECT_EQ(most, 3u);
  EXPECT_THAT(ringsAfter(1s), are({100}));

  vehicle->SetGPSAccuracyAnimation(true, 100);
  ringsAfter(0s);
  EXPECT_THAT(ringsAfter(1s), are({100}));
}

TEST_F(Vehicle, SurvivesUnsoundSettings) {
  restart(R"({"vehicle": {"speed_average_samples": 0, "position_damping": -1,
      "adi_line": {"width": []}, "range_rings": {"border_width": [], "round_error": 0},
      "gps_accuracy_animation": {"coarse_ring_frequency": -3, "round_error": 0}}})");
  vehicle->SetRangeRadius(1e30f, float(notANumber));
  vehicle->SetGPSAccuracyAnimation(false, 300);
  vehicle->Update(1);
  vehicle->SetPosition(LatLonHeight(), 0);
  ringsAfter(0s);
  // With a negative frequency no further rings are born, but the first still grows at 200 m/s.
  EXPECT_THAT(ringsAfter(1s), are({200}));
  EXPECT_EQ(vehicle->GetPositionDM5(), start);
  EXPECT_EQ(vehicle->GetSpeed(), 0);
  EXPECT_EQ(vehicle->ADIWidth(3), 0);
  EXPECT_FALSE(vehicle->GetRangeRings().GetBorders(3, 1)[0]);
}

}  // namespace

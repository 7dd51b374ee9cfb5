/*
 * Runs the log writer against a temporary folder and compares the XML it leaves there with exact
 * expected text. Start opens a folder for the run; after that, tile changes, user choices, routes
 * and navigation cycles reach the writer and become elements of Navlog.xml or separate dumps. The
 * writer, the tile manager and the solution are singletons, so the fixture sets them up and clears
 * them around every test. The helper edge and tile hold small values that can be found again in
 * the expected text.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "positioning/indicator/TxIndicator.h"
#include "positioning/log/NAVLogWriter.h"
#include "positioning/support/RoadMap.h"
#include "positioning/tiles/QzSolution.h"
#include "support/TemporaryFolder.h"

namespace CPNL {
namespace {

// Builds a bare edge without links or ADAS data, so that the route dump can use it as it is and
// makeTile can add the rest.
std::unique_ptr<TxEdge> makeEdge() {
  auto edge = std::make_unique<TxEdge>();
  edge->m_nEdgeID = 7;
  edge->m_nRoadType = 4;
  edge->m_nRoadDir = 2;
  edge->m_nSpeedLimitF = 90;
  // The dump writes the first point in full and the others as steps from the one before: 103,198
  // becomes 3,-2 and 110,198 becomes 7,0.
  edge->m_vPoints = {{100, 200}, {103, 198}, {110, 198}};
  edge->m_dLength = 10.606;
  edge->m_OfficialNames.m_vNames.resize(2);
  // These IDs refer to the tile's strings 5 and 9, while the sign below carries its own text.
  edge->m_OfficialNames.m_vNames[0].m_nNameID = 5;
  edge->m_OfficialNames.m_vNames[1].m_nNameID = 9;
  edge->m_SignNames.m_vNames.resize(1);
  edge->m_SignNames.m_vNames[0].SetOwnText("A 8");
  return edge;
}

std::unique_ptr<TxTile> makeTile() {
  auto tile = std::make_unique<TxTile>();
  tile->m_nTileID = 12;
  tile->SetBoundingBox(100, 50, 300, 250);
  auto edge = makeEdge();
  // Has to come first, as the next line fills lists inside m_pLink.
  edge->InitLink();
  edge->m_pLink->m_vTailConnect = {TxIndex(1, 2, 3, 4, FID::TYPE_TILE_EDGE),
                                   TxIndex(5, 6, 7, 8, FID::TYPE_TILE_EDGE)};
  edge->m_pAdas.reset(new TxEdgeAdas);
  edge->m_pAdas->m_nFRC = 3;
  edge->m_pAdas->m_vCHS.resize(1);
  edge->m_pAdas->m_vCHS[0].m_nHeading = -20;
  // The index names no tile; the dump still expects 12,0,7,0, with the tile's ID in front. The
  // edge is moved away here, so it must be complete by now.
  tile->AddEdge(TxIndex(0, 0, 7, 0, FID::TYPE_TILE_EDGE), std::move(edge));
  tile->AddString(5, "Main Street");
  // Too long for the dump, which keeps 253 characters and adds three dots.
  tile->AddString(9, std::string(300, 'x'));
  return tile;
}

class NavLog : public testing::Test {
 protected:
  NavLog() {
    QzSolution::DelInstance();
    QzSolution::Create(SOLUTION_SDK);
    log_.SetNavlog_Path(folder_.path() + "/");
  }
  ~NavLog() override {
    // Runs before folder_ is destroyed, so the writer has stopped by the time its folder goes.
    log_.Stop();
    TxTileManager::GetInstance().CleanTiles(far_, 10);
    QzSolution::DelInstance();
  }

  // The folders of all runs, in the order of their names.
  std::vector<std::string> runs() const {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder_.path()))
      names.push_back(entry.path().string());
    std::ranges::sort(names);
    return names;
  }

  const support::TemporaryFolder folder_;
  NAVLogWriter& log_ = NAVLogWriter::GetInstance();
  // A place far from the test tile, whose latitudes run from 50 to 250, so that CleanTiles drops
  // the tile.
  TxVehicleLocation far_ = [] {
    TxVehicleLocation location;
    location.m_nLat = 5000000;
    return location;
  }();
};

TEST_F(NavLog, TellsEachCycle) {
  TxTileManager& tiles = TxTileManager::GetInstance();
  tiles.AddTile(makeTile(), false);
  log_.Start({1000, true, false});
  log_.SetUser(6);
  // The tile was loaded before Start and goes before the first cycle, yet both are expected in it,
  // as 12 and -12.
  tiles.CleanTiles(far_, 10);

  TxIndicator indicator;
  indicator.m_nNeMode = NE_MODE_TILES | NE_MODE_ROUTES;
  indicator.m_NavStatus = NAV_STATUS_ROAD | NAV_STATUS_ALIGNED;
  TxVehicleLocation& fix = indicator.m_RawLocation;
  fix.m_nLat = 4800000;
  fix.m_nLon = -1100000.5;
  fix.m_nSecTimeTag = 5000;
  fix.m_nVe = -12;
  fix.m_nSpeed = 12;
  fix.m_nHeading = 270;
  fix.m_nErrSize = 4;
  fix.m_NumSats = 200;
  fix.m_bIsValid = 1;
  fix.m_nHdop = 10;
  indicator.m_MatIndicator.m_nTileID = 12;
  indicator.m_MatIndicator.m_FeatureID = TxIndex(12, 0, 7, 0, FID::TYPE_TILE_EDGE);
  indicator.m_MatIndicator.m_dPositionConfidence = 0.456;
  const TxVehicleLocation filtered = fix;
  log_.NavLog({indicator, 3, nullptr, nullptr, &filtered});

  log_.NavLog({.m_Indicator = indicator, .m_bPredicted = true});  // nothing new
  log_.SelectRoad(TxIndex(1, 2, 3, 4, FID::TYPE_TILE_EDGE));
  indicator.m_nNeMode = NE_MODE_ROUTES;
  indicator.m_NavStatus = NAV_STATUS_ROUTE;
  // The same fix again, also predicted, but a road was selected and the status changed, so the
  // cycle is written.
  log_.NavLog({.m_Indicator = indicator, .m_bPredicted = true});
  // The file is compared after Stop, with the session's closing tag in place.
  log_.Stop();

  ASSERT_EQ(runs().size(), 1u);
  EXPECT_EQ(support::readFile(runs()[0] + "/Navlog.xml"),
            R"(<?xml version="3.1.0" encoding="UNICODE"?>

<!--  format description LocalBuildDate=2013.MM.DD
	<Navigation_session solution="SDK" version="XXX" interval="1000" bGPSfilter="1/0">
	<Nav_loop NM = 6>
		<NewRoute> [Route Id] </NewRoute> <NewTile> [Tile Id] </NewTile>
		<Fix>m_nLat,m_nLon,m_nSecTimeTag,m_nVe,m_nVn,m_nSpeed,m_nHeading,m_nErrSize,m_NumSats,m_nIncMilliSec,m_bIsValid,m_nAltitude,m_nPdop,m_nVdop,m_nHdop,m_nActualVsInferPos,m_nCompassDirection,m_nDimension</Fix>
		<DRFix>m_nLat,m_nLon,m_nSecTimeTag,m_nVe,m_nVn,m_nSpeed,m_nHeading,m_nErrSize,m_NumSats,m_nIncMilliSec,m_bIsValid,m_nAltitude,m_nPdop,m_nVdop,m_nHdop,m_nActualVsInferPos,m_nCompassDirection,m_nDimension</DRFix>
		<Ind>Lat,Lon,m_NavStatus,route_index,segment_index,edge_index,point_index,range,tile_index,feature_index,heading</Ind>
	</Nav_loop>
	-->
<Navigation_session solution="SDK" version="NavEngine-branch-11082013-v1" interval="1000" bGPSfilter="1">
<Nav_loop DevCount="3" Dev="1" OnRoad="1" Align="1" >
	<SetUser>6</SetUser><NewTile>12,-12</NewTile>
	<Fix>4800000.00,-1100000.50,5000,-12,0,12.00,270,4,200,0,1,0,0,0,10,0,0,0</Fix>
	<KFFix>4800000.00,-1100000.50,5000,-12,0,12.00,270,4,200,0,1,0,0,0,10,0,0,0</KFFix>
	<Ind>0.00,0.00,258,-1,-1,-1,-1,-1,12,12,0,7,0,0,0.46</Ind>
</Nav_loop>
<Nav_loop>
	<UserSelect>1,2,3,4</UserSelect>
	<Fix>4800000.00,-1100000.50,5000,-12,0,12.00,270,4,200,0,1,0,0,0,10,0,0,0</Fix>
	<Ind>0.00,0.00,4,-1,-1,-1,-1,-1,12,12,0,7,0,0,0.46</Ind>
</Nav_loop>
</Navigation_session>
)");
}

TEST_F(NavLog, DumpsTilesAndRoutes) {
  log_.Start({1000, true, false});
  TxTileManager::GetInstance().AddTile(makeTile(), false);
  TxRouteManager routes;
  // The edge comes straight from makeEdge: its FID is expected as zeros, and link, ADAS and string
  // entries are absent from the route's dump.
  CPNL::Test::setRoute(
      routes, 5, CPNL::Test::listOf(CPNL::Test::segmentOf(CPNL::Test::listOf(makeEdge()), 3)));
  log_.SetRoutes(routes, 5000);

  EXPECT_EQ(support::readFile(runs()[0] + "/MM_12.xml"),
            R"(<?xml version="3.1.0" encoding="UNICODE"?>
<MapTile>
<Tile ID="12" MinLat="50" MinLon="100" MaxLat="250" MaxLon="300">
	<Edges Num_edges="1">
		<Edge ID="7" Road_type="4" SLF="90" SLB="0" Length="10.61" RoadDir="2" Grade="-1" FID="12,0,7,0" A_RT="0" A_RST="0" A_FRC="3" A_RNT="0" A_FOW="0">
			<MultiStreeName>
				<Official Count="2">5,9</Official>
				<NameSign Count="1" Name="A 8"></NameSign>
			</MultiStreeName>
			<Points Count="3">100,200,3,-2,7,0</Points>
			<TailEdgesFID Count="2">1,2,3,4,5,6,7,8</TailEdgesFID>
			<CHI>91000,-20</CHI>
		</Edge>
	</Edges>
	<Strings>
		<String ID="5" Value="Main Street" />
		<String ID="9" Value=")" +
                std::string(253, 'x') +
                R"(..." />
	</Strings>
</Tile>
</MapTile>
)");
  EXPECT_EQ(support::readFile(runs()[0] + "/Route_5000.xml"),
            R"(<?xml version="3.1.0" encoding="UNICODE"?>
<NominalRoute>
	<Route_map>
		<Edges Num_edges="1">
			<Edge ID="7" Road_type="4" SLF="90" SLB="0" Length="10.61" RoadDir="2" Grade="-1" FID="0,0,0,0">
				<MultiStreeName>
					<Official Count="2">5,9</Official>
					<NameSign Count="1" Name="A 8"></NameSign>
				</MultiStreeName>
				<Points Count="3">100,200,3,-2,7,0</Points>
			</Edge>
		</Edges>
		<Strings>
		</Strings>
		<Routes Num_routes="1" Selected_route_id="0">
			<Route ID="0" Num_segments="1">
				<Segment ID="0" Turn_type="3" Road_type="0" Speed_limit="90">
					<Edge_id_list Count="1">7 </Edge_id_list>
				</Segment>
			</Route>
		</Routes>
	</Route_map>
</NominalRoute>
)");
}

TEST_F(NavLog, EachRunHasAFolderOfItsOwn) {
  for (int i = 0; i < 3; ++i) {
    // Without a pause between runs, a folder name made of the time in seconds alone would repeat.
    log_.Start({});
    log_.Stop();
  }
  EXPECT_EQ(runs().size(), 3u) << "also within a second";
}

}  // namespace
}  // namespace CPNL

#pragma once

#include <string>
#include <string_view>

#include "region/Region.h"

namespace region {

// Reads a region that is drawn in text, followed by a table of what things are:
//
//     A----B----C
//     |    |    |
//     D----E----F     x
//
//     road ABC "MAIN STREET" arterial left=1-99 right=2-98
//     road BE oneway
//     turn ABE
//     place x "CORNER CAFE" category=7
//
// Letters and digits are nodes. Lines of - | / \ are roads from node to node, two-way streets
// unless the table says otherwise; they bend at a + and cross without a junction at a #. A
// character is 50 metres wide and high. North is up.
//
//   scale METRES                  of a character
//   origin LATITUDE LONGITUDE     of the first character, in degrees
//   market EU                     whose way of guidance is used; else that of North America
//   timezone OFFSET               from UTC, as it is stored, for the periods of turns
//   city "NAME" [state= country= language= zip= at=NODE] [also="NAME" alsolanguage=GER]
//                                 before the roads that lie in it
//   road NODES ["NAME"] [also="NAME"] [number="I 80"] [city="NAME"] [KIND...] [VALUE...]
//                                 the roads then run as the nodes are listed
//     KIND   motorway ramp arterial roundabout bridge tunnel private toll hov unpaved oneway
//            lefthand
//     VALUE  class= type= subtype= speed= (the codes of the database) limit=KM/H level=FROM,TO
//            left=FIRST-LAST right=FIRST-LAST (house numbers, shared out over the roads)
//            lanes=LANE,LANE (from left to right, each of l s r u: where its arrows point)
//            tmc=CODE,CODE back=CODE,CODE (of traffic messages, as 112+01234, by the way driven)
//   turn NODES [type=] [period=HEX]
//                                 nobody may drive along all these nodes; types 5 and 6 only cost;
//                                 a validity period as it is stored limits it in time
//   sign NODES "TEXT" [exit="12"] [route="I 80"]
//                                 on the first of these roads, for those who drive to the last
//   lanes NODES 1/1,2/2           which lanes, from the right, lead on to which
//   fork NODES, booth NODES       a fork of the road; a toll booth
//   view NODES "NAME.JPG"         the picture of a junction
//   camera NODES [limit=KM/H]     in the middle of the first road
//   place NODE "NAME" [category=ID,ID] [phone=DIGITS] [street="NAME"] [house=NUMBER]
//   category "NAME" id=ID         ID / 100 * 100 is its parent, where there is one
//   house NODE "STREET" number=NUMBER [suffix=LETTERS]
//                                 after the road
//   area NODES ["NAME"] [code=FEATURE CODE] [subtype=DIGITS]
//   line NODES ["NAME"] [theme=CODE] [subtype=DIGITS]
//                                 a railway (42) or the like, straight from node to node
//   state NODES "CALIFORNIA"      the border of a state
//   label NODES "TEXT" [curved] [directions=NUMBER,NUMBER] [type=] [subtype=]
//                                 at one node, or along several
//   streetnames                   labels each road above that has a name
//   airport NODE "NAME" code=SPT [phone=DIGITS] [street="NAME"] [house=NUMBER]
//   province "NAME"               the data lie in a file of their own, for this province
//
// Returns what is wrong, with its line; an empty text when all is well.
std::string readDrawing(std::string_view text, Region& region);

}  // namespace region

#pragma once

// A few roads with every kind of feature and attribute that the region maker writes, but for
// shortcuts.
inline constexpr const char* AllSorts = R"(
      A---B---C---D   x   y
      |   |   |   |
      E---F---G---H       z
      |       |  /
      I---J---K-+     w

      city "SPRINGTOWN" zip=94040 at=F
      city "LAKEVIEW" state="NEVADA" also="SEEBLICK" alsolanguage=GER
      timezone -8
      road ABCD "OAK STREET" also="OLD ROAD" number="I 80" left=1-99 right=2-98 limit=50
      road EFGH "ELM STREET" city="LAKEVIEW" arterial left=1-9 lanes=l,s,sr tmc=112+01234,C63P00007
      road IJK number="I 81" motorway toll limit=100 level=0,1 back=112-65535
      road KH tunnel hov unpaved lefthand
      road CG roundabout back=112-01234
      turn ABF
      turn BCGF type=5 period=010007010002
      sign IJK "LAKEVIEW" exit="7" route="I 80"
      lanes EFG 1/1,2/2
      fork EFB
      booth IJK
      view EFB "FORK.JPG"
      camera IJ limit=100
      house x "OAK STREET" number=5
      house y "OAK STREET" number=107
      place x "CORNER CAFE" category=7,300 phone=4085551234 street="OAK STREET" house=12
      place y "LUNA" category=300 street="ELM STREET"
      place z "NOWHERE"
      airport w "SPRINGTOWN FIELD" code=SPT phone="+49 30 1234567890" street="ELM STREET" house=7
      area ABFE "WEST PARK" code=7120 subtype=12
      area BCG
      line AFK "RAILWAY" theme=42 subtype=3
      line IH
      label x "SPRINGTOWN" directions=90,4095
      label ABCD "OAK STREET"
      label IJKH "THE TUNNEL" curved
      state AIHD "CALIFORNIA"
      province "WEST")";

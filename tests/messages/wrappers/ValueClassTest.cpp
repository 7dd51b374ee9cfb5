/*
 * Exercises the generated value classes through EveryKind, a fixture with a field of each
 * supported kind. A value is a handle on a message: copies share it, mutable accessors give views
 * that write into it, and plain getters give views that do not. After protect() the next change
 * moves the value to a message of its own, so that copies made before keep their content. Many
 * tests therefore compare encoded bytes before and after a change. The last part records the calls
 * a visitor gets and compares them as lines of text.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <optional>
#include <sstream>

#include "bus/EventVisitor.h"
#include "messages/wrappers/EveryKind.h"
#include "messages/wrappers/EveryKind.pb.h"

using namespace Qz::Fixture;

namespace {

// The old text in the string shows that encoding replaces it. Encoding has to succeed even when
// required fields are missing, which the test of Strict relies on.
template <class Event>
std::string encoded(const Event& event) {
  std::string bytes = "replaced";
  EXPECT_TRUE(event.serializeToString(&bytes));
  return bytes;
}

// The setter returns a reference to the temporary, and returning by value copies the handle before
// the temporary ends.
Leaf leaf(int id) { return Leaf().setId(id); }

// Each id is followed by a space, the last one too, so expected texts end in a space.
std::string ids(const EveryKind& event) {
  std::string text;
  for (const Leaf& element : event.allLeaves()) text += std::to_string(element.getId()) + " ";
  return text;
}

// Takes one field through its whole life: absent with its default, set, encoded, parsed into a
// second event, and cleared there. The members come as pointers, so one function serves all types.
// The final encoding must be empty, which shows that clearing removes the field and does not just
// store the default.
template <class Value, class Get, class Has, class Set, class Clear>
void expectSingleField(const Value& value, const Value& absent, Get get, Has has, Set set,
                       Clear clear) {
  EveryKind event;
  EXPECT_FALSE((event.*has)());
  EXPECT_EQ((event.*get)(), absent);
  (event.*set)(value);
  EveryKind received;
  EXPECT_TRUE(received.parseFromString(encoded(event)));
  EXPECT_TRUE((received.*has)());
  EXPECT_EQ((received.*get)(), value);
  (received.*clear)();
  EXPECT_FALSE((received.*has)());
  EXPECT_EQ((received.*get)(), absent);
  EXPECT_EQ(encoded(received), "");
}

// Gives the four pointers in the order expectSingleField takes them. None of these accessors may
// be overloaded, or the pointer types could not be deduced.
#define ACCESSORS(F) \
  &EveryKind::get##F, &EveryKind::has##F, &EveryKind::set##F, &EveryKind::clear##F

TEST(ValueClass, HoldsEachKindOfSingleField) {
  expectSingleField(std::numeric_limits<int>::min(), 0, ACCESSORS(Signed));
  expectSingleField(std::numeric_limits<unsigned int>::max(), 0U, ACCESSORS(Unsigned));
  expectSingleField(std::numeric_limits<long long>::min(), 0LL, ACCESSORS(SignedLong));
  expectSingleField(std::numeric_limits<unsigned long long>::max(), 0ULL, ACCESSORS(UnsignedLong));
  // The default of this field is 1.5, so a stored 0 must survive encoding as a present value and
  // not be taken for an unset field.
  expectSingleField(0.0F, 1.5F, ACCESSORS(Single));
  expectSingleField(-0.1, 0.0, ACCESSORS(Double));
  expectSingleField(true, false, ACCESSORS(Flag));
  // The type is named because the two literals would be deduced as arrays of different lengths.
  expectSingleField<std::string>("text", "", ACCESSORS(URLText));
  // The length is given because the text holds a zero character, where a plain literal would end.
  expectSingleField<std::string>(std::string("\0\xff", 2), "", ACCESSORS(Bytes));
  expectSingleField(Colour_Blue, Colour_Red, ACCESSORS(Colour));
}

TEST(ValueClass, HoldsARecord) {
  EveryKind event;
  // Reading an absent record gives an empty one and does not create it, as the next line checks.
  EXPECT_FALSE(event.getLeaf().hasId());
  EXPECT_FALSE(event.hasLeaf());

  // Asking for the mutable record is enough to make it present, before any of its fields is set.
  Leaf written = event.mutableLeaf();
  EXPECT_TRUE(event.hasLeaf());
  written.setId(3).appendLeaves(leaf(4));
  EXPECT_EQ(event.getLeaf().getLeaves(0).getId(), 4);

  const Leaf other = leaf(5);
  // Setting copies the record: the change to 6 below does not reach other. It also replaces
  // instead of merging, so the leaf with id 4 is gone.
  event.setLeaf(other);
  event.mutableLeaf().setId(6);
  EXPECT_EQ(other.getId(), 5);
  EXPECT_EQ(event.getLeaf().leavesCount(), 0);

  // The view taken before still reads the record of the event and so sees it emptied.
  const Leaf seen = event.getLeaf();
  event.clearLeaf();
  EXPECT_FALSE(event.hasLeaf());
  EXPECT_FALSE(seen.hasId());
}

TEST(ValueClass, HoldsRepeatedFields) {
  EveryKind event;
  // addLeaves() returns the new element and not the event, so it has to end the chain.
  event.appendLeaves(leaf(1)).appendLeaves(leaf(2)).addLeaves().setId(3);
  event.appendNumbers(1).appendNumbers(-2).appendNumbers(3);
  event.appendCounts(1).appendCounts(2).appendCounts(3);
  event.appendTexts("a").appendTexts("b").appendTexts("c");
  event.mutableLeaves(1).setId(20);
  event.setNumbers(1, 20).setCounts(1, 20).setTexts(1, "20");

  // The last takes the place of the removed one.
  event.removeLeaves(0).removeNumbers(0).removeCounts(0).removeTexts(0);
  EXPECT_EQ(ids(event), "3 20 ");
  EXPECT_EQ(event.getNumbers(0) + event.getNumbers(1), 23);
  EXPECT_EQ(event.getNumbers(0), 3);
  EXPECT_EQ(event.getCounts(0), 3U);
  EXPECT_EQ(event.getTexts(0) + event.getTexts(1), "c20");

  event.setLeaves(0, leaf(4));
  event.removeLeaves(1).removeNumbers(1).removeCounts(1).removeTexts(1);
  EXPECT_EQ(ids(event), "4 ");
  event.clearLeaves().clearNumbers().clearCounts().clearTexts();
  EXPECT_EQ(event.leavesCount() + event.numbersCount() + event.countsCount() + event.textsCount(),
            0);
  EXPECT_EQ(ids(event), "");
}

TEST(ValueClass, TakesIndexesPastTheEnd) {
  EveryKind event;
  event.appendLeaves(leaf(1)).appendNumbers(1).appendTexts("a");
  const std::string before = encoded(event);
  // 1 is the first index past the end. The greatest unsigned would turn into -1 if it were taken
  // as an int, so a check of the upper end alone would let it through.
  for (const unsigned int index : {1U, std::numeric_limits<unsigned int>::max()}) {
    EXPECT_FALSE(event.getLeaves(index).hasId());
    EXPECT_EQ(event.getNumbers(index), 0);
    EXPECT_EQ(event.getTexts(index), "");
    // The write goes to a leaf that does not belong to the event, as the unchanged encoding shows
    // at the end.
    event.mutableLeaves(index).setId(9);
    event.setLeaves(index, leaf(9)).setNumbers(index, 9).setTexts(index, "9");
    event.removeLeaves(index).removeNumbers(index).removeTexts(index);
  }
  EXPECT_EQ(encoded(event), before);
}

TEST(ValueClass, CopiesShareTheirMessageUntilProtected) {
  EveryKind event;
  EveryKind copy = event;
  copy.setSigned(1);
  EXPECT_EQ(event.getSigned(), 1);

  // Protecting copies nothing yet; queued still shares the message with event, and only the change
  // after it makes event move to a new one.
  event.protect();
  const EveryKind queued = event;
  event.setSigned(2);
  EXPECT_EQ(queued.getSigned(), 1);
  // The handle is taken after the first change, so it names the message that event no longer
  // shares. A second change must write there in place.
  const auto own = event.getHandle();
  event.setSigned(3);
  EXPECT_EQ(event.getHandle(), own) << "only the first change copies";
}

TEST(ValueClass, EveryChangeOfAProtectedValueLeavesItsCopiesAlone) {
  // Lambdas without captures convert to plain function pointers. Each change must alter the
  // encoding of the event prepared below, or the second expectation fails, so a new entry may need
  // more fields set there.
  const std::vector<void (*)(EveryKind&)> changes = {
      [](EveryKind& event) { event.setSigned(2); },
      [](EveryKind& event) { event.clearURLText(); },
      [](EveryKind& event) { event.setColour(Colour_Red); },
      [](EveryKind& event) { event.mutableLeaf().setId(2); },
      [](EveryKind& event) { event.setLeaf(Leaf()); },
      [](EveryKind& event) { event.mutableLeaves(0).setId(2); },
      [](EveryKind& event) { event.addLeaves(); },
      [](EveryKind& event) { event.appendLeaves(Leaf()); },
      [](EveryKind& event) { event.setLeaves(0, Leaf()); },
      [](EveryKind& event) { event.removeLeaves(0); },
      [](EveryKind& event) { event.appendTexts("b"); },
      [](EveryKind& event) { event.setTexts(0, "b"); },
      [](EveryKind& event) { event.clear(); },
      [](EveryKind& event) { event.parseFromString(""); },
      [](EveryKind& event) { event.copyFrom(EveryKind()); },
  };
  for (size_t i = 0; i < changes.size(); ++i) {
    // Each change needs a fresh event, since the one before has already left its protected message
    // behind.
    EveryKind event;
    event.setSigned(1)
        .setURLText("a")
        .setColour(Colour_Blue)
        .setLeaf(leaf(1))
        .appendLeaves(leaf(1));
    event.appendTexts("a");
    const std::string before = encoded(event);
    event.protect();
    const EveryKind queued = event;
    changes[i](event);
    EXPECT_EQ(encoded(queued), before) << "change " << i;
    EXPECT_NE(encoded(event), before) << "change " << i;
  }
}

TEST(ValueClass, CopyFromGivesAMessageOfItsOwn) {
  EveryKind source;
  source.setLeaf(leaf(1));
  EveryKind event;
  // Unlike a plain copy, copyFrom shares nothing, so no protection is needed to keep source at 1.
  event.copyFrom(source);
  event.mutableLeaf().setId(2);
  EXPECT_EQ(source.getLeaf().getId(), 1);
  // Copying from itself must not clear the message before reading it.
  event.copyFrom(event);
  EXPECT_EQ(event.getLeaf().getId(), 2);
}

TEST(ValueClass, ReadingViewsNeverWriteThrough) {
  EveryKind event;
  event.appendLeaves(leaf(1));
  Leaf single = event.getLeaf();  // absent: the default that all readers share
  Leaf element = event.getLeaves(0);
  Leaf copy = element;
  // The getters return views that can be written to, but the first write gives the view a message
  // of its own. That also holds for a copy of such a view.
  single.setId(2);
  element.setId(2);
  copy.setId(3);
  for (Leaf each : event.allLeaves()) each.setId(4);
  EXPECT_EQ(ids(event), "1 ");
  // A write that reached the shared default would show up here, in an event that has nothing to do
  // with the first.
  EXPECT_FALSE(EveryKind().getLeaf().hasId());
}

TEST(ValueClass, ViewsOutliveTheirParent) {
  std::optional<EveryKind> event(std::in_place);
  // The name is too long for the buffer inside a typical string, so it lies on the heap, where
  // reading it after it was freed is more likely to be noticed.
  event->mutableLeaf().setName("a name too long for the string itself");
  event->appendLeaves(leaf(1)).appendLeaves(leaf(2));
  const Leaf read = event->getLeaf();
  Leaf written = event->mutableLeaf();
  std::vector<Leaf> kept;
  for (const Leaf& element : event->allLeaves()) kept.push_back(element);
  event.reset();
  // read and written still share one record after the event is gone, so the id set here is seen
  // through read.
  written.setId(7);
  EXPECT_EQ(read.getName(), "a name too long for the string itself");
  EXPECT_EQ(read.getId(), 7);
  EXPECT_EQ(kept[0].getId() * 10 + kept[1].getId(), 12);

  // A view made from a plain protobuf message writes straight into it, without a copy.
  Impl::Leaf message;
  Leaf(message).setId(8);
  EXPECT_EQ(message.id(), 8);
}

TEST(ValueClass, TakesArgumentsThatLieInTheValueItself) {
  // Both states matter: an unprotected value changes the message its argument may lie in, while a
  // protected one moves to another message during the call.
  for (const bool isProtected : {false, true}) {
    EveryKind event;
    const std::string text(100, 'x');
    event.setURLText(text).appendTexts(text);
    event.mutableLeaf().setId(1).appendLeaves(leaf(2));
    event.appendLeaves(event.getLeaf());
    if (isProtected) event.protect();
    event.setURLText(event.getURLText());
    // The change above ended the protection, so it has to be renewed to test the next one.
    if (isProtected) event.protect();
    // The source is a child of the record being replaced. Clearing the record before copying would
    // destroy the source and lose the id 2.
    event.setLeaf(event.getLeaf().getLeaves(0));
    EXPECT_EQ(event.getURLText(), text);
    EXPECT_EQ(event.getLeaf().getId(), 2);

    Leaf tree = leaf(1);
    // The copy has to be taken of the tree as it was, so the new child has id 1 and no leaves.
    tree.appendLeaves(tree);
    EXPECT_EQ(tree.getLeaves(0).getId(), 1);
    EXPECT_EQ(tree.getLeaves(0).leavesCount(), 0);

    event.setBytes(encoded(tree)).mutableLeaf().clear();
    // The field now holds an encoding of the whole event. Parsing it below replaces the field that
    // the input is read from, and the text must still come through.
    event.setBytes(encoded(event));
    if (isProtected) event.protect();
    EXPECT_TRUE(event.parseFromString(event.getBytes()));
    EXPECT_EQ(event.getURLText(), text);
  }
}

TEST(ValueClass, ParsesAndForgetsWhatItDoesNotKnow) {
  // kept is the encoding expected after parsing. For input that is not whole it is only the
  // beginning of that encoding.
  struct Case {
    const char* what;
    std::string bytes;
    bool isWhole;
    std::string kept;
  };
  // A0 06 05 is field 100 with the value 5, which the schema lacks, so it vanishes and the length
  // of the record around it shrinks from 5 to 2. Packed numbers are accepted, but written again
  // one by one with a tag each.
  const Case cases[] = {
      {"nothing", "", true, ""},
      {"an unknown field", "\x08\x01\xA0\x06\x05", true, "\x08\x01"},
      {"an unknown field of a record", "\x5A\x05\x08\x01\xA0\x06\x05", true, "\x5A\x02\x08\x01"},
      {"one of an element's record", "\x62\x05\x1A\x03\xA0\x06\x05", true,
       std::string("\x62\x02\x1A\x00", 4)},
      {"another wire type", "\x0A\x01\x41\x10\x02", true, "\x10\x02"},
      {"no enumerator's number", "\x50\x09", true, ""},
      {"packed numbers", "\x72\x02\x01\x02", true, "\x70\x01\x70\x02"},
      {"an end inside a field", "\x08\x01\x10", false, "\x08\x01"},
      {"an end inside a text", "\x08\x01\x42\x05\x41", false, "\x08\x01"},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    EveryKind event;
    // The flag is in none of the expected encodings, so parsing has to drop old content and not
    // merge into it.
    event.setFlag(true);
    EXPECT_EQ(event.parseFromString(each.bytes), each.isWhole);
    // Of a field that is cut off the library may keep a part.
    const std::string kept = encoded(event);
    EXPECT_EQ(each.isWhole ? kept : kept.substr(0, each.kept.size()), each.kept);
  }
}

// A number outside the enumeration is ignored: a present colour keeps its value, and an absent one
// stays absent.
TEST(ValueClass, RefusesNumbersThatNameNoEnumerator) {
  EveryKind event;
  event.setColour(Colour_Blue).setColour(static_cast<Colour>(9));
  EXPECT_EQ(event.getColour(), Colour_Blue);
  event.clearColour().setColour(static_cast<Colour>(0));
  EXPECT_FALSE(event.hasColour());
}

TEST(ValueClass, RequiredFieldsAreAlwaysThere) {
  Strict event;
  EXPECT_EQ(event.getNumber(), 0);
  EXPECT_EQ(encoded(event), "");
  // The number alone is not enough, as the leaf is required too. Once mutableLeaf() has made it
  // present, even empty, the encoding can be parsed.
  EXPECT_FALSE(event.parseFromString("\x08\x01"));
  event.mutableLeaf();
  EXPECT_TRUE(Strict().parseFromString(encoded(event.setNumber(1))));
}

// Turns each call of a visitor into one line of text, so that a whole visit can be compared as a
// list. Braces mark messages and square brackets repeated fields.
class Recorder : public Qz::EventManager::EventVisitor {
 public:
  std::vector<std::string> calls;

 private:
  template <class... Arguments>
  void add(const Arguments&... arguments) {
    // Arguments are joined by spaces and the last space is cut off, so an enum shows as its number
    // and a bool as 1 or 0.
    std::ostringstream line;
    ((line << arguments << ' '), ...);
    calls.push_back(line.str().substr(0, line.str().size() - 1));
  }
  void visitInt32(const std::string& name, int value) override { add("int32", name, value); }
  void visitUInt32(const std::string& name, unsigned value) override { add("uint32", name, value); }
  void visitString(const std::string& name, const std::string& value) override {
    add("string", name, value);
  }
  void visitEnum(const std::string& name, int value) override { add("enum", name, value); }
  void visitInt64(const std::string& name, long long value) override { add("int64", name, value); }
  void visitUInt64(const std::string& name, unsigned long long value) override {
    add("uint64", name, value);
  }
  void visitDouble(const std::string& name, double value) override { add("double", name, value); }
  void visitFloat(const std::string& name, float value) override { add("float", name, value); }
  void visitBool(const std::string& name, bool value) override { add("bool", name, value); }
  void beginMessage(const std::string& type, const std::string& name) override {
    add("{", type, name);
  }
  void endMessage(const std::string& type, const std::string& name) override {
    add("}", type, name);
  }
  void beginRepeated(const std::string& type, const std::string& name, int count) override {
    add("[", type, name, count);
  }
  void endRepeated(const std::string& type, const std::string& name, int count) override {
    add("]", type, name, count);
  }
};

std::vector<std::string> visited(const EveryKind& event) {
  Recorder recorder;
  event.visit(recorder);
  return recorder.calls;
}

// Absent single fields are left out, but a repeated field is announced with its count even when
// empty, at every level of nesting. Elements carry the name of their field and no index.
TEST(ValueClass, ShowsVisitorsThePresentFieldsByNumber) {
  EXPECT_THAT(visited(EveryKind()),
              testing::ElementsAre("[ Qz::Fixture::Leaf leaves 0", "] Qz::Fixture::Leaf leaves 0",
                                   "[ boost::int32_t numbers 0", "] boost::int32_t numbers 0",
                                   "[ boost::uint32_t counts 0", "] boost::uint32_t counts 0",
                                   "[ std::string texts 0", "] std::string texts 0"));

  EveryKind event;
  event.setSigned(-1).setUnsigned(1).setSignedLong(-2).setUnsignedLong(2).setSingle(0.5F);
  // Visitors get the name with only its first letter lowered, so URLText arrives as uRLText.
  event.setDouble(0.25).setFlag(true).setURLText("t").setBytes("b").setColour(Colour_Blue);
  event.setLeaf(leaf(3)).appendLeaves(Leaf().setName("n"));
  event.appendNumbers(4).appendCounts(5).appendTexts("x").appendTexts("y");
  EXPECT_THAT(
      visited(event),
      testing::ElementsAre("int32 signed -1", "uint32 unsigned 1", "int64 signedLong -2",
                           "uint64 unsignedLong 2", "float single 0.5", "double double 0.25",
                           "bool flag 1", "string uRLText t", "string bytes b", "enum colour 2",  //
                           "{ Qz::Fixture::Leaf leaf", "int32 id 3",                              //
                           "[ Qz::Fixture::Leaf leaves 0", "] Qz::Fixture::Leaf leaves 0",        //
                           "} Qz::Fixture::Leaf leaf",                                            //
                           "[ Qz::Fixture::Leaf leaves 1",                                        //
                           "{ Qz::Fixture::Leaf leaves", "string name n",                         //
                           "[ Qz::Fixture::Leaf leaves 0", "] Qz::Fixture::Leaf leaves 0",        //
                           "} Qz::Fixture::Leaf leaves",                                          //
                           "] Qz::Fixture::Leaf leaves 1",                                        //
                           "[ boost::int32_t numbers 1", "int32 numbers 4",
                           "] boost::int32_t numbers 1", "[ boost::uint32_t counts 1",
                           "uint32 counts 5", "] boost::uint32_t counts 1", "[ std::string texts 2",
                           "string texts x", "string texts y", "] std::string texts 2"));
}

}  // namespace

#pragma once

#include <memory>
#include <utility>

// What all value classes share: the classes that the build makes from the schemas in packages
// ending in .Impl, one for each message, for everything that crosses the bus.
//
// A value is cheap to copy, since copies share one message. A change made through one copy is seen
// by the others until the value is protected; the first change of a protected value then gives it a
// message of its own. The bus protects the events of the public and the car-connection family when
// it queues them. Protection covers that value and the copies made of it from then on; a mutable
// view or a copy taken earlier still writes into the shared message. An internal event is never
// protected: whoever broadcast it no longer changes it.
//
//   getF        reads; an absent field gives its default. Of a record it gives a view for reading:
//               whoever writes to that view changes a message of his own
//   hasF        tells whether a single field is present
//   setF        copies a value in; the number of an enumerator that does not exist stores nothing
//   mutableF    makes a record present and gives a view that writes into this value
//   clearF      removes the value, or all elements
//   allF        for a range-for over records; much faster than getF by index
//   fCount, appendF, addF, removeF
//               for repeated fields. removeF puts the last element in the place of the removed one.
//               Past the end get gives the default, and set and remove do nothing
//
// One value belongs to one thread at a time; values that share a message may be read by several.
namespace Qz {

// The classes of one schema file, in the order of their declaration.
template <class... Classes>
struct TypeList {};

// A message to copy into some part of `owner`. It stays alive and whole while `owner` changes, also
// where it is a part of `owner` itself.
template <class Message, class Owner>
std::shared_ptr<const Message> sourceFor(const std::shared_ptr<Owner>& owner,
                                         const std::shared_ptr<Message>& message) {
  const bool related = !owner.owner_before(message) && !message.owner_before(owner);
  if (related) return std::make_shared<const Message>(*message);
  return message;
}

// The records of a repeated field, for one range-for that reads them and leaves the field alone.
// One view goes from record to record, so that no reference is counted on the way; a copy of it
// stays where it is.
template <class Record, class Message>
class Records {
 public:
  class Iterator {
   public:
    Iterator(std::shared_ptr<Message> owner, Message* const* first, Message* const* last)
        : position(first), end(last), view(std::move(owner), true) {
      look();
    }
    const Record& operator*() const { return view; }
    Iterator& operator++() {
      ++position;
      look();
      return *this;
    }
    bool operator!=(Message* const* other) const { return position != other; }

   private:
    void look() {
      if (position != end) view.handle = {std::move(view.handle), *position};
    }

    Message* const* position;
    Message* const* end;
    Record view;
  };

  // `holder` keeps the message alive that holds the records.
  template <class Holder>
  Records(const std::shared_ptr<Holder>& holder, Message* const* records, int count)
      : owner(holder, nullptr), first(records), last(records + count) {}
  Iterator begin() { return {std::move(owner), first, last}; }
  Message* const* end() const { return last; }

 private:
  std::shared_ptr<Message> owner;
  Message* const* first;
  Message* const* last;
};

}  // namespace Qz

#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/attributes/AttrMgr.h"
#include "mapdb/attributes/AttrValue.h"

// What every attribute plugin repeats. A plugin is one value class and one line:
//
//   class RoadDistance : public AttrValueOf<RoadDistance, AttrRoadDistance> {
//    public:
//     static constexpr AttrEncoding attrEncoding{"RoadDistance", 0x3000000, "Distance"};
//
//     // Passes the field. The value is null when only the bits count.
//     static bool Walk(const Context&, BitSpan& bits, RoadDistance* value) {
//       const uint32_t distance = bits.read(32);
//       if (value) value->distance_ = distance;
//       return true;
//     }
//     void Clear() { distance_ = 0; }
//     uint32_t GetDistance() override { return distance_; }
//
//    private:
//     uint32_t distance_ = 0;
//   };
//   using RoadDistanceImpl = AttrImpl<RoadDistance>;
//
// Walk may read on past the end of the record: a failed span fails the decode, whatever it returns.
//
// A plugin with shared tables names their struct as the third argument of AttrValueOf. It has
//
//   int32_t Load(InputStream& stream, uint32_t offset);  // bytes read, negative on failure
//
// for which files/StreamCursor.h is made, and where the attribute has an index or a writer also
//
//   bool KeysForQuery(const char* pattern, AttrKeys& keys) const;
//   bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const;
//   bool Add(OrvikReader* reader, const FeatureId& id, AttrValue* value);
//   int32_t Write(OutputStream* out);
//
// A value that must do more overrides the operations of AttrValue; a codec derives from AttrImpl
// and is registered with RegisterAttrImpl::Of<Codec>() like the others.
namespace Qz::MapDb {

struct AttrEncoding {
  const char* name;
  uint32_t version;
  const char* typeName;      // of the codec
  bool byteAligned = false;  // the field begins at the next whole byte
};

struct NoCommonData {
  int32_t Load(InputStream&, uint32_t) { return 0; }
};

// What a walk may look at beside its bits.
template <typename Common>
struct AttrContext {
  const Common& common;
  OrvikReader* reader;  // null when only the bytes are known
  FeatureId id;
};

template <typename Value, typename Family, typename CommonData = NoCommonData>
class AttrValueOf : public Family {
 public:
  using Common = CommonData;
  using Context = AttrContext<Common>;

  int32_t FromOrvik(const FeatureId& id, BitSpan field) override {
    Value& value = static_cast<Value&>(*this);
    id_ = id;
    value.Clear();
    const int32_t bits = Pass({*common_, reader_, id}, field, &value);
    if (bits < 0) value.Clear();
    return bits;
  }

  // The bits of the field at the span's position, -1 on failure.
  static int32_t Pass(const Context& context, BitSpan field, Value* value) {
    const size_t start = field.position();
    if (Value::attrEncoding.byteAligned) field.align();
    if (!Value::Walk(context, field, value) || field.failed()) return -1;
    return static_cast<int32_t>(field.position() - start);
  }

  void Attach(const Common* common, OrvikReader* reader) {
    common_ = common;
    reader_ = reader;
  }

 protected:
  const Common& GetCommon() const { return *common_; }
  OrvikReader* Reader() const { return reader_; }
  const FeatureId& Id() const { return id_; }    // the feature decoded last
  void SetId(const FeatureId& id) { id_ = id; }  // for values that FromFeature makes

 private:
  const Common* common_ = nullptr;
  OrvikReader* reader_ = nullptr;
  FeatureId id_;
};

template <typename Value>
class AttrImpl : public AttrImplBase {
 public:
  using Common = typename Value::Common;
  static constexpr const AttrEncoding& attrEncoding = Value::attrEncoding;

  const char* TypeName() const override { return attrEncoding.typeName; }
  const char* EncodingName() const override { return attrEncoding.name; }
  uint32_t EncodingVersion() const override { return attrEncoding.version; }

  int32_t ReadCommonData(InputStream* stream, uint32_t offset) override {
    return stream ? common_.Load(*stream, offset) : -1;
  }

  AttrValue* CreateAttribute(OrvikReader* reader) const override {
    Value* const value = new Value;
    value->Attach(&common_, reader);
    return value;
  }

  int32_t BitSize(OrvikReader* reader, const FeatureId& id, BitSpan field) const override {
    return Value::Pass({common_, reader, id}, field, nullptr);
  }

  int32_t CopyValue(OutputStream* out, BitSpan field) const override {
    if (!out || !field.data()) return -1;
    if (!attrEncoding.byteAligned) return AttrImplBase::CopyValue(out, field);
    field.align();
    const int32_t padding = static_cast<int32_t>(out->ByteAlign());
    const int32_t bits = AttrImplBase::CopyValue(out, field);
    return bits < 0 ? bits : bits + padding;
  }

  bool KeysForQuery(const char* pattern, AttrKeys& keys) const override {
    if constexpr (requires { common_.KeysForQuery(pattern, keys); })
      return common_.KeysForQuery(pattern, keys);
    return true;
  }

  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const override {
    if constexpr (requires { common_.KeysForAttribute(reader, id, keys); })
      return common_.KeysForAttribute(reader, id, keys);
    return true;
  }

  bool AddToCommonData(OrvikReader* reader, const FeatureId& id, AttrValue* value) override {
    if constexpr (requires { common_.Add(reader, id, value); })
      return common_.Add(reader, id, value);
    return true;
  }

  int32_t WriteCommonData(OutputStream* out) override {
    if constexpr (requires { common_.Write(out); }) return common_.Write(out);
    return 0;
  }

 protected:
  const Common& GetCommon() const { return common_; }

 private:
  Common common_;
};

}  // namespace Qz::MapDb

// Vision results as a JSON document with image files beside it. The writer and the reader have the same members, so
// that one list of fields serves both ways.
#pragma once

#include <stdexcept>
#include <string>

#include "fenx/base/image_buffer.h"
#include "fenx/base/json_record.h"
#include "fenx/base/log.h"
#include "imagelib/base/given_numbers.h"
#include "imagelib/base/saturate.h"
#include "phone/oqe.h"

namespace kelo {

class ResultWriter {
 public:
  explicit ResultWriter(const JsonRecord& record) : record_(record) {}

  ResultWriter object(const std::string& key) { return ResultWriter(record_.object(key)); }
  // Whether a member that may be missing is there.
  bool has(const char*, bool wanted) const { return wanted; }
  // What a frame can do without.
  template <class Part, class Exchange>
  void part(Part&, Exchange exchange) {
    exchange();
  }

  template <class Number>
  void value(const char* key, Number value) {
    record_.add(key, value);
  }
  void whole(const char* key, float value) { record_.add(key, saturate<int32_t>(value)); }
  void count(const char* key, int32_t count, int32_t /*limit*/) { record_.add(key, count); }
  template <class Number>
  void list(const char* key, const Number* values, int32_t count, float (*)(float) = nullptr) {
    record_.addArray(key, values, count);
  }
  void image(const std::string& fileName, const ImageBuffer& image);

 private:
  JsonRecord record_;
};

// Says why a document can't be used.
struct DamagedResults : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Whatever the document holds, nothing is read or written out of bounds: it throws DamagedResults instead.
class ResultReader {
 public:
  struct Source {
    oqe::JsonReader json;
    std::string folder;
    oqe::MemAlloctor* allocator;  // of the images
  };

  ResultReader(Source& source, oqe::JsonNode* node, std::string name) : source_(source), node_(node), name_(name) {}

  ResultReader object(const std::string& key) { return {source_, source_.json.getNode(node_, key.c_str()), key}; }
  bool has(const char* key, bool) const { return source_.json.getNode(node_, key); }
  // Damage in it costs this part alone.
  template <class Part, class Exchange>
  void part(Part& part, Exchange exchange) {
    try {
      exchange();
    } catch (const DamagedResults& damage) {
      FENX_LOG(Warning, "%s", damage.what());
      part = {};
    }
  }

  // A missing number is 0.
  void value(const char* key, int32_t& value) { value = source_.json.getIntSubData(node_, key, 0); }
  void value(const char* key, float& value) { value = numberOf(source_.json.getFloatSubData(node_, key, 0)); }
  void whole(const char* key, float& number) { value(key, number); }
  void count(const char* key, int32_t& count, int32_t limit);
  void list(const char* key, int32_t* values, int32_t count);
  void list(const char* key, float* values, int32_t count, float (*sound)(float) = numberOf);
  // Left without pixels where the document has none.
  void image(const std::string&, ImageBuffer& image);

 private:
  Source& source_;
  oqe::JsonNode* node_;  // null: every member is missing
  std::string name_;
};

}  // namespace kelo

// The utility library of the camera stack: log output, time, JSON, files, the caller's allocator, integer properties.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "kelo/api.h"

struct cJSON;

namespace oqe {

// Its constructor and destructor belong to the library that uses it.
class KELO_EXPORT Debugger {
 public:
  Debugger();
  ~Debugger();

  // The level becomes the property's value, or `level` when the property is not set.
  void setLogLevel(int32_t level, const char* property);
  int32_t printLog(int32_t priority, const char* tag, const char* line);

  int32_t logLevel;
  int32_t reserved;
  std::string path;
  std::string prefix;
};

class KELO_EXPORT TimeCounter {
 public:
  static int64_t getUTime();  // microseconds
};

class KELO_EXPORT TimeStamp {
 public:
  static std::string getTimestamp();  // "20261222_201004_123", fit for a file name
};

KELO_EXPORT int32_t getIntProperty(const char* name, int32_t defaultValue);

// Memory of the caller's pool; a null handle means the heap.
class KELO_EXPORT MemAlloctor {
 public:
  MemAlloctor(void* handle, const char* module, const char* name);
  void* malloc(size_t size);
  void free(void* memory);

  void* handle;

 private:
  std::string module_;
  std::string name_;
};

class KELO_EXPORT FileOps {
 public:
  static int64_t write(const char* path, const void* data, int64_t size, bool append);  // bytes written; -1: not opened
  static int64_t size(const char* path);                                                // -1: no such file
  static int32_t read(const char* path, void* destination, int64_t size);               // 0: all were read
  static std::string basename(const char* path);
};

// A whole file in memory; the data is null when it can't be read.
class KELO_EXPORT FileReader {
 public:
  explicit FileReader(const char* path);
  ~FileReader();
  FileReader(const FileReader&) = delete;
  FileReader& operator=(const FileReader&) = delete;

  const uint8_t* getData() const { return data; }
  int64_t getSize() const { return size; }

  uint8_t* data;
  int64_t size;
};

using JsonNode = cJSON;

// Members keep the order of the calls; a member set again is replaced.
class KELO_EXPORT JsonWriter {
 public:
  JsonWriter();
  ~JsonWriter();
  JsonWriter(const JsonWriter&) = delete;
  JsonWriter& operator=(const JsonWriter&) = delete;

  JsonNode* root();
  JsonNode* newNode(JsonNode* parent, const char* name);
  int32_t setIntSubNode(JsonNode* node, const char* key, int32_t value);
  int32_t setLongSubNode(JsonNode* node, const char* key, int64_t value);
  int32_t setFloatSubNode(JsonNode* node, const char* key, float value);
  int32_t setStringSubNode(JsonNode* node, const char* key, const char* value);
  int32_t setIntSubArray(JsonNode* node, const char* key, const int32_t* values, int32_t count);
  int32_t setLongSubArray(JsonNode* node, const char* key, const int64_t* values, int32_t count);
  int32_t setFloatSubArray(JsonNode* node, const char* key, const float* values, int32_t count);
  int32_t dump(const char* path);

 private:
  JsonNode* root_;
};

// Keys may be dotted paths of member names below the node.
class KELO_EXPORT JsonReader {
 public:
  JsonReader();
  ~JsonReader();
  JsonReader(const JsonReader&) = delete;
  JsonReader& operator=(const JsonReader&) = delete;

  JsonNode* load(const char* path);  // null: no file, or damaged JSON in it
  JsonNode* getNode(JsonNode* node, const char* key);
  int32_t getIntSubData(JsonNode* node, const char* key, int32_t defaultValue);
  float getFloatSubData(JsonNode* node, const char* key, float defaultValue);
  const char* getStringSubData(JsonNode* node, const char* key, const char* defaultValue);
  int32_t getIntSubArray(JsonNode* node, const char* key, int32_t* values, int32_t count);  // 0: `count` were stored
  int32_t getFloatSubArray(JsonNode* node, const char* key, float* values, int32_t count);

 private:
  JsonNode* root_;
};

}  // namespace oqe

/*
 * Reads and writes the outline of one face as JSON, with the number of points under "Num" and the
 * coordinate pairs under "Pts". The file loaders read the whole file into a terminated buffer and
 * hand it to parse, which allocates the points from the pool and leaves them to the caller in the
 * record. Failures inside parse are logged there under the exported function's name, whereas save
 * only returns a cause and its caller logs it.
 */
#include <cjson/cJSON.h>

#include <algorithm>
#include <cstdio>
#include <memory>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/outline.h"

using namespace kelo;

namespace {

// Far above any face's points, and harmless to allocate on a document's word.
constexpr int kMostPoints = 1 << 16;

// The overload is chosen by the pointer's type, so one deleter serves all three owners.
struct Release {
  void operator()(cJSON* tree) const { cJSON_Delete(tree); }
  void operator()(char* text) const { cJSON_free(text); }
  void operator()(FILE* file) const { fclose(file); }
};
using Json = std::unique_ptr<cJSON, Release>;
using JsonText = std::unique_ptr<char, Release>;
using File = std::unique_ptr<FILE, Release>;

// Also false for a null pair or one that is no array, as cJSON then finds no items. parse relies
// on this when the list runs out.
bool readPoint(const cJSON* pair, int32_t* point) {
  const cJSON *x = cJSON_GetArrayItem(pair, 0), *y = cJSON_GetArrayItem(pair, 1);
  if (!cJSON_IsNumber(x) || !cJSON_IsNumber(y)) return false;
  point[0] = x->valueint;
  point[1] = y->valueint;
  return true;
}

// The function's name goes into the log and to the pool. After a failure the record may hold cleared points.
Status parse(void* pool, const char* text, VOUTLINES* outlines, const char* function) {
  if (!text || !outlines) return imageLog.failure(function, Cause::kMissing);
  // Text that can't be parsed gives a null document, in which the lookup of "Num" finds nothing,
  // so it fails there.
  const Json document(cJSON_Parse(text));
  const cJSON* count = cJSON_GetObjectItem(document.get(), "Num");
  if (!count) return imageLog.failure(function, Cause::kInvalid);
  const int points = count->valueint;
  // A number given as a string has a valueint of 0 and ends here too. A record that already has
  // points is refused, so its list is not overwritten; callers start with a null pointer.
  if (points < 1 || outlines->pptOutlines) return imageLog.allocationFailure(points);
  if (points > kMostPoints) return imageLog.failure(function, Cause::kInvalid);

  const int64_t bytes = int64_t{points} * 2 * int64_t{sizeof(int32_t)};
  outlines->pptOutlines = static_cast<int32_t*>(poolAlloc(pool, bytes, function));
  if (!outlines->pptOutlines) return imageLog.allocationFailure(points);
  outlines->iOutlineNumOneFace = points;
  std::fill_n(outlines->pptOutlines, 2 * points, 0);

  const cJSON* pairs = cJSON_GetObjectItem(document.get(), "Pts");
  const cJSON* pair = pairs ? pairs->child : nullptr;
  // With "Num" 3 and two pairs, the third round gets a null pair and returns before pair->next is
  // evaluated. Pairs beyond "Num" are ignored.
  for (int i = 0; i < points; ++i, pair = pair->next)
    if (!readPoint(pair, outlines->pptOutlines + 2 * i)) return imageLog.failure(function, Cause::kInvalid);
  // Set last, so that a failed call leaves the number of faces as it was.
  outlines->iFacesNum = 1;
  return {};
}

Status load(void* pool, const char* path, VOUTLINES* outlines, const char* function) {
  if (!path) return imageLog.failure(function, Cause::kMissing);
  const File file(fopen(path, "rb"));
  if (!file) return Cause::kInvalid;
  fseek(file.get(), 0, SEEK_END);
  const long length = ftell(file.get());
  rewind(file.get());
  // One byte more than the file for the final zero. An empty file, a failed ftell or an excessive
  // length asks for 0 bytes, which yields no buffer.
  const OwnedBuffer<char> text(pool, length > 0 && length < INT32_MAX ? length + 1 : 0, function);
  if (!text) return imageLog.allocationFailure(length);
  // The zero goes where reading stopped, so a short read still gives terminated text.
  text[static_cast<int64_t>(fread(text.get(), 1, static_cast<size_t>(length), file.get()))] = 0;
  return parse(pool, text.get(), outlines, function);
}

Status save(const char* path, const VOUTLINES* outlines) {
  if (!path || !outlines) return Cause::kMissing;
  if (outlines->iFacesNum < 1) return Cause::kInvalid;
  if (!outlines->pptOutlines) return Cause::kMissing;

  const Json document(cJSON_CreateObject());
  bool complete = cJSON_AddNumberToObject(document.get(), "Num", outlines->iOutlineNumOneFace);
  cJSON* pairs = cJSON_AddArrayToObject(document.get(), "Pts");
  // Takes the first iOutlineNumOneFace points and thus the first face; further faces are not
  // saved.
  for (int i = 0; i < outlines->iOutlineNumOneFace && complete; ++i)
    complete = cJSON_AddItemToArray(pairs, cJSON_CreateIntArray(outlines->pptOutlines + 2 * i, 2));
  if (!complete) return Cause::kNoMemory;
  const JsonText text(cJSON_Print(document.get()));
  if (!text) return Cause::kNoMemory;

  File file(fopen(path, "w"));
  if (!file) return Cause::kInvalid;
  const bool written = fputs(text.get(), file.get()) >= 0;
  // Closing flushes the buffer and may be the first to notice a full disk, so its result counts.
  // It comes first in the condition to run even after a failed write, and release keeps the owner
  // from closing again.
  return fclose(file.release()) == 0 && written ? Status() : Cause::kInvalid;
}

}  // namespace

int64_t VLoadOutlinesFromJsonStr(void* pool, const char* text, VOUTLINES* outlines) {
  return resultOf(parse(pool, text, outlines, __func__));
}

int64_t VLoadOutlinesFromJsonFile(void* pool, const char* path, VOUTLINES* outlines) {
  return resultOf(load(pool, path, outlines, __func__));
}

int64_t VLoadOutlinesFromFile(void* pool, const char* path, VOUTLINES* outlines) {
  return resultOf(load(pool, path, outlines, __func__));
}

int64_t VSaveOutlinesToFile(void*, const char* path, const VOUTLINES* outlines) {
  return imageLog.answer(__func__, save(path, outlines));
}

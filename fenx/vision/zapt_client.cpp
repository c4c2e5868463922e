/*
 * Loads libzapt.so, makes a session and then a client in it, and stops at the first of these that
 * fails. The client comes last, so ready() needs to check nothing else. A question goes through
 * process() for a result and getData() for a record in it, and nothing() reports a record that
 * isn't there.
 */
#include "fenx/vision/zapt_client.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/runtime_library.h"

namespace kelo {

// The client goes before the session that it was made in. A create() that stopped halfway leaves
// null pointers, which are skipped.
ZaptClient::~ZaptClient() {
  if (client_) library_.zaptClientDestroy(session_, &client_);
  if (session_) library_.zaptSessionDestroy(&session_);
}

void ZaptClient::create(const KeloFenxCreateParam& param, bool dumpEnable) {
  library_ = Library("libzapt.so");
  if (!isComplete(library_)) {
    FENX_LOG(Error, "new ZAPTSymbol failed!");
    return;
  }

  const ZAPTSessionParam session = {.name = "fenx_session", .flags = 0x1000};
  session_ = library_.zaptSessionCreate(&session);
  if (!session_) {
    FENX_LOG(Error, "zaptSessionCreate failed");
    return;
  }
  // The parameters point into these strings, so they must live until zaptClientCreate returns.
  const DumpPlace dumps = dumpPlace();
  const ZAPTClientParam client = {.name = "fenx",
                                  .dumpPath = dumps.folder.c_str(),
                                  .dumpPrefix = dumps.prefix.c_str(),
                                  .cpuMask = param.cpuMask,
                                  .logLevel = param.logLevel,
                                  .dump = dumpEnable};
  client_ = library_.zaptClientCreate(session_, &client);
  if (!client_) FENX_LOG(Error, "zaptClientCreate failed");
}

bool ZaptClient::ready() const {
  if (!client_) FENX_LOG(Error, "ZAPTClient is nullptr!");
  return client_;
}

Status ZaptClient::process(const ZaptQuestion& question, const void* input, ZAPTResult*& result) {
  if (!ready()) return Cause::kFailed;
  result = library_.zaptClientProcess(client_, question.ability, input);
  if (result) return {};
  FENX_LOG(Error, "%s", question.failure);
  return Cause::kInvalid;
}

const void* ZaptClient::getData(ZAPTResult* result, uint32_t identifier) {
  return library_.zaptClientGetData(client_, result, identifier, nullptr);
}

Status ZaptClient::nothing(const ZaptQuestion& question) {
  FENX_LOG(Error, "%s", question.noAnswer);
  return Cause::kFailed;
}

}  // namespace kelo

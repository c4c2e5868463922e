#include "fenx/vision/zapt_client.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/runtime_library.h"

namespace kelo {

ZaptClient::~ZaptClient() {
  if (mClient) mLibrary.zaptClientDestroy(mSession, &mClient);
  if (mSession) mLibrary.zaptSessionDestroy(&mSession);
}

void ZaptClient::create(const KeloFenxCreateParam& param, bool dumpEnable) {
  mLibrary = Library("libzapt.so");
  if (!isComplete(mLibrary)) {
    FENX_LOG(Error, "new ZAPTSymbol failed!");
    return;
  }

  const ZAPTSessionParam session = {.name = "fenx_session", .flags = 0x1000};
  mSession = mLibrary.zaptSessionCreate(&session);
  if (!mSession) {
    FENX_LOG(Error, "zaptSessionCreate failed");
    return;
  }
  const DumpPlace dumps = dumpPlace();
  const ZAPTClientParam client = {.name = "fenx",
                                  .dumpPath = dumps.folder.c_str(),
                                  .dumpPrefix = dumps.prefix.c_str(),
                                  .cpuMask = param.cpuMask,
                                  .logLevel = param.logLevel,
                                  .dump = dumpEnable};
  mClient = mLibrary.zaptClientCreate(mSession, &client);
  if (!mClient) FENX_LOG(Error, "zaptClientCreate failed");
}

bool ZaptClient::ready() const {
  if (!mClient) FENX_LOG(Error, "ZAPTClient is nullptr!");
  return mClient;
}

Status ZaptClient::process(const ZaptQuestion& question, const void* input, ZAPTResult*& result) {
  if (!ready()) return Cause::kFailed;
  result = mLibrary.zaptClientProcess(mClient, question.ability, input);
  if (result) return {};
  FENX_LOG(Error, "%s", question.failure);
  return Cause::kInvalid;
}

const void* ZaptClient::getData(ZAPTResult* result, uint32_t identifier) {
  return mLibrary.zaptClientGetData(mClient, result, identifier, nullptr);
}

Status ZaptClient::nothing(const ZaptQuestion& question) {
  FENX_LOG(Error, "%s", question.noAnswer);
  return Cause::kFailed;
}

}  // namespace kelo

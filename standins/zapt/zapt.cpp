#include "phone/zapt.h"

#include <cstdlib>
#include <exception>
#include <map>
#include <optional>
#include <thread>

#include "imagelib/base/log.h"
#include "standins/zapt/answers.h"
#include "standins/zapt/observer.h"

using kelo::zapt::Observer;
using kelo::zapt::Scene;
using kelo::zapt::Script;

struct ZAPTSession {};

struct ZAPTClient {
  std::optional<Observer> observer;        // made when there is no script
  std::map<uint32_t, ZAPTResult> results;  // the last of each ability
};

namespace {

constexpr kelo::EngineLog zaptLog("ZAPT");

const char* scriptPath() { return std::getenv("ZAPT_SCRIPT"); }

ZAPTResult* process(ZAPTClient& client, uint32_t ability, const void* input) {
  const auto& frame = *static_cast<const ZAPTFrame*>(input);
  ZAPTResult& result = client.results[ability] = {};
  if (const char* path = scriptPath()) {
    const Script script(path);
    std::this_thread::sleep_for(script.disturbance(ability).delay);
    std::optional<Scene> scene = script.scene(frame);
    if (!scene || script.disturbance(ability).fails) return nullptr;
    return answer(ability, input, *scene, script, result) ? &result : nullptr;
  }
  if (!client.observer) client.observer.emplace();
  Scene* scene = client.observer->look(frame);
  return scene && answer(ability, input, *scene, {}, result) ? &result : nullptr;
}

}  // namespace

ZAPTSession* zaptSessionCreate(const ZAPTSessionParam* param) { return param ? new ZAPTSession : nullptr; }

void zaptSessionDestroy(ZAPTSession** session) {
  if (!session) return;
  delete *session;
  *session = nullptr;
}

ZAPTClient* zaptClientCreate(ZAPTSession* session, const ZAPTClientParam* param) {
  if (!session || !param) return nullptr;
  try {
    auto client = std::make_unique<ZAPTClient>();
    if (!scriptPath()) client->observer.emplace();
    return client.release();
  } catch (const std::exception& error) {
    zaptLog.error("%s", error.what());
    return nullptr;
  }
}

void zaptClientDestroy(ZAPTSession* session, ZAPTClient** client) {
  if (!session || !client) return;
  delete *client;
  *client = nullptr;
}

ZAPTResult* zaptClientProcess(ZAPTClient* client, uint32_t ability, const void* input) {
  if (!client || !input) return nullptr;
  try {
    return process(*client, ability, input);
  } catch (const std::exception& error) {
    zaptLog.error("%s", error.what());
    return nullptr;
  }
}

const void* zaptClientGetData(ZAPTClient* client, ZAPTResult* result, uint32_t identifier, void*) {
  return client && result ? result->record(identifier) : nullptr;
}

int32_t zaptClientPreload(ZAPTClient*, uint32_t) { return 0; }
int32_t zaptClientUnload(ZAPTClient*, uint32_t) { return 0; }
int32_t zaptPlatformInit(void) { return 0; }
int32_t zaptPlatformDeinit(void) { return 0; }

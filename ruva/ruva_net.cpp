/*
 * Sets up a network's back ends, threads and memory, and decides which back end runs a layer. The
 * filter given to impl_init picks entries of a fixed table, and parse_ops_spec records a number
 * for each named layer; backEndOf joins the two at lookup time. Assignments therefore may come
 * before or after impl_init, and they survive a further call of it.
 */
#include "ruva/ruva_net.h"

#include <algorithm>
#include <charconv>

#include "imagelib/base/exception_guard.h"
#include "ruva/lowp/lowp_ops.h"
#include "ruva/qopt/qopt_ops.h"
#include "ruva/ruva_log.h"

namespace kelo {
namespace {

// Both spellings of lowp share one table of operations and differ in number and layout, so the
// case of a name matters.
constexpr BackEnd kBackEnds[] = {
    {"lowp", 4, FMT_NCHW, &lowp_ops},
    {"LOWP", 12, FMT_NHWC, &lowp_ops},
    {"QOPT", 30, FMT_NHWC, &qopt_ops},
};

std::string_view trimmed(std::string_view text) {
  constexpr std::string_view kSpace = " \t\n\v\f\r";
  // In a text of nothing but space the search gives npos, which the minimum turns into the whole
  // length; the next line then yields an empty view.
  text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
  return text.substr(0, text.find_last_not_of(kSpace) + 1);
}

// Without empty pieces.
std::vector<std::string_view> split(std::string_view text, char delimiter) {
  std::vector<std::string_view> pieces;
  while (!text.empty()) {
    const size_t length = std::min(text.find(delimiter), text.size());
    if (length > 0) pieces.push_back(text.substr(0, length));
    // Steps over the delimiter too, but not past the end when the last piece has none.
    text.remove_prefix(std::min(length + 1, text.size()));
  }
  return pieces;
}

}  // namespace

Status ruva_net::impl_init(std::string_view filter, int32_t nthread, void* buffer, int64_t size) {
  backEnds_.clear();
  std::string known;
  for (const BackEnd& backEnd : kBackEnds) known.append(backEnd.name).append("|");
  for (const std::string_view name : split(filter, '|')) {
    const auto* found = std::ranges::find(kBackEnds, name, &BackEnd::name);
    // Unknown names are skipped, and the filter's order is kept because the front entry becomes
    // the default.
    if (found != std::end(kBackEnds)) backEnds_.push_back(found);
  }
  if (backEnds_.empty()) {
    RUVA_LOG("filter %s not support, Errorcode = 0x%x support: %s", std::string(filter).c_str(), kRuvaInvalidArg,
             known.c_str());
    return Cause::kUnsupported;
  }
  pool_.reset(nthread > 1 ? vthreadpool_create(static_cast<uint32_t>(nthread), 0, "ruva", 0) : nullptr);
  memoryPool_ = buffer ? std::make_unique<ruva_memp>(buffer, size) : nullptr;
  return {};
}

void ruva_net::parse_ops_spec(std::string_view text) {
  for (const std::string_view line : split(text, '\n')) {
    const std::vector<std::string_view> pieces = split(trimmed(line), ':');
    // "c:4:4" has three pieces and ":5" one, as empty pieces are dropped; both lines are ignored.
    if (pieces.size() != 2) continue;
    const std::string_view number = trimmed(pieces[1]);
    // Stays 0 when the text isn't a number. No back end has that number, so the layer gets none
    // instead of the default.
    int32_t spec = 0;
    std::from_chars(number.data(), number.data() + number.size(), spec);
    layerSpecs_.insert_or_assign(std::string(trimmed(pieces[0])), spec);
  }
}

Status ruva_net::prepare(const std::function<Status()>& forward) {
  deferredRelus_.clear();
  skipCompute_ = true;
  const Status status = guarded(forward);
  skipCompute_ = false;
  return status;
}

const BackEnd* ruva_net::backEndOf(std::string_view layer) const {
  const auto assigned = layerSpecs_.find(layer);
  if (assigned == layerSpecs_.end()) return backEnds_.empty() ? nullptr : backEnds_.front();
  const auto found = std::ranges::find(backEnds_, assigned->second, &BackEnd::spec);
  // A layer with an assignment doesn't fall back to the default when its back end wasn't taken.
  return found == backEnds_.end() ? nullptr : *found;
}

}  // namespace kelo

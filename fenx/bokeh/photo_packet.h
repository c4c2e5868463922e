// The depth packet that a photo takes with it, to be focused anew later.
#pragma once

#include <optional>

#include "fenx/bokeh/bokeh_context.h"
#include "fenx/codec/depth_packet.h"

namespace kelo {

// Writes what is known of the photo into the caller's buffer and returns the record that describes it. None where there
// is no buffer or it is too small: the photo is blurred all the same.
std::optional<VImageF> writePacket(const BokehContext& context, const FoundDepth& depth);

// Fills both records with what a packet knows. Places are those of the photo as it was taken, and not to be trusted:
// packets come from stored files. The caller's own wishes come after it. The packet's images outlive the context's use
// of them.
Status readPacket(const DepthPacketMeta& packet, BokehContext& context, FoundDepth& depth);

}  // namespace kelo

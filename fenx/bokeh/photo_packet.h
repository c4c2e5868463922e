// The depth packet that a photo takes with it, to be focused anew later.
#pragma once

#include "fenx/bokeh/bokeh_context.h"
#include "fenx/codec/depth_packet.h"

namespace kelo {

// Writes what the context knows into the caller's buffer, where there is one, and describes the packet in the context's
// record of that buffer. A photo whose packet can't be written is blurred all the same.
void writePacket(BokehContext& context);

// Fills the context with what a packet knows, in sizes of the photo that it was taken with. The caller's own wishes
// come after it. The packet's images outlive the context's use of them.
Status readPacket(const DepthPacketMeta& packet, BokehContext& context);

}  // namespace kelo

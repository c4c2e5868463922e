"""The eye network in the numbers that the engine computes with. The engine's `eye_network.cpp` has the same table."""
import numpy as np
import torch
import torch.nn.functional as F
from torch import nn


class Codes:
    """What a byte stands for: scale * (code - zero)."""

    def __init__(self, scale, zero):
        self.scale, self.zero = scale, zero
        self.low, self.high = -scale * zero, scale * (255 - zero)

    def of(self, values):
        return np.clip(np.rint(values / self.scale) + self.zero, 0, 255).astype(np.uint8)

    def rounded(self, values):
        """The nearest values that have a code; the gradient doesn't notice."""
        kept = values.clamp(self.low, self.high)
        return kept + (torch.round(kept / self.scale) * self.scale - kept).detach()


INPUT = Codes(0.0078125, 128)
# Each layer's weights, what it gives, and that after a relu.
CONVOLUTIONS = {
    "conv1": ((3, 20, 5, 2), Codes(0.00225555, 130), Codes(0.0359875, 122), Codes(0.018712, 0)),
    "conv2": ((20, 48, 5, 2), Codes(0.00204829, 165), Codes(0.0615644, 152), Codes(0.0249579, 0)),
    "conv3": ((48, 64, 3, 0), Codes(0.00162121, 144), Codes(0.0848042, 162), Codes(0.0307735, 0)),
    "conv4": ((64, 80, 3, 0), Codes(0.00147759, 138), Codes(0.0665925, 163), Codes(0.0240183, 0)),
}
# Inner products, as convolutions over all that is left of the picture.
PRODUCTS = {
    "dense": ((80, 256, 5, 0), Codes(0.00107056, 125), Codes(0.0394527, 149), Codes(0.016366, 0)),
    "rim": ((256, 24, 1, 0), Codes(0.00242398, 111), Codes(0.0119881, 73), None),
    "fold": ((256, 10, 1, 0), Codes(0.00276826, 69), Codes(0.0141852, 33), None),
    "glasses": ((256, 3, 1, 0), Codes(0.00610686, 136), Codes(0.0992537, 135), None),
    "has_fold": ((256, 2, 1, 0), Codes(0.00357066, 126), Codes(0.0811437, 133), None),
}
LAYERS = {**CONVOLUTIONS, **PRODUCTS}
HEADS = ("rim", "fold", "glasses", "has_fold")


class EyeNetwork(nn.Module):
    def __init__(self):
        super().__init__()
        self.is_rounded = False
        for name, ((inputs, outputs, size, pad), *_) in LAYERS.items():
            layer = nn.Conv2d(inputs, outputs, size, padding=pad)
            nn.init.kaiming_normal_(layer.weight, nonlinearity="linear" if name in HEADS else "relu")
            nn.init.zeros_(layer.bias)
            setattr(self, name, layer)
        self.limit()

    @torch.no_grad()
    def limit(self):
        """Keeps the weights to values that have codes."""
        for name, (_, weights, gives, _) in LAYERS.items():
            layer = getattr(self, name)
            layer.weight.clamp_(weights.low, weights.high)
            if name in PRODUCTS:
                layer.bias.clamp_(gives.low, gives.high)

    def _run(self, name, values):
        layer, (_, weights, gives, after_relu) = getattr(self, name), LAYERS[name]
        weight, bias = layer.weight, layer.bias
        if self.is_rounded:
            weight = weights.rounded(weight)
            bias = gives.rounded(bias) if name in PRODUCTS else bias
        values = F.conv2d(values, weight, bias, padding=layer.padding)
        if self.is_rounded:
            values = gives.rounded(values)
        if after_relu is None:
            return values.flatten(1)
        values = F.relu(values)
        return after_relu.rounded(values) if self.is_rounded else values

    def forward(self, pixels):
        """`pixels` are those of patches in the order blue, green, red. Gives the heads by name."""
        values = ((pixels + 1).clamp(max=255) - INPUT.zero) * INPUT.scale
        values = F.max_pool2d(self._run("conv1", values), 2)
        values = F.max_pool2d(self._run("conv2", values), 2)
        values = F.max_pool2d(self._run("conv3", values), 3, 2, ceil_mode=True)
        values = self._run("dense", self._run("conv4", values))
        return {name: self._run(name, values) for name in HEADS}

    def codes(self):
        """The weights and biases as the engine reads them, one after the other."""
        blobs, gives = [], INPUT
        for name, (_, weights, result, after_relu) in LAYERS.items():
            layer = getattr(self, name)
            weight, bias = layer.weight.detach().numpy(), layer.bias.detach().numpy()
            if name in CONVOLUTIONS:
                blobs.append(weights.of(weight).transpose(0, 2, 3, 1).tobytes())
                blobs.append(np.rint(bias / (gives.scale * weights.scale)).astype("<i4").tobytes())
            else:
                blobs.append(weights.of(weight).reshape(weight.shape[0], -1).T.tobytes())
                blobs.append(result.of(bias).tobytes())
            gives = after_relu or gives
        return b"".join(blobs)

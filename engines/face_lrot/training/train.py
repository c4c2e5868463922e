#!/usr/bin/python3
"""Makes the weights of the eye network again: train.py [PROCESSES]

Draws eyes, lets the network learn from them and writes `eye_network.bin` beside this folder, in about an hour of
processor time on each of three cores. What is done is kept in build/eye_network, so that a run that was stopped goes on.
"""
import sys
from pathlib import Path

import numpy as np
import torch
import torch.nn.functional as F

from drawn_eyes import NONE, DrawnEye, patch_of
from network import EyeNetwork
from scores import scoring_weights

ROOM = Path(__file__).resolve().parent.parent
WORK = ROOM.parent.parent / "build/eye_network"
EYES_A_FILE, FILES, ROUNDS, BATCH = 2000, 31, 44, 50  # the first file is for judging only
PACE = 1.2e-3
DOUBT = 2.5  # real faces bear more that looks like glasses than drawn ones: only a clear lead counts


def draw(file):
    path = WORK / f"eyes{file}.npz"
    if path.exists():
        return
    rows = []
    for seed in range(file * EYES_A_FILE, (file + 1) * EYES_A_FILE):
        eye = DrawnEye(seed)
        rows.append((patch_of(eye.pixels).transpose(2, 0, 1)[::-1], eye.rim.ravel() / 32 - 1, eye.fold.ravel() / 32 - 1,
                     eye.glasses, int(eye.has_fold)))
    columns = dict(zip(("pixels", "rim", "fold", "glasses", "has_fold"), map(np.stack, zip(*rows))))
    np.savez(path.with_suffix(".new.npz"), **columns)
    path.with_suffix(".new.npz").rename(path)
    print("drew", path.name, flush=True)


def load(files):
    parts = [np.load(WORK / f"eyes{file}.npz") for file in files]
    return {name: torch.from_numpy(np.concatenate([part[name] for part in parts])) for name in parts[0]}


def batch_of(eyes, chosen):
    return {name: column[chosen].float() if name == "pixels" else column[chosen] for name, column in eyes.items()}


def varied(eyes):
    """The same eyes in another light and moved by a pixel or two."""
    pixels = eyes["pixels"]
    gain = torch.exp(0.15 * torch.randn(len(pixels), 1, 1, 1) + 0.05 * torch.randn(len(pixels), 3, 1, 1))
    pixels = (pixels * gain + 6 * torch.randn(len(pixels), 1, 1, 1)).clamp(0, 255).round()
    x, y = torch.randint(-2, 3, (2,)).tolist()
    pixels = F.pad(pixels, (2, 2, 2, 2), "replicate")[:, :, 2 - y : 66 - y, 2 - x : 66 - x]
    moved = torch.tensor([x, y]) / 32
    points = {name: eyes[name] + moved.repeat(eyes[name].shape[1] // 2) for name in ("rim", "fold")}
    return {**eyes, **points, "pixels": pixels}


def loss_of(found, eyes):
    """Points count for little where there is nothing to lie on."""
    rim = F.smooth_l1_loss(found["rim"], eyes["rim"], reduction="none", beta=0.01).mean(1)
    fold = F.smooth_l1_loss(found["fold"], eyes["fold"], reduction="none", beta=0.01).mean(1)
    rim = rim * torch.where(eyes["glasses"] > 0, 1.0, 0.05)
    fold = fold * torch.where(eyes["has_fold"] > 0, 1.0, 0.2)
    classes = F.cross_entropy(found["glasses"], eyes["glasses"]) + F.cross_entropy(found["has_fold"], eyes["has_fold"])
    return 40 * (2 * rim + fold).mean() + classes


@torch.no_grad()
def judge(network, eyes):
    parts = [network(batch_of(eyes, slice(i, i + BATCH))["pixels"]) for i in range(0, len(eyes["pixels"]), BATCH)]
    found = {name: torch.cat([part[name] for part in parts]) for name in parts[0]}

    def distance(name, is_there):
        apart = (found[name] - eyes[name])[is_there].view(-1, 2) * 32
        return apart.norm(dim=1).mean().item()

    glasses = ((found["glasses"].argmax(1) > 0) == (eyes["glasses"] > 0)).float().mean().item()
    folds = (found["has_fold"].argmax(1) == eyes["has_fold"]).float().mean().item()
    return (f"glasses right {glasses:.1%}, folds {folds:.1%}, rims off by {distance('rim', eyes['glasses'] > 0):.2f}, "
            f"folds by {distance('fold', eyes['has_fold'] > 0):.2f} pixels")


def learn(process, processes, network, eyes, state):
    """All processes change the same weights."""
    torch.set_num_threads(1)
    torch.manual_seed(100 * state["round"] + process)
    optimiser = torch.optim.Adam(network.parameters())
    if "optimiser" in state:
        optimiser.load_state_dict(state["optimiser"])
    steps = len(eyes["pixels"]) // (BATCH * processes)
    for round_ in range(state["round"], ROUNDS):
        network.is_rounded = round_ >= ROUNDS * 3 // 4
        for step in range(steps):
            progress = (round_ + step / steps) / ROUNDS
            optimiser.param_groups[0]["lr"] = PACE * min(1, 20 * progress) * (0.51 + 0.49 * np.cos(np.pi * progress))
            batch = varied(batch_of(eyes, torch.randint(len(eyes["pixels"]), (BATCH,))))
            optimiser.zero_grad()
            loss_of(network(batch["pixels"]), batch).backward()
            optimiser.step()
            network.limit()
        if process == 0:
            keep = {"round": round_ + 1, "network": network.state_dict(), "optimiser": optimiser.state_dict()}
            torch.save(keep, WORK / "network.new")
            (WORK / "network.new").rename(WORK / "network")
            print(f"round {round_ + 1} of {ROUNDS}:", judge(network, load([0])), flush=True)


def main(processes):
    WORK.mkdir(parents=True, exist_ok=True)
    torch.set_num_threads(1)
    with torch.multiprocessing.Pool(processes) as pool:
        pool.map(draw, range(FILES), chunksize=1)

    network, state = EyeNetwork().to(memory_format=torch.channels_last), {"round": 0}
    if (WORK / "network").exists():
        state = torch.load(WORK / "network")
        network.load_state_dict(state["network"])
    if state["round"] < ROUNDS:
        network.share_memory()
        arguments = (processes, network, load(range(1, FILES)), state)
        torch.multiprocessing.start_processes(learn, arguments, processes, start_method="fork")

    network.is_rounded = True
    with torch.no_grad():
        network.glasses.bias[NONE] += DOUBT
    print("the rounded network:", judge(network, load([0])))
    (ROOM / "eye_network.bin").write_bytes(scoring_weights(network, processes) + network.codes())


if __name__ == "__main__":
    main(int(sys.argv[1]) if len(sys.argv) > 1 else 3)

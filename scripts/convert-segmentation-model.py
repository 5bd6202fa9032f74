"""Turns the published SAM 2.1 checkpoint into the files with which the studio cuts objects out.

    pip install sam2 onnx onnxconverter-common
    python scripts/convert-segmentation-model.py sam2.1_hiera_tiny.pt

The files land where a build takes them from, and their digests among those of the other models. For files that are
served elsewhere, build with VITE_SEGMENTATION_MODEL set to the address of their folder.
"""

import hashlib
import json
import sys
from pathlib import Path

import onnx
import torch
from onnxconverter_common.float16 import convert_float_to_float16
from sam2.build_sam import build_sam2
from sam2.modeling.sam import transformer
from sam2.modeling.sam2_utils import get_1d_sine_pe

STUDIO = Path(__file__).resolve().parent.parent / "studio"
FOLDER = STUDIO / "public/models/sam2.1-tiny-512-fp16"
DIGESTS = STUDIO / "local-ai/models/published-models.json"

SIZE = 512
GRID = SIZE // 4
CELLS = SIZE // 16
SLOTS = 16
ROWS_PER_POINTER = 4
ABSENT_LOGIT = -1024.0


def rotate(queries, keys, angles, repeat_freqs_k=False):
    """The rotary encoding in real numbers: ONNX has no complex ones."""

    def turn(values, cos, sin):
        even, odd = values.float().unflatten(-1, (-1, 2)).unbind(-1)
        return torch.stack((even * cos - odd * sin, even * sin + odd * cos), -1).flatten(-2).type_as(values)

    cos, sin = angles.unbind(-1)
    repeats = keys.shape[-2] // queries.shape[-2] if repeat_freqs_k else 1
    return turn(queries, cos, sin), turn(keys, cos.repeat(repeats, 1), sin.repeat(repeats, 1))


class ImageEncoder(torch.nn.Module):
    def __init__(self, model):
        super().__init__()
        self.model = model

    def forward(self, picture):
        fine0, fine1, features = self.model.forward_image(picture)["backbone_fpn"]
        return features, features + self.model.no_mem_embed.view(1, -1, 1, 1), fine0, fine1


class MaskDecoder(torch.nn.Module):
    def __init__(self, model):
        super().__init__()
        self.model = model

    def forward(self, features, fine0, fine1, points, labels):
        model = self.model
        sparse, dense = model.sam_prompt_encoder(points=(points, labels), boxes=None, masks=None)
        masks, scores, tokens, presence = model.sam_mask_decoder(
            image_embeddings=features,
            image_pe=model.sam_prompt_encoder.get_dense_pe(),
            sparse_prompt_embeddings=sparse,
            dense_prompt_embeddings=dense,
            multimask_output=True,
            repeat_image=False,
            high_res_features=[fine0, fine1],
        )
        is_there = presence > 0
        pointers = torch.where(is_there[:, None], model.obj_ptr_proj(tokens), model.no_obj_ptr[None])
        return torch.where(is_there[:, None, None], masks, ABSENT_LOGIT), scores, pointers


class MemoryEncoder(torch.nn.Module):
    def __init__(self, model):
        super().__init__()
        self.model = model

    def forward(self, features, mask):
        model = self.model
        large = torch.nn.functional.interpolate(mask, (SIZE, SIZE), mode="bilinear", align_corners=False)
        shares = torch.sigmoid(large) * model.sigmoid_scale_for_mem_enc + model.sigmoid_bias_for_mem_enc
        memory = model.memory_encoder(features, shares, skip_mask_sigmoid=True)
        tokens, positions = memory["vision_features"], memory["vision_pos_enc"][0]
        is_absent = (mask.amax() <= ABSENT_LOGIT).to(tokens.dtype)
        tokens = tokens + is_absent * model.no_obj_embed_spatial.view(1, -1, 1, 1)
        return as_rows(tokens)[:, 0], as_rows(positions)[:, 0]


class MemoryAttention(torch.nn.Module):
    def __init__(self, model, positions):
        super().__init__()
        self.model = model
        self.register_buffer("picture_positions", as_rows(positions))

    def forward(self, features, memory, positions):
        rows = self.model.memory_attention(
            curr=as_rows(features),
            curr_pos=self.picture_positions,
            memory=memory[:, None],
            memory_pos=positions[:, None],
            num_obj_ptr_tokens=SLOTS * ROWS_PER_POINTER,
        )
        return rows.permute(1, 2, 0).unflatten(-1, (CELLS, CELLS))


def as_rows(grid):
    """One row for each cell, then the batch, then the values, as the attention reads them."""
    return grid.flatten(2).permute(2, 0, 1)


def export(name, part, inputs, outputs, dynamic_axes=None):
    path = FOLDER / "onnx" / f"{name}.onnx"
    arguments = tuple(inputs.values())
    torch.onnx.export(
        part.eval(),
        arguments,
        str(path),
        input_names=list(inputs),
        output_names=outputs,
        dynamic_axes=dynamic_axes,
        opset_version=17,
        dynamo=False,
    )
    model = convert_float_to_float16(onnx.load(str(path)), keep_io_types=True)
    # The studio asks for this one by its name in `constants.json`.
    for output in [one for one in model.graph.output if one.name == "pointers"]:
        model.graph.output.remove(output)
    onnx.save(model, str(path))
    return part(*arguments)


def slot_positions(model):
    """The picked frame is taken for the farthest; then come those before the frame that is worked on."""
    frames = torch.tensor([SLOTS - 1, *range(1, SLOTS)], dtype=torch.float32)
    return model.obj_ptr_tpos_proj(get_1d_sine_pe(frames / (SLOTS - 1), dim=model.hidden_dim))


@torch.no_grad()
def convert(checkpoint):
    (FOLDER / "onnx").mkdir(parents=True, exist_ok=True)
    overrides = [f"++model.image_size={SIZE}"]
    model = build_sam2(
        "configs/sam2.1/sam2.1_hiera_t.yaml", checkpoint, device="cpu", hydra_overrides_extra=overrides
    )
    picture = torch.rand(1, 3, SIZE, SIZE)
    positions = model.forward_image(picture)["vision_pos_enc"][-1]

    # For pictures of this size: the attention makes new angles when theirs don't fit.
    for part in model.memory_attention.modules():
        if isinstance(part, transformer.RoPEAttention):
            part.freqs_cis = torch.view_as_real(part.compute_cis(end_x=CELLS, end_y=CELLS))
    transformer.apply_rotary_enc = rotate

    features, prompt_features, fine0, fine1 = export(
        "image-encoder",
        ImageEncoder(model),
        {"picture": picture},
        ["features", "promptFeatures", "fine0", "fine1"],
    )
    masks, _, _ = export(
        "mask-decoder",
        MaskDecoder(model),
        {
            "features": prompt_features,
            "fine0": fine0,
            "fine1": fine1,
            "points": torch.full((1, 2, 2), SIZE / 2),
            "labels": torch.tensor([[2.0, 3.0]]),
        },
        ["masks", "scores", "pointers"],
        {"points": {1: "count"}, "labels": {1: "count"}},
    )
    tokens, places = export(
        "memory-encoder",
        MemoryEncoder(model),
        {"features": features, "mask": masks[:, :1]},
        ["tokens", "positions"],
    )
    pointer_rows = torch.zeros(SLOTS * ROWS_PER_POINTER, tokens.shape[-1])
    export(
        "memory-attention",
        MemoryAttention(model, positions),
        {
            "features": features,
            "memory": torch.cat([*[tokens] * model.num_maskmem, pointer_rows]),
            "positions": torch.cat([*[places] * model.num_maskmem, pointer_rows]),
        },
        ["conditioned"],
    )
    constants = {
        "size": SIZE,
        "gridSize": GRID,
        "tokensPerFrame": CELLS * CELLS,
        "mean": [0.485, 0.456, 0.406],
        "deviation": [0.229, 0.224, 0.225],
        "pointerTensor": "pointers",
        "temporal": model.maskmem_tpos_enc.flatten(1).tolist(),
        "slotPositions": slot_positions(model).tolist(),
    }
    (FOLDER / "constants.json").write_text(json.dumps(constants))


def list_digests():
    published = json.loads(DIGESTS.read_text())
    published["segmentation"]["files"] = {
        path.relative_to(FOLDER).as_posix(): {
            "bytes": path.stat().st_size,
            "sha256": hashlib.sha256(path.read_bytes()).hexdigest(),
        }
        for path in sorted(FOLDER.rglob("*"))
        if path.is_file()
    }
    DIGESTS.write_text(json.dumps(published, indent=2) + "\n")


if __name__ == "__main__":
    convert(sys.argv[1])
    list_digests()

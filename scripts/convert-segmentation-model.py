"""Turns the published SAM 2.1 model into the files with which the studio cuts objects out.

    pip install torch transformers onnx onnxruntime
    python scripts/convert-segmentation-model.py facebook/sam2.1-hiera-tiny

It takes the model from its hub, or from a folder that holds it. The files land where a build takes them from, and
their digests among those of the other models. For files that are served elsewhere, build with
VITE_SEGMENTATION_MODEL set to the address of their folder.
"""

import hashlib
import json
import sys
from pathlib import Path

import onnx
import torch
from onnxruntime.transformers.float16 import convert_float_to_float16
from transformers import Sam2VideoConfig, Sam2VideoModel
from transformers.models.sam2_video.modeling_sam2_video import get_1d_sine_pe

STUDIO = Path(__file__).resolve().parent.parent / "studio"
FOLDER = STUDIO / "public/models/sam2.1-tiny-512-fp16"
DIGESTS = STUDIO / "local-ai/models/published-models.json"

SIZE = 512
GRID = SIZE // 4
CELLS = SIZE // 16
SLOTS = 16
ROWS_PER_POINTER = 4
ABSENT_LOGIT = -1024.0


class ImageEncoder(torch.nn.Module):
    def __init__(self, model):
        super().__init__()
        self.model = model

    def forward(self, picture):
        model = self.model
        fine0, fine1, features = model.vision_encoder(picture, return_dict=True).fpn_hidden_states
        return (
            features,
            features + model.no_memory_embedding.view(1, -1, 1, 1),
            model.mask_decoder.conv_s0(fine0),
            model.mask_decoder.conv_s1(fine1),
        )


class MaskDecoder(torch.nn.Module):
    def __init__(self, model):
        super().__init__()
        self.model = model

    def forward(self, features, fine0, fine1, points, labels):
        model = self.model
        sparse, dense = model.prompt_encoder(points[:, None], labels[:, None].long(), None, None)
        masks, scores, tokens, presence = model.mask_decoder(
            image_embeddings=features,
            image_positional_embeddings=model.get_image_wide_positional_embeddings(),
            sparse_prompt_embeddings=sparse,
            dense_prompt_embeddings=dense,
            multimask_output=True,
            high_resolution_features=[fine0, fine1],
        )
        is_there = presence[:, 0] > 0
        pointers = torch.where(
            is_there[:, None], model.object_pointer_proj(tokens[:, 0]), model.no_object_pointer[None]
        )
        return torch.where(is_there[:, None, None], masks[:, 0], ABSENT_LOGIT), scores[:, 0], pointers


class MemoryEncoder(torch.nn.Module):
    def __init__(self, model):
        super().__init__()
        self.model = model

    def forward(self, features, mask):
        model = self.model
        large = torch.nn.functional.interpolate(mask, (SIZE, SIZE), mode="bilinear", align_corners=False)
        shares = (
            torch.sigmoid(large) * model.config.sigmoid_scale_for_mem_enc + model.config.sigmoid_bias_for_mem_enc
        )
        tokens, positions = model.memory_encoder(features, shares)
        is_absent = (mask.amax() <= ABSENT_LOGIT).to(tokens.dtype)
        tokens = tokens + is_absent * model.occlusion_spatial_embedding_parameter.view(1, -1, 1, 1)
        return as_rows(tokens)[:, 0], as_rows(positions)[:, 0]


class MemoryAttention(torch.nn.Module):
    def __init__(self, model, positions):
        super().__init__()
        self.model = model
        self.register_buffer("picture_positions", as_rows(positions))

    def forward(self, features, memory, positions):
        rows = self.model.memory_attention(
            current_vision_features=as_rows(features),
            current_vision_position_embeddings=self.picture_positions,
            memory=memory[:, None],
            memory_posision_embeddings=positions[:, None],
            num_object_pointer_tokens=SLOTS * ROWS_PER_POINTER,
        )
        return rows.squeeze(1).transpose(1, 2).unflatten(-1, (CELLS, CELLS))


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
    places = get_1d_sine_pe(frames / (SLOTS - 1), dim=model.hidden_dim)
    return model.temporal_positional_encoding_projection_layer(places)


def for_smaller_pictures(config):
    """The published model reads pictures of twice the side, in which nothing but these sizes differs."""
    config.image_size = config.prompt_encoder_config.image_size = SIZE
    config.memory_attention_rope_feat_sizes = [CELLS, CELLS]
    config.vision_config.backbone_feature_sizes = [[SIZE // step] * 2 for step in (4, 8, 16)]
    return config


@torch.no_grad()
def convert(source):
    (FOLDER / "onnx").mkdir(parents=True, exist_ok=True)
    config = for_smaller_pictures(Sam2VideoConfig.from_pretrained(source))
    model = Sam2VideoModel.from_pretrained(source, config=config, attn_implementation="eager").eval()
    picture = torch.rand(1, 3, SIZE, SIZE)
    positions = model.vision_encoder(picture, return_dict=True).fpn_position_encoding[-1]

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
        "temporal": model.memory_temporal_positional_encoding.flatten(1).tolist(),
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

/*
 * Builds a complete voice model for tests out of JSON and tiny ONNX graphs whose results can be
 * worked out by hand, and stores it through the real download code. The hidden state is a plain
 * counter: the prefill sets it to the number of prompt rows, each decode step takes one off, and
 * the frame models go on until it is 0. The codec turns codes into samples and back by a factor of
 * ten. Names and shapes in the metadata have to agree with those in the graphs.
 */
import { PUBLISHED_MODELS } from '../models/catalogue'
import { encodeOnnxModel, OnnxElement } from '../models/onnx-format'
import { publishTinyModels } from '../models/tiny-models-fixture'
import { createManagedModelPath, ensureExternalBrowserOnnxModels, MODEL_REPOS } from './model-store'
import { PieceType } from './sentencepiece-model'
import { encodeTokenizer } from './tiny-tokenizer-fixture'
import { MODEL_STORE_KEY } from './tts-messages'

type LocalModels = 'local_greedy_frame' | 'local_fixed_sampled_frame' | 'local_cached_step'

const { int32 } = OnnxElement
/**
 * The folders are taken by position: the speech model must come first in `MODEL_REPOS` and the
 * codec second.
 */
const [TTS_FOLDER, CODEC_FOLDER] = MODEL_REPOS.map(({ localDirName }) => localDirName) as [string, string]
const TO_FLOAT = { to: OnnxElement.float }
const TO_WHOLE = { to: int32 }

export const TINY_RATE = 8000
/**
 * Two frames of two codes. Each row needs as many codes as `n_vq` says.
 */
const VOICE = [
  [1, 2],
  [3, 0],
]

/**
 * For tests: a voice model of a few bytes. It speaks as many frames as its prompt has rows, each with the codes 1 and 2;
 * a frame is one sample of a tenth of its codes, one code a channel.
 */
export function tinyVoiceModel(localModels: readonly LocalModels[] = ['local_fixed_sampled_frame']) {
  // The token ids are tied to the graphs below: the text logits have 10 places, where 9 is the
  // assistant slot and 7 the end, and `LOGIT_WEIGHTS` puts its values at exactly these two. An id
  // changed here has to move there as well.
  const manifest = {
    model_files: {
      tts_meta: 'tts_browser_onnx_meta.json',
      codec_meta: `../${CODEC_FOLDER}/codec_browser_onnx_meta.json`,
    },
    tts_config: {
      n_vq: 2,
      audio_pad_token_id: 0,
      audio_start_token_id: 6,
      audio_end_token_id: 7,
      audio_user_slot_token_id: 8,
      audio_assistant_slot_token_id: 9,
    },
    prompt_templates: {
      user_prompt_prefix_token_ids: [1],
      user_prompt_after_reference_token_ids: [2],
      assistant_prompt_prefix_token_ids: [3],
    },
    generation_defaults: {
      do_sample: true,
      sample_mode: 'fixed',
      max_new_frames: 40,
      audio_repetition_penalty: 1,
      text_temperature: 1,
      text_top_k: 1,
      text_top_p: 1,
      audio_temperature: 1,
      audio_top_k: 1,
      audio_top_p: 1,
    },
    builtin_voices: [{ voice: 'anna', display_name: 'Anna', prompt_audio_codes: VOICE }],
    text_samples: [{ text_token_ids: [4] }],
  }
  // `localModels` decides which of the optional graphs are named here, while the local decoder is
  // named in any case. The cached step has no list of input names, so they are derived from the
  // outputs: `local_present_0` gives `local_past_0`, the name that its graph uses. The sizes of 1
  // for heads and dimension match the last two dimensions of that input.
  const ttsMeta = {
    files: {
      prefill: 'moss_tts_prefill.onnx',
      decode_step: 'moss_tts_decode_step.onnx',
      local_decoder: 'moss_tts_local_decoder.onnx',
      ...Object.fromEntries(localModels.map((name) => [name, `moss_tts_${name}.onnx`])),
    },
    model_config: { local_heads: 1, local_head_dim: 1, audio_codebook_sizes: [4, 4] },
    onnx: {
      decode_input_names: ['input_ids', 'past_valid_lengths', 'past'],
      decode_output_names: ['global_hidden', 'present'],
      local_cached_output_names: ['text_logits', 'audio_logits', 'local_present_0'],
    },
  }
  // A frame is one sample, so `downsample_rate` is 1. The offset pair repeats the extra input and
  // output that `codecDecode(true)` declares.
  const codecMeta = {
    files: {
      encode: 'moss_audio_tokenizer_encode.onnx',
      decode_full: 'moss_audio_tokenizer_decode_full.onnx',
      decode_step: 'moss_audio_tokenizer_decode_step.onnx',
    },
    codec_config: { sample_rate: TINY_RATE, channels: 2, num_quantizers: 2, downsample_rate: 1 },
    streaming_decode: {
      transformer_offsets: [{ input_name: 'offset', output_name: 'next_offset', shape: [1] }],
    },
  }
  const files: Record<string, Uint8Array<ArrayBuffer> | string> = {
    [`${TTS_FOLDER}/browser_poc_manifest.json`]: JSON.stringify(manifest),
    [`${TTS_FOLDER}/tts_browser_onnx_meta.json`]: JSON.stringify(ttsMeta),
    [`${TTS_FOLDER}/tokenizer.model`]: tokenizer(),
    [`${TTS_FOLDER}/moss_tts_prefill.onnx`]: prefill(),
    [`${TTS_FOLDER}/moss_tts_decode_step.onnx`]: decodeStep(),
    [`${TTS_FOLDER}/moss_tts_local_decoder.onnx`]: localDecoder(),
    [`${TTS_FOLDER}/moss_tts_local_cached_step.onnx`]: localCachedStep(),
    [`${TTS_FOLDER}/moss_tts_local_greedy_frame.onnx`]: wholeFrame([
      { name: 'repetition_penalty', shape: [1] },
    ]),
    [`${TTS_FOLDER}/moss_tts_local_fixed_sampled_frame.onnx`]: wholeFrame([
      { name: 'assistant_random_u', shape: [1] },
      { name: 'audio_random_u', shape: [1, 2] },
    ]),
    [`${CODEC_FOLDER}/codec_browser_onnx_meta.json`]: JSON.stringify(codecMeta),
    [`${CODEC_FOLDER}/moss_audio_tokenizer_encode.onnx`]: codecEncode(),
    [`${CODEC_FOLDER}/moss_audio_tokenizer_decode_full.onnx`]: codecDecode(false),
    [`${CODEC_FOLDER}/moss_audio_tokenizer_decode_step.onnx`]: codecDecode(true),
  }
  return files
}

/** Puts the model where the studio looks for the real one. */
export async function storeTinyVoiceModel(): Promise<string> {
  const files = tinyVoiceModel()
  const hub = async (address: string) => {
    if (address.includes('/tree/')) {
      // A listing names just what the store requires of this repository, so no required file is
      // missing from it.
      const repo = MODEL_REPOS.find(({ repoId }) => address.includes(repoId))!
      return Response.json(repo.requiredFiles.map((path) => ({ path, type: 'file' })))
    }
    const { pathname } = new URL(address)
    // The path starts with a slash, so the first part is empty. In
    // `/owner/folder/resolve/main/name` the folder is the third part and the file name the sixth.
    const [, , folder, , , name] = pathname.split('/')
    // A required file that the tiny model does not have still gets an answer with a body, so its
    // download does not fail for want of one.
    return new Response(files[`${folder}/${name}`] ?? 'unused')
  }
  // This changes the catalogue object that other modules import, not a copy, and nothing in this
  // function puts the former lists back.
  for (const { id } of MODEL_REPOS) PUBLISHED_MODELS[id].files = {}
  const { fetch } = globalThis
  // Until the download ends, every call of the global `fetch` gets its answer from `files`, also
  // calls from elsewhere, so nothing else should load at the same time. The `finally` restores the
  // real one even if the download throws.
  globalThis.fetch = ((address: string) => hub(address)) as typeof globalThis.fetch
  try {
    await ensureExternalBrowserOnnxModels({ key: MODEL_STORE_KEY, forceDownload: true })
  } finally {
    globalThis.fetch = fetch
  }
  publishTinyModels('voice-clone', 'voice-clone-codec')
  return createManagedModelPath(MODEL_STORE_KEY)
}

/** Every letter is a token, and so is a space. */
function tokenizer() {
  // The order gives the ids: `<unk>` is 0, the mark for a space 1, `a` 2 and `z` 27. Capitals,
  // digits and punctuation are not in the vocabulary.
  return encodeTokenizer({
    pieces: [
      ['<unk>', 0, PieceType.unknown],
      ...Array.from('▁abcdefghijklmnopqrstuvwxyz', (letter) => [letter, -1] as const),
    ],
  })
}

/** The hidden state counts down the frames that are still to come. */
function prefill() {
  // The sum of the mask is the number of rows that count, and it becomes both `present` and the
  // hidden state of each row. The ids are averaged and multiplied by 0 merely to get a tensor of
  // the shape [1, rows, 1] to which the sum can be added. With a mask of three ones each row holds
  // 3.
  return encodeOnnxModel({
    inputs: [
      { name: 'input_ids', shape: [1, 'rows', 3], element: int32 },
      { name: 'attention_mask', shape: [1, 'rows'], element: int32 },
    ],
    outputs: [
      { name: 'global_hidden', shape: [1, 'rows', 1] },
      { name: 'present', shape: [1, 1] },
    ],
    weights: [{ name: 'zero', shape: [1], values: [0] }],
    nodes: [
      { op: 'Cast', inputs: ['attention_mask'], output: 'mask', attributes: TO_FLOAT },
      { op: 'ReduceSum', inputs: ['mask'], output: 'present' },
      { op: 'Cast', inputs: ['input_ids'], output: 'ids', attributes: TO_FLOAT },
      { op: 'ReduceMean', inputs: ['ids'], output: 'means', attributes: { axes: [2], keepdims: 1 } },
      { op: 'Mul', inputs: ['means', 'zero'], output: 'zeros' },
      { op: 'Add', inputs: ['zeros', 'present'], output: 'global_hidden' },
    ],
  })
}

function decodeStep() {
  // Takes one off the past and gives the result out twice, as the hidden state and as the next
  // past. After a prefill of 3 the steps give 2, 1 and 0. A past that is not carried over would
  // repeat the same number, and the speech would not end by itself.
  return encodeOnnxModel({
    inputs: [
      { name: 'input_ids', shape: [1, 1, 3], element: int32 },
      { name: 'past_valid_lengths', shape: [1], element: int32 },
      { name: 'past', shape: [1, 1] },
    ],
    outputs: [
      { name: 'global_hidden', shape: [1, 1] },
      { name: 'present', shape: [1, 1] },
    ],
    weights: [{ name: 'one', shape: [1], values: [1] }],
    nodes: [
      { op: 'Sub', inputs: ['past', 'one'], output: 'present' },
      { op: 'Identity', inputs: ['present'], output: 'global_hidden' },
    ],
  })
}

function wholeFrame(inputs: readonly { name: string; shape: readonly number[] }[]) {
  // The codes are 1 and 2 whatever the mask, the penalty or the draws are, so the greedy and the
  // sampled model differ in their inputs alone. The counter itself is the sign to continue: a
  // hidden state of 3, 2 or 1 goes on, and 0 stops, which makes three frames.
  return encodeOnnxModel({
    inputs: [
      { name: 'global_hidden', shape: [1, 1] },
      { name: 'repetition_seen_mask', shape: [1, 2, 4], element: int32 },
      ...inputs,
    ],
    outputs: [
      { name: 'frame_token_ids', shape: [1, 2], element: int32 },
      { name: 'should_continue', shape: [1, 1], element: int32 },
    ],
    weights: [{ name: 'codes', shape: [1, 2], values: [1, 2] }],
    nodes: [
      { op: 'Cast', inputs: ['codes'], output: 'frame_token_ids', attributes: TO_WHOLE },
      { op: 'Cast', inputs: ['global_hidden'], output: 'should_continue', attributes: TO_WHOLE },
    ],
  })
}

const LOGITS = [
  { name: 'text_logits', shape: [1, 10] },
  { name: 'audio_logits', shape: [1, 2, 4] },
]

/**
 * `slot` is multiplied by the hidden state and `end` is a constant 0.5. While the counter is 1 or
 * more, token 9 has the best text logit; at 0 it drops below the 0.5 of token 7. The value of
 * `end` must therefore stay between 0 and 1.
 */
const LOGIT_WEIGHTS = [
  { name: 'slot', shape: [1, 10], values: [0, 0, 0, 0, 0, 0, 0, 0, 0, 1] },
  { name: 'end', shape: [1, 10], values: [0, 0, 0, 0, 0, 0, 0, 0.5, 0, 0] },
  { name: 'one', shape: [1], values: [1] },
  { name: 'tokens', shape: [1, 2, 4], values: [0, 1, 2, 3, 0, 1, 2, 3] },
]

/** The best token of a channel is the one after the token of the channel before. */
function logitNodes(previousToken: string) {
  // Gives the squared distance of each token from the best one, and the caller adds the node that
  // turns it into `audio_logits`. After a previous token 1 the best is 2, the squares are 4, 1, 0,
  // 1, and negated they are largest at token 2. A previous token 0 leads to 1, so a chain from 0
  // gives the codes 1 and 2, as `wholeFrame` does.
  return [
    { op: 'Mul', inputs: ['slot', 'global_hidden'], output: 'goes_on' },
    { op: 'Add', inputs: ['goes_on', 'end'], output: 'text_logits' },
    { op: 'Cast', inputs: [previousToken], output: 'previous', attributes: TO_FLOAT },
    { op: 'Add', inputs: ['previous', 'one'], output: 'best' },
    { op: 'Sub', inputs: ['tokens', 'best'], output: 'distance' },
    { op: 'Mul', inputs: ['distance', 'distance'], output: 'square' },
  ]
}

function localDecoder() {
  // With two channels the prefix has a single place, so it is itself the previous token. Both rows
  // of the audio logits are equal, and the prefix alone decides which code is best.
  return encodeOnnxModel({
    inputs: [
      { name: 'global_hidden', shape: [1, 1] },
      { name: 'text_token_id', shape: [1], element: int32 },
      { name: 'audio_prefix_token_ids', shape: [1, 1], element: int32 },
    ],
    outputs: LOGITS,
    weights: LOGIT_WEIGHTS,
    nodes: [
      ...logitNodes('audio_prefix_token_ids'),
      { op: 'Neg', inputs: ['square'], output: 'audio_logits' },
    ],
  })
}

/** Chooses other tokens when it is told of a past other than the one that it gets. */
function localCachedStep() {
  // Each run appends an entry of 1 to the past, so the sum of the past is its length. If the told
  // length agrees, `sign` is 1 and the logits are those of the local decoder. If it is off by one,
  // `sign` is 0 and all logits are equal; if it is off by more, `sign` is negative and the tokens
  // farthest from the best one win. An empty past sums to 0 and has to be told as 0.
  return encodeOnnxModel({
    inputs: [
      { name: 'global_hidden', shape: [1, 1] },
      ...['text_token_id', 'audio_token_id', 'channel_index', 'step_type', 'past_valid_lengths'].map(
        (name) => ({ name, shape: [1], element: int32 }),
      ),
      { name: 'local_past_0', shape: [1, 'past', 1, 1] },
    ],
    outputs: [...LOGITS, { name: 'local_present_0', shape: [1, 'present', 1, 1] }],
    weights: [...LOGIT_WEIGHTS, { name: 'entry', shape: [1, 1, 1, 1], values: [1] }],
    nodes: [
      ...logitNodes('audio_token_id'),
      { op: 'Concat', inputs: ['local_past_0', 'entry'], output: 'local_present_0', attributes: { axis: 1 } },
      { op: 'ReduceSum', inputs: ['local_past_0'], output: 'entries', attributes: { keepdims: 0 } },
      { op: 'Cast', inputs: ['past_valid_lengths'], output: 'told', attributes: TO_FLOAT },
      { op: 'Sub', inputs: ['entries', 'told'], output: 'fault' },
      { op: 'Abs', inputs: ['fault'], output: 'size_of_fault' },
      { op: 'Sub', inputs: ['one', 'size_of_fault'], output: 'sign' },
      { op: 'Mul', inputs: ['square', 'sign'], output: 'signed' },
      { op: 'Neg', inputs: ['signed'], output: 'audio_logits' },
    ],
  })
}

function codecEncode() {
  // A sample of 0.3 becomes the code 3. The transposition turns channels by samples into frames by
  // channels, and as each sample is a frame, the input length is also the number of codes.
  return encodeOnnxModel({
    inputs: [
      { name: 'waveform', shape: [1, 2, 'samples'] },
      { name: 'input_lengths', shape: [1], element: int32 },
    ],
    outputs: [
      { name: 'audio_codes', shape: [1, 'frames', 2], element: int32 },
      { name: 'audio_code_lengths', shape: [1], element: int32 },
    ],
    weights: [{ name: 'ten', shape: [1], values: [10] }],
    nodes: [
      { op: 'Mul', inputs: ['waveform', 'ten'], output: 'louder' },
      { op: 'Round', inputs: ['louder'], output: 'rounded' },
      { op: 'Transpose', inputs: ['rounded'], output: 'by_frame', attributes: { perm: [0, 2, 1] } },
      { op: 'Cast', inputs: ['by_frame'], output: 'audio_codes', attributes: TO_WHOLE },
      { op: 'Identity', inputs: ['input_lengths'], output: 'audio_code_lengths' },
    ],
  })
}

/** The decoder of a stream adds how many frames it decoded before. */
function codecDecode(isStream: boolean) {
  const offset = { shape: [1], element: int32 }
  // Undoes `codecEncode`: the codes 1 and 2 give 0.1 in the first channel and 0.2 in the second.
  // In a stream the offset is added to the sound, so after three frames the same codes give 3.1
  // and 3.2. The samples thus show whether `next_offset` was handed on between chunks, and whether
  // it began at 0.
  return encodeOnnxModel({
    inputs: [
      { name: 'audio_codes', shape: [1, 'frames', 2], element: int32 },
      { name: 'audio_code_lengths', shape: [1], element: int32 },
      ...(isStream ? [{ name: 'offset', ...offset }] : []),
    ],
    outputs: [
      { name: 'audio', shape: [1, 2, 'samples'] },
      { name: 'audio_lengths', shape: [1], element: int32 },
      ...(isStream ? [{ name: 'next_offset', ...offset }] : []),
    ],
    weights: [{ name: 'tenth', shape: [1], values: [0.1] }],
    nodes: [
      { op: 'Cast', inputs: ['audio_codes'], output: 'codes', attributes: TO_FLOAT },
      { op: 'Transpose', inputs: ['codes'], output: 'by_channel', attributes: { perm: [0, 2, 1] } },
      { op: 'Mul', inputs: ['by_channel', 'tenth'], output: isStream ? 'sound' : 'audio' },
      { op: 'Identity', inputs: ['audio_code_lengths'], output: 'audio_lengths' },
      ...(isStream
        ? [
            { op: 'Cast', inputs: ['offset'], output: 'before', attributes: TO_FLOAT },
            { op: 'Add', inputs: ['sound', 'before'], output: 'audio' },
            { op: 'Add', inputs: ['offset', 'audio_code_lengths'], output: 'next_offset' },
          ]
        : []),
    ],
  })
}

/*
 * Builds the input tensors for the models of speech synthesis, together with the arrays behind
 * them. A caller writes the next values into an array and runs the model with the same `feeds`, so
 * no new tensor is needed for them. Only the tensors of the past change their identity:
 * `resetLocalCachedState` puts the empty one in their place, and `carryOver` then hands the
 * results of one run to the next.
 */
import type { Tensor, TypedTensor } from 'onnxruntime-web/webgpu'
import { type InferenceRuntime, outputOf } from '../models/inference-runtime'
import type { TtsManifest, TtsMeta } from './records'

export type Tensors = Record<string, Tensor>

/** The inputs of a model, and the tensors that it hands from run to run: `past` are inputs, `present` results. */
interface CarriedInputs {
  feeds: Tensors
  past: readonly string[]
  present: readonly string[]
}

type Whole = Int32Array<ArrayBuffer>

/**
 * The inputs of the models that run for every frame: made once, written in place between the runs. Each tensor reads
 * the array that stands beside it.
 */
export interface SynthesisInputs {
  decode: CarriedInputs & { row: Whole; pastLength: Whole }
  cachedStep: CarriedInputs & {
    textToken: Whole
    audioToken: Whole
    channelIndex: Whole
    stepType: Whole
    pastLength: Whole
    emptyPast: Tensor
  }
  localDecoder: { feeds: Tensors; textToken: Whole; prefix: Whole }
  greedyFrame: { feeds: Tensors; seen: Whole; penalty: Float32Array }
  sampledFrame: { feeds: Tensors; seen: Whole; textDraw: Float32Array; audioDraws: Float32Array }
  codecLength: { tensor: Tensor; data: Whole }
}

const FALLBACK_CODEBOOK_SIZE = 1024

export function createSynthesisInputs(
  TensorType: InferenceRuntime['Tensor'],
  { tts_config: config }: TtsManifest,
  { onnx, model_config: sizes = {} }: TtsMeta,
): SynthesisInputs {
  const channels = config.n_vq
  // The size of the first codebook is used for all channels.
  const codebookSize = sizes.audio_codebook_sizes?.[0] ?? FALLBACK_CODEBOOK_SIZE
  const whole = (data: Whole, dims: readonly number[]): TypedTensor<'int32'> =>
    new TensorType('int32', data, dims)
  const float = (data: Float32Array, dims: readonly number[]): TypedTensor<'float32'> =>
    new TensorType('float32', data, dims)
  const one = () => new Int32Array(1)

  // One place more than there are channels: with `n_vq` 2 the row has 3 places, all of them the
  // pad id until they are written.
  const row = new Int32Array(channels + 1).fill(config.audio_pad_token_id)
  const pastLength = one()
  const [textToken, audioToken, channelIndex, stepType, cachedPastLength] = [
    one(),
    one(),
    one(),
    one(),
    one(),
  ]
  const decoderText = one()
  const prefix = new Int32Array(channels - 1).fill(config.audio_pad_token_id)
  const seen = new Int32Array(channels * codebookSize)
  // One tensor serves both the greedy and the sampled frame, so a mark written for one is there
  // for the other, and so is a reset. Two channels of 4 codes take 8 places, and the mark of a
  // code stands at channel * codebookSize + code.
  const seenTensor = whole(seen, [1, channels, codebookSize])
  const penalty = new Float32Array(1)
  const textDraw = new Float32Array(1)
  const audioDraws = new Float32Array(channels)
  const codecLength = one()
  // The results after the first two are carried on. If the meta lists no input names, they are
  // derived from these: `local_present_0` becomes `local_past_0`.
  const cachedPresent = onnx.local_cached_output_names.slice(2)
  return {
    decode: {
      row,
      pastLength,
      past: onnx.decode_input_names.slice(2),
      present: onnx.decode_output_names.slice(1),
      feeds: { input_ids: whole(row, [1, 1, channels + 1]), past_valid_lengths: whole(pastLength, [1]) },
    },
    cachedStep: {
      textToken,
      audioToken,
      channelIndex,
      stepType,
      pastLength: cachedPastLength,
      past:
        onnx.local_cached_input_names?.slice(6) ??
        cachedPresent.map((name) => name.replace('local_present_', 'local_past_')),
      present: cachedPresent,
      emptyPast: float(new Float32Array(), [1, 0, sizes.local_heads ?? 0, sizes.local_head_dim ?? 0]),
      feeds: {
        text_token_id: whole(textToken, [1]),
        audio_token_id: whole(audioToken, [1]),
        channel_index: whole(channelIndex, [1]),
        step_type: whole(stepType, [1]),
        past_valid_lengths: whole(cachedPastLength, [1]),
      },
    },
    localDecoder: {
      textToken: decoderText,
      prefix,
      feeds: {
        text_token_id: whole(decoderText, [1]),
        audio_prefix_token_ids: whole(prefix, [1, channels - 1]),
      },
    },
    greedyFrame: {
      seen,
      penalty,
      feeds: { repetition_seen_mask: seenTensor, repetition_penalty: float(penalty, [1]) },
    },
    sampledFrame: {
      seen,
      textDraw,
      audioDraws,
      feeds: {
        repetition_seen_mask: seenTensor,
        assistant_random_u: float(textDraw, [1]),
        audio_random_u: float(audioDraws, [1, channels]),
      },
    },
    codecLength: { data: codecLength, tensor: whole(codecLength, [1]) },
  }
}

/**
 * The feeds of the cached step start without any past, so this has to run before its first run.
 * All names can share one tensor, since a dimension of 0 leaves it without elements. `pastLength`
 * stays as it is; the caller sets it.
 */
export function resetLocalCachedState({ cachedStep }: SynthesisInputs): void {
  for (const name of cachedStep.past) cachedStep.feeds[name] = cachedStep.emptyPast
}

/** What a run gave becomes what the next one takes. */
export function carryOver({ feeds, past, present }: CarriedInputs, results: Tensors): void {
  // Names are paired by position, not by text, so `past` and `present` must list the same tensors
  // in the same order.
  for (const [index, name] of past.entries()) feeds[name] = outputOf(results, present[index]!)
}

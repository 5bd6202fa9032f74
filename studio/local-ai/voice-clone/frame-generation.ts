/*
 * Generates speech as frames of audio tokens, one token a channel. A prefill run over the prompt
 * rows gives the first hidden state; then a frame is made from the hidden state, fed to the decode
 * model, and the next hidden state is read from its results. How a frame is made depends on the
 * model files at hand and the sampling mode: whole in one run, or channel by channel. The runs
 * share the input buffers in `models.inputs`, which are written anew before a run, so two
 * generations must not overlap on the same models.
 */
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import type { Tensor, TypedTensor } from 'onnxruntime-web/webgpu'
import { firstOf, lastOf } from '@/base/known-entries'
import { outputOf } from '../models/inference-runtime'
import type { CodeFrame, GenerationDefaults } from './records'
import { carryOver, resetLocalCachedState, type Tensors } from './synthesis-inputs'
import {
  drawClampedRandomU,
  resolveGenerationDefaults,
  sampleAssistantTextToken,
  sampleAudioToken,
} from './token-sampling'
import type { SpeechModels } from './tts-runtime'

export interface GenerationOptions {
  /**
   * Asked between frames and, where a frame is built by channel, also within it.
   */
  isCancelled?(): boolean
  /** The model's own settings where left out. */
  doSample?: boolean
  sampleMode?: string
}

/** What decides a frame: the state of the speech, and the tokens of each channel so far. */
interface FrameRequest {
  hidden: Tensor
  /**
   * Indexed by channel. The sets cover the whole speech so far, not just the last frame, for the
   * repetition penalty.
   */
  seen: readonly ReadonlySet<number>[]
  defaults: GenerationDefaults
  isCancelled(): boolean
}

/** Null where the speech ends, or where it was cancelled. */
type MakeFrame = (models: SpeechModels, request: FrameRequest) => Promise<number[] | null>

/** A frame that is built channel by channel lets messages in before every fourth channel. */
const CONTROL_EVENT_LOOP_YIELD_CHANNEL_INTERVAL = 4

/** The local model's `step_type`. */
const STEP = { text: 0, firstAudio: 1, nextAudio: 2 }

/** Speaks frame by frame until the model ends; a cancellation answers what is finished. */
export async function generateAudioFrames(
  models: SpeechModels,
  rows: readonly CodeFrame[],
  options: GenerationOptions = {},
  onFrame?: (frame: CodeFrame, step: number) => Promise<void>,
): Promise<CodeFrame[]> {
  const { manifest, sessions, inputs, profile } = models
  const { isCancelled = () => false } = options
  const startedAt = profile.start()
  const defaults = resolveGenerationDefaults(manifest.generation_defaults, options)
  const makeFrame = frameMaker(models, defaults.sample_mode)
  const frames: CodeFrame[] = []
  const seen = Array.from({ length: manifest.tts_config.n_vq }, () => new Set<number>())

  let hidden = await prefill(models, rows)
  // Positions the decode model has already seen. After 50 prompt rows the first frame is decoded
  // with 50, the next with 51.
  let pastLength = rows.length
  for (let step = 0; step < defaults.max_new_frames; step++) {
    // Lets waiting messages in, so that a cancellation among them is seen by the check that
    // follows.
    await yieldToBrowserEventLoop()
    if (isCancelled()) break
    const frame = await makeFrame(models, { hidden, seen, defaults, isCancelled })
    if (!frame) {
      const token = manifest.tts_config.audio_end_token_id
      // A null frame can also mean a cancellation within the frame, which isn't logged as the
      // model's own end.
      if (!isCancelled()) models.log(`Generation stopped at step ${step} with token=${token}`)
      break
    }
    for (const [channel, token] of frame.entries()) seen[channel]!.add(token)
    frames.push(frame)
    profile.count('generation.generated_frames')

    // A row is the slot token followed by the frame's tokens, laid out like the rows of the
    // prompt.
    inputs.decode.row.set([manifest.tts_config.audio_assistant_slot_token_id, ...frame])
    inputs.decode.pastLength[0] = pastLength++
    const results = await profile.measure('tts.decode_session', () =>
      sessions.decode.run(inputs.decode.feeds),
    )
    // The decode run's state has to be in place before the next frame is decoded.
    carryOver(inputs.decode, results)
    hidden = extractLastHiddenTensor(models, outputOf(results, 'global_hidden'))
    // Awaited, so a slow listener holds back the next frame instead of letting frames pile up.
    await onFrame?.(frame, step)
    await yieldToBrowserEventLoop()
  }
  profile.finish('tts.generate_audio_frames_total', startedAt)
  return frames
}

/** Runs every model once, as the first run of each is slow. */
export async function warmUpFrames(models: SpeechModels, rows: readonly CodeFrame[]): Promise<void> {
  const { manifest, sessions, inputs } = models
  const defaults = resolveGenerationDefaults(manifest.generation_defaults)
  const hidden = await prefill(models, rows)
  const seen = Array.from({ length: manifest.tts_config.n_vq }, () => new Set<number>())
  const request = { hidden, seen, defaults, isCancelled: () => false }
  if (sessions.localCachedStep) {
    await runLocalCachedStep(models, hidden, { stepType: STEP.text })
    // Clears what the trial step carried over, so it doesn't leak into the first real frame.
    resetLocalCachedState(inputs)
  }
  const makeFrame = frameMaker(models, defaults.sample_mode)
  // The makers that work by channel would take many runs for a frame; for them one run of the
  // local decoder is enough, if there is one.
  const isWhole = makeFrame === runLocalFixedSampledFrame || makeFrame === runLocalGreedyFrame
  if (isWhole) await makeFrame(models, request)
  else if (sessions.localDecoder) await runLocalDecoder(models, hidden, [])
}

/** The hidden state of the last position, without a copy. */
function extractLastHiddenTensor({ Tensor: TensorType }: SpeechModels, states: Tensor): Tensor {
  const [batch, positions = 0, size = 0] = states.dims
  if (states.dims.length === 2) return states
  if (states.dims.length !== 3) throw new Error(`Unexpected global_hidden rank: ${states.dims.length}`)
  if (batch !== 1) {
    throw new Error(`Only batch_size=1 is supported in browser ONNX runtime, got ${batch}`)
  }
  // With dims [1, 3, 4] this is the view of values 8 to 11, the last of three positions.
  const values = (states.data as Float32Array).subarray((positions - 1) * size, positions * size)
  return new TensorType('float32', values, [1, size])
}

/**
 * Feeds the whole prompt at once and leaves the decode inputs holding its state, so it must come
 * before the first decode run. All rows need the length of the first, and the mask is all ones, as
 * nothing is padded.
 */
async function prefill(models: SpeechModels, rows: readonly CodeFrame[]): Promise<Tensor> {
  const { Tensor: TensorType, sessions, inputs, profile } = models
  const feeds = {
    input_ids: new TensorType('int32', Int32Array.from(rows.flat()), [1, rows.length, firstOf(rows).length]),
    attention_mask: new TensorType('int32', new Int32Array(rows.length).fill(1), [1, rows.length]),
  }
  const results = await profile.measure('tts.prefill_session', () => sessions.prefill.run(feeds))
  carryOver(inputs.decode, results)
  return extractLastHiddenTensor(models, outputOf(results, 'global_hidden'))
}

/** The quickest way that the model's files and the sampling allow. */
function frameMaker({ sessions }: SpeechModels, mode: string): MakeFrame {
  // The models for whole frames have their way of sampling built in, so each serves just its own
  // mode. Any other case samples here, with the cached steps preferred because they don't run the
  // earlier channels again.
  if (sessions.localGreedyFrame && mode === 'greedy') return runLocalGreedyFrame
  if (sessions.localFixedSampledFrame && mode === 'fixed') return runLocalFixedSampledFrame
  return sessions.localCachedStep ? makeFrameInCachedSteps : makeFrameByChannel
}

async function runLocalGreedyFrame(
  models: SpeechModels,
  { hidden, seen, defaults }: FrameRequest,
): Promise<number[] | null> {
  const { sessions, inputs, profile } = models
  const { greedyFrame } = inputs
  // The repetition penalty is applied inside the model, so it gets the seen tokens as a mask.
  markSeenTokens(greedyFrame.seen, seen)
  greedyFrame.penalty[0] = defaults.audio_repetition_penalty
  const results = await profile.measure('local_transformer.local_greedy_frame_session', () =>
    sessions.localGreedyFrame!.run({ ...greedyFrame.feeds, global_hidden: hidden }),
  )
  return readWholeFrame(results, seen.length)
}

async function runLocalFixedSampledFrame(
  models: SpeechModels,
  { hidden, seen }: FrameRequest,
): Promise<number[] | null> {
  const { sessions, inputs, profile } = models
  const { sampledFrame } = inputs
  markSeenTokens(sampledFrame.seen, seen)
  // The model takes its random numbers as inputs: one for the decision to go on and one for each
  // channel, drawn anew for every frame.
  sampledFrame.textDraw[0] = drawClampedRandomU()
  for (const channel of seen.keys()) sampledFrame.audioDraws[channel] = drawClampedRandomU()
  const results = await profile.measure('local_transformer.local_fixed_sampled_frame_session', () =>
    sessions.localFixedSampledFrame!.run({ ...sampledFrame.feeds, global_hidden: hidden }),
  )
  return readWholeFrame(results, seen.length)
}

async function makeFrameInCachedSteps(
  models: SpeechModels,
  { hidden, seen, defaults, isCancelled }: FrameRequest,
): Promise<number[] | null> {
  const { manifest, profile } = models
  const slot = manifest.tts_config.audio_assistant_slot_token_id
  // The cache spans a single frame; what the last one left would be read as earlier channels of
  // this one.
  resetLocalCachedState(models.inputs)
  const decision = await runLocalCachedStep(models, hidden, { stepType: STEP.text })
  const textLogits = outputOf(decision, 'text_logits').data as Float32Array
  // Any token but the slot token ends the speech, before a channel is sampled.
  if (sampleAssistantTextToken(textLogits, manifest, defaults, profile) !== slot) return null
  const frame: number[] = []
  for (const [channel, previous] of seen.entries()) {
    // The unfinished frame is dropped; the caller asks `isCancelled` again to learn why it got
    // null.
    if (await isCancelledBefore(channel, isCancelled)) return null
    const step =
      channel === 0
        ? { stepType: STEP.firstAudio, textToken: slot }
        : { stepType: STEP.nextAudio, audioToken: frame[channel - 1], channelIndex: channel - 1 }
    // The past counts the text step and the channels before: channel 2 gets the token of channel 1
    // and a past of 3.
    const results = await runLocalCachedStep(models, hidden, { ...step, pastLength: channel + 1 })
    const logits = sliceAudioChannelLogits(outputOf(results, 'audio_logits'), channel)
    frame.push(sampleAudioToken(logits, previous, defaults, profile))
  }
  return frame
}

async function makeFrameByChannel(
  models: SpeechModels,
  { hidden, seen, defaults, isCancelled }: FrameRequest,
): Promise<number[] | null> {
  const { manifest, profile } = models
  const slot = manifest.tts_config.audio_assistant_slot_token_id
  const frame: number[] = []
  for (const [channel, previous] of seen.entries()) {
    if (await isCancelledBefore(channel, isCancelled)) return null
    const results = await runLocalDecoder(models, hidden, frame)
    // The first run answers both questions: whether the speech goes on and, if so, the scores of
    // channel 0.
    if (channel === 0) {
      const textLogits = outputOf(results, 'text_logits').data as Float32Array
      if (sampleAssistantTextToken(textLogits, manifest, defaults, profile) !== slot) return null
    }
    const logits = sliceAudioChannelLogits(outputOf(results, 'audio_logits'), channel)
    frame.push(sampleAudioToken(logits, previous, defaults, profile))
  }
  return frame
}

async function isCancelledBefore(channel: number, isCancelled: () => boolean): Promise<boolean> {
  // True work begins at channels 4, 8, 12 and so on. Channel 0 is left out, as the frame loop has
  // just paused and checked.
  if (channel === 0 || channel % CONTROL_EVENT_LOOP_YIELD_CHANNEL_INTERVAL !== 0) return false
  await yieldToBrowserEventLoop()
  return isCancelled()
}

async function runLocalCachedStep(
  { sessions, inputs: { cachedStep }, profile }: SpeechModels,
  hidden: Tensor,
  step: {
    stepType: number
    textToken?: number
    audioToken?: number
    channelIndex?: number
    pastLength?: number
  },
): Promise<Tensors> {
  cachedStep.stepType[0] = step.stepType
  // Values that a step leaves out are set to 0, since the buffers still hold those of the step
  // before.
  cachedStep.textToken[0] = step.textToken ?? 0
  cachedStep.audioToken[0] = step.audioToken ?? 0
  cachedStep.channelIndex[0] = step.channelIndex ?? 0
  cachedStep.pastLength[0] = step.pastLength ?? 0
  const results = await profile.measure('local_transformer.local_cached_step_session', () =>
    sessions.localCachedStep!.run({ ...cachedStep.feeds, global_hidden: hidden }),
  )
  profile.count('local_transformer.local_cached_step_calls')
  carryOver(cachedStep, results)
  return results
}

/** `frame` holds the tokens of the channels before the one that is asked for. */
async function runLocalDecoder(
  { manifest, sessions, inputs: { localDecoder }, profile }: SpeechModels,
  hidden: Tensor,
  frame: readonly number[],
): Promise<Tensors> {
  localDecoder.textToken[0] = manifest.tts_config.audio_assistant_slot_token_id
  // Padding first wipes the tokens of the earlier run; then the channels known so far go to the
  // front.
  localDecoder.prefix.fill(manifest.tts_config.audio_pad_token_id)
  localDecoder.prefix.set(frame)
  return profile.measure('local_transformer.local_decoder_session', () =>
    sessions.localDecoder!.run({ ...localDecoder.feeds, global_hidden: hidden }),
  )
}

/** A view: the channels' scores stand one after the other. */
function sliceAudioChannelLogits({ data, dims }: Tensor, channel: number): Float32Array {
  // With 1024 scores a channel, channel 2 is the view from 2048 up to 3072.
  const size = lastOf(dims)
  return (data as Float32Array).subarray(channel * size, (channel + 1) * size)
}

/** One place for each token of each channel. */
function markSeenTokens(mask: Int32Array, seen: readonly ReadonlySet<number>[]): void {
  const codebookSize = mask.length / seen.length
  // The mask is reused from frame to frame, so it is cleared and filled from the full sets.
  mask.fill(0)
  for (const [channel, tokens] of seen.entries()) {
    for (const token of tokens) {
      // With 1024 places a channel, token 5 of channel 2 marks place 2053. A token out of range is
      // skipped, as it would mark a place of another channel.
      if (token >= 0 && token < codebookSize) mask[channel * codebookSize + token] = 1
    }
  }
}

function readWholeFrame(results: Tensors, channels: number): number[] | null {
  // The model makes the decision to go on itself; when it is 0, the token ids beside it are
  // ignored.
  const [goesOn] = (results.should_continue as TypedTensor<'int32'>).data
  if (!(Number(goesOn) > 0)) return null
  // Copied into a plain array, so the frame doesn't depend on the model's output buffer.
  return Array.from((results.frame_token_ids as TypedTensor<'int32'>).data.subarray(0, channels), Number)
}

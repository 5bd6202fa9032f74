/*
 * Turns a text and a voice into audio chunks. The text is prepared and split, each piece is
 * encoded to tokens and set into a prompt with the voice's codes, frames are generated from that
 * prompt, and the codec decodes them either while they come or in one go. Chunks go to the
 * listener as they are made and are also returned, with silent chunks between the pieces. The
 * loaded models and the warm-up flag live in the runtime that callers pass in, so a warm-up helps
 * only later calls with the same runtime.
 */
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { messageOf } from '@quobrix/agent-core/message-of'
import { decodeFullAudio, decodeFullAudioIncremental, StreamDecoder } from './codec-decode'
import { type GenerationOptions, generateAudioFrames, warmUpFrames } from './frame-generation'
import type {
  AudioChunk,
  ChunkResult,
  CodeFrame,
  PreparedText,
  TtsManifest,
  VoiceCloneResult,
  VoicePreset,
} from './records'
import { encodeWaveform } from './reference-voice'
import { splitVoiceCloneText } from './sentences'
import type { BrowserOnnxTtsRuntime, SpeechModels } from './tts-runtime'

interface ChunkOptions extends GenerationOptions {
  /** Sound comes while the frames do. */
  streaming?: boolean
  onAudioChunk?(chunk: AudioChunk): void | Promise<void>
}

interface VoiceCloneRequest extends ChunkOptions {
  text: string
  /** A preset; `promptAudioCodes` win over it. */
  voiceName?: string
  promptAudioCodes?: readonly CodeFrame[]
  extraVoices?: readonly VoicePreset[]
  preencodedTextTokenIds?: readonly number[]
  voiceCloneMaxTextTokens?: number | string
  enableNormalizeTtsText?: boolean
  enableWeTextProcessing?: boolean
  onPreparedText?(prepared: PreparedText): void | Promise<void>
}

/** A text or slot token, then a code of each codebook. */
type PromptRow = readonly number[]

/** Of the silence after a piece of text: a short one stands by itself and gets more. */
const DEFAULT_VOICE_CLONE_INTER_CHUNK_PAUSE_SHORT_SECONDS = 0.4
const DEFAULT_VOICE_CLONE_INTER_CHUNK_PAUSE_LONG_SECONDS = 0.24
/**
 * Counted inclusively: four words are still short, five are not.
 */
const SHORT_CHUNK_WORDS = 4

const WARM_UP_SAMPLES = 4096

/** Speaks a text in a voice, piece by piece with pauses between them. */
export async function synthesizeVoiceClone(
  runtime: BrowserOnnxTtsRuntime,
  request: VoiceCloneRequest,
): Promise<VoiceCloneResult> {
  return runtime.profile.measure('pipeline.synthesize_voice_clone', async () => {
    const { isCancelled, onAudioChunk, preencodedTextTokenIds: preencoded = [] } = request
    const { manifest, codec } = await runtime.ensureManifestLoaded()
    // Only null or undefined codes lead to the preset; an empty list is kept and fails below.
    // Built-in voices stand first, so an extra voice of the same name does not replace one.
    const voice =
      request.promptAudioCodes ??
      findVoicePreset(request.voiceName, [...(manifest.builtin_voices ?? []), ...(request.extraVoices ?? [])])
        ?.prompt_audio_codes
    if (!voice?.length) throw new Error(`Voice preset not found or empty: ${request.voiceName ?? ''}`)

    const prepared = runtime.prepareSynthesisText(request.text, request)
    await request.onPreparedText?.(prepared)
    // The ids belong to the text as it was given, so they hold only if preparing it changed
    // nothing. They are spoken as one piece, with no splitting and no pause.
    if (preencoded.length > 0 && !prepared.changed) {
      const output = await synthesizeSingleChunk(runtime, voice, preencoded, request)
      return { textChunks: [prepared.text], outputs: [output] }
    }
    if (preencoded.length > 0) {
      runtime.log('Skipping preencoded text token ids because browser-side normalization changed the text.')
    }

    const textChunks = await splitText(runtime, prepared.text, request.voiceCloneMaxTextTokens)
    const outputs: ChunkResult[] = []
    for (const [index, text] of textChunks.entries()) {
      // Lets waiting events in, such as the message of a cancellation, before the check that
      // follows.
      await yieldToBrowserEventLoop()
      // The pieces spoken so far are returned, while `textChunks` still lists them all.
      if (isCancelled?.()) break
      outputs.push(await synthesizeSingleChunk(runtime, voice, await runtime.encodeText(text), request))
      // No pause after the last piece.
      if (index === textChunks.length - 1) break
      const { sample_rate: sampleRate, channels } = codec.codec_config
      // At 48000 samples a second, a piece of three words is followed by 0.4 × 48000 = 19200
      // samples of silence, one of five words by 11520.
      const samples = Math.round(sampleRate * estimateVoiceCloneInterChunkPauseSeconds(text))
      if (samples <= 0) continue
      const chunkData = Array.from({ length: channels }, () => new Float32Array(samples))
      const pause: AudioChunk = { channels, sampleRate, chunkData, isPause: true }
      // Awaited, so a slow listener holds back the next piece.
      await onAudioChunk?.(pause)
      await yieldToBrowserEventLoop()
      // Zero frames tell a pause from speech, as nothing was generated for it.
      outputs.push({ frames: 0, chunks: [pause] })
    }
    return { textChunks, outputs }
  })
}

/** Runs every model once, so that the first spoken text does not wait for that. */
export async function warmup(runtime: BrowserOnnxTtsRuntime): Promise<void> {
  const models = await runtime.ensureSynthesisLoaded()
  // Stands after the loading, so a call on a warm runtime still makes sure that the models are
  // there.
  if (runtime.isWarmedUp) return
  const { manifest, codecStream, codec, sessions } = models
  const codes = manifest.builtin_voices?.[0]?.prompt_audio_codes
  const sample = manifest.text_samples?.[0]
  // A manifest without a voice or a sample text gives no prompt to try; the encoder below is run
  // in any case.
  if (codes && sample) {
    await warmUpFrames(models, buildVoiceCloneRequestRows(manifest, codes, sample.text_token_ids))
    const silence = [new Array<number>(manifest.tts_config.n_vq).fill(0)]
    await decodeFullAudio(models, silence)
    // Reset before, so that the frame starts from a clean state, and after, so that it leaves no
    // trace in the first speech.
    codecStream?.reset()
    await codecStream?.runFrames(silence)
    codecStream?.reset()
  }
  const { channels, downsample_rate: downsampleRate } = codec.codec_config
  // At least one whole step of the codec: a downsample rate of 1920 leaves 4096, one of 8192
  // raises it. The array then holds this length for each channel.
  const length = Math.max(downsampleRate, WARM_UP_SAMPLES)
  await encodeWaveform(models.Tensor, sessions.codecEncode, channels, new Float32Array(channels * length))
  // Set last, so that a warm-up that failed is tried again by the next call.
  runtime.isWarmedUp = true
  runtime.log('Browser ONNX runtime warmed up.')
}

/** The first of that name, id or label. */
function findVoicePreset(name: string | undefined, voices: readonly VoicePreset[]): VoicePreset | undefined {
  // Without the check for a name, an undefined one would match a voice that lacks any of the three
  // fields.
  return voices.find((voice) => name && [voice.voice, voice.id, voice.display_name].includes(name))
}

function estimateVoiceCloneInterChunkPauseSeconds(text: string): number {
  return text.trim().split(/\s+/).length <= SHORT_CHUNK_WORDS
    ? DEFAULT_VOICE_CLONE_INTER_CHUNK_PAUSE_SHORT_SECONDS
    : DEFAULT_VOICE_CLONE_INTER_CHUNK_PAUSE_LONG_SECONDS
}

function splitText(
  runtime: BrowserOnnxTtsRuntime,
  text: string,
  maxTokens?: number | string,
): Promise<string[]> {
  return runtime.profile.measure('text.split_voice_clone_text', async () => {
    // Splitting measures the pieces in tokens, which needs the tokenizer; counting is then a plain
    // call for each part.
    await runtime.ensureTokenizerLoaded()
    return splitVoiceCloneText(text, (part) => runtime.countTextTokens(part), maxTokens)
  })
}

async function synthesizeSingleChunk(
  runtime: BrowserOnnxTtsRuntime,
  voice: readonly CodeFrame[],
  textTokenIds: readonly number[],
  options: ChunkOptions,
): Promise<ChunkResult> {
  return runtime.profile.measure('pipeline.synthesize_single_chunk', async () => {
    const models = await runtime.ensureSynthesisLoaded()
    const rows = buildVoiceCloneRequestRows(models.manifest, voice, textTokenIds)
    const { streaming = true, onAudioChunk } = options
    // Streaming is the default, but without a streaming codec the speech is decoded as a whole.
    if (streaming && models.codecStream) {
      const decoder = new StreamDecoder(models, onAudioChunk)
      const frames = await generateAudioFrames(models, rows, options, (frame, step) =>
        decoder.take(frame, step),
      )
      // The chunks are read after this, once the decoder has finished with the last frames.
      await decoder.flush()
      return { frames: frames.length, chunks: decoder.chunks }
    }
    const frames = await generateAudioFrames(models, rows, options)
    const chunk = await decodeWithinMemory(models, frames)
    // Nothing to hear: the listener is not called, and no frames are reported.
    if (!chunk) return { frames: 0, chunks: [] }
    await onAudioChunk?.(chunk)
    return { frames: frames.length, chunks: [chunk] }
  })
}

async function decodeWithinMemory(
  models: SpeechModels,
  frames: readonly CodeFrame[],
): Promise<AudioChunk | null> {
  try {
    return await decodeFullAudio(models, frames)
  } catch (error) {
    const message = messageOf(error)
    // Any other error, or a model without the streaming codec, gives no second way. The match
    // ignores case and takes in messages such as "bad_alloc" and "Failed to allocate memory".
    if (!models.codecStream || !/alloc/i.test(message)) throw error
    models.log(`Full codec decode failed, falling back to incremental decode: ${message}`)
    return decodeFullAudioIncremental(models, frames)
  }
}

/** Shows the model how the voice sounds, then what it is to say; ends where the sound begins. */
function buildVoiceCloneRequestRows(
  manifest: TtsManifest,
  promptAudioCodes: readonly CodeFrame[],
  textTokenIds: readonly number[],
): PromptRow[] {
  const { prompt_templates: template, tts_config: config } = manifest
  // Fills the code columns of text rows, so that every row has 1 + `n_vq` numbers.
  const silence = new Array<number>(config.n_vq).fill(config.audio_pad_token_id)
  const textRows = (...tokens: readonly number[]): PromptRow[] => tokens.map((token) => [token, ...silence])
  // The order is what the model reads: the user's turn with the voice between its start and end
  // tokens, then the text, then the assistant's turn. The map runs over the codebooks, so with
  // three of them a frame [5, 6] becomes slot, 5, 6, pad, and surplus codes are cut.
  return [
    ...textRows(...template.user_prompt_prefix_token_ids, config.audio_start_token_id),
    ...promptAudioCodes.map((codes) => [
      config.audio_user_slot_token_id,
      ...silence.map((pad, channel) => codes[channel] ?? pad),
    ]),
    ...textRows(
      config.audio_end_token_id,
      ...template.user_prompt_after_reference_token_ids,
      ...textTokenIds,
      ...template.assistant_prompt_prefix_token_ids,
      config.audio_start_token_id,
    ),
  ]
}

/*
 * Plays made signals through the effects, the mixdown and the WAV export, and compares what comes
 * out with what the signal's own numbers predict. Five groups run one after the other, and each
 * returns checks with a measured value and a verdict, so a wrong sound shows up as a failed check,
 * while a worklet that doesn't load, a missing mix or an unreadable file throws. The mixing groups
 * share `mixOf`, which uses up the clips it is given.
 */
import { AUDIO_EFFECT_TYPES, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { AudioEffectChain, runAudioEffectChainOffline } from '@/audio/effects/effect-chain'
import { createEffectsNode, loadEffectsWorklet } from '@/audio/effects/effects-node'
import { decibelsToGain } from '@/audio/gains'
import { loudnessOfChannels } from '@/audio/loudness/loudness-meter'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { compositionOf, soundClip } from '@/audio/mixdown/mix-fixture'
import { largestDifference, levelAt, noise, rmsDb, sine, sumOf, TEST_RATE } from '@/audio/signals-fixture'
import { firstOf, lastOf } from '@/base/known-entries'
import type { AudioEffectStage, AudioItem } from '@/document/records'
import { discardExportOutput } from '@/media/export/output'
import { renderExport } from '@/media/export/render-export'
import type { SourceRange } from '@/storage/records'
import { DEFAULT_SILENCE_REMOVAL_SETTINGS } from '@/text/speech/silence'
import { findSilences } from '@/text/speech/silence-detector'

/**
 * `expected` is only text for the reader; `pass` is worked out separately and has to be kept in
 * step with it.
 */
interface AudioCheck {
  name: string
  value: number
  expected: string
  pass: boolean
}

/** Left and right. */
type Stereo = [Float32Array, Float32Array]

/**
 * Stands for a mix without a measurable loudness, and is far enough from the target to fail.
 */
const SILENT_LUFS = -200
const HOT_EDGE_SECONDS = 0.05
/**
 * A full-scale 16-bit sample, so 1 / 32768 is one step of the file.
 */
const WAV_CODES = 0x8000
/** Quieter samples don't count as sounding. */
const SOUNDING = 0.01
const LEVEL_HOP_SECONDS = 0.01

/** Whether the sound of preview and export keeps its promises, heard on made signals. */
export async function audioChecks(): Promise<AudioCheck[]> {
  const groups = [previewChecks, loudnessCheck, duckingChecks, stretchChecks, plainExportChecks]
  const checks: AudioCheck[] = []
  for (const check of groups) checks.push(...(await check()))
  return checks
}

async function previewChecks(): Promise<AudioCheck[]> {
  // The sides differ, so that swapped or merged channels would show.
  const input: Stereo = [
    sumOf(sine(700, -12, 0.6), noise(-30, 0.6, 3)),
    sumOf(sine(330, -14, 0.6), noise(-32, 0.6, 5)),
  ]
  const stages = AUDIO_EFFECT_TYPES.map((type) => ({ id: type, type, params: clampAudioEffectParams(type) }))
  const checks: AudioCheck[] = []
  // Each effect alone, which names the culprit, and then all of them in a row.
  for (const chain of [...stages.map((stage) => [stage]), stages]) {
    const live = await playEffects(input, chain)
    const exported = runAudioEffectChainOffline(input, TEST_RATE, chain)
    const value = Math.max(...live.map((channel, side) => largestDifference(channel, exported[side]!)))
    const name = `preview = export: ${chain.length === 1 ? firstOf(chain).type : 'whole chain'}`
    checks.push({ name, value, expected: '≤ 1e-6 (same samples)', pass: value <= 1e-6 })
  }
  return checks
}

/**
 * Plays the effects through the worklet as the preview does, but offline. The chain delays its
 * output, so the context runs longer by the latency and the same number of samples is cut off the
 * front: with a latency of 100, an input of 1000 samples is rendered as 1100 and returned as
 * samples 100 to 1099.
 */
async function playEffects(input: Stereo, stages: AudioEffectStage[]): Promise<Float32Array[]> {
  const { latency } = new AudioEffectChain(TEST_RATE, stages)
  const length = input[0].length
  const context = new OfflineAudioContext(2, length + latency, TEST_RATE)
  await loadEffectsWorklet(context).catch((cause) => {
    throw new Error('The audio effects worklet did not load.', { cause })
  })
  const source = new AudioBufferSourceNode(context, { buffer: context.createBuffer(2, length, TEST_RATE) })
  input.forEach((channel, side) => {
    source.buffer!.getChannelData(side).set(channel)
  })
  source.connect(createEffectsNode(context, stages)).connect(context.destination)
  source.start()
  const played = await context.startRendering()
  return input.map((_, side) => played.getChannelData(side).slice(latency))
}

async function loudnessCheck(): Promise<AudioCheck[]> {
  const [tone, hiss] = [sine(180, 0, 6), noise(0, 6, 11)]
  // Something like speech: three swells a second for 1.6 s, then 0.4 s of silence. The factor 0.03
  // keeps it quiet, so that it has to be turned up.
  const pulses = tone.map((value, at) => {
    const seconds = at / TEST_RATE
    const pulse = seconds % 2 < 1.6 ? Math.max(0, Math.sin(2 * Math.PI * 3 * seconds)) ** 2 : 0
    return 0.03 * pulse * (value + 0.5 * hiss[at]!)
  })
  const params = clampAudioEffectParams('compressor', { thresholdDb: -35, ratio: 3 })
  const audioEffects: AudioEffectStage[] = [{ id: 'compressor', type: 'compressor', params }]
  // Measured behind the compressor, since the gain is meant for the sound as it leaves the
  // effects. At a measured -30 LUFS the clip gets a volume of +14 dB.
  const measured = loudnessOf(runAudioEffectChainOffline([pulses, pulses], TEST_RATE, audioEffects))
  if (measured === null) return [{ name: 'loudness: measurable', value: 0, expected: 'a level', pass: false }]
  const value = loudnessOf(await mixOf(soundClip('talk', pulses, { audioEffects, volume: -16 - measured })))
  const name = `loudness: normalised to -16 LUFS (measured ${Number(measured.toFixed(1))})`
  return [within(name, value ?? SILENT_LUFS, -16, 0.5, '-16 ± 0.5 LU')]
}

async function duckingChecks(): Promise<AudioCheck[]> {
  const tone = sine(1000, -12, 6)
  // Speaks from 0.5 to 2 s and from 4 to 5 s, at another pitch than the music, so that the level
  // at 220 Hz is the music's alone.
  const voice = sumOf(between(tone, 0.5, 2), between(tone, 4, 5))
  const audioDucking = {
    duckOthersDb: -12,
    attackSec: 0.05,
    releaseSec: 0.2,
    voicedRanges: voicedRangesOf(voice),
  }
  const [left] = await mixOf(
    soundClip('music', sine(220, -20, 6)),
    soundClip('voice', voice, { audioDucking }),
  )
  // The music is made at -20 dB, so 0 means that it wasn't lowered. Both windows below keep clear
  // of the voice's edges, where the attack and release still move the level.
  const loweredBy = (from: number, to: number) => levelAt(left, 220, from, to) + 20
  return [
    within('ducking: music while the voice speaks', loweredBy(1, 1.8), -12, 1, '−12 ± 1 dB'),
    within('ducking: music in the pause', loweredBy(2.8, 3.6), 0, 0.5, 'within ±0.5 dB'),
  ]
}

async function stretchChecks(): Promise<AudioCheck[]> {
  // 2 s at 1.5× last 1.333 s, which are 40 frames at 30 fps.
  const faster = (id: string) => soundClip(id, sine(440, -12, 2), { speed: 1.5, durationInFrames: 40 })
  const [first] = await mixOf(faster('stretch'))
  const [again] = await mixOf(faster('stretch-again'))
  const isSame = first.length === again.length && largestDifference(first, again) === 0
  const isSounding = (value: number) => Math.abs(value) > SOUNDING
  // From the first to the last sample that sounds, both counted, hence the 1.
  const seconds = (first.findLastIndex(isSounding) + 1 - first.findIndex(isSounding)) / TEST_RATE
  return [
    within('stretch 1.5×: length', seconds, 2 / 1.5, 0.035, '1.333 s ± 1 frame'),
    within('stretch 1.5×: pitch', pitchOf(first, 0.3, 1.1), 440, 4.4, '440 ± 1 %'),
    { name: 'stretch: deterministic', value: Number(isSame), expected: 'identical twice', pass: isSame },
  ]
}

async function plainExportChecks(): Promise<AudioCheck[]> {
  const full = sine(440, 20 * Math.log10(0.5), 1.2)
  // The silence of 0.1 s at either end leaves nothing for a fade at the clip's edges to change, so
  // the whole clip can be compared sample by sample.
  const a = between(full, 0.1, 1.1)
  const b = between(sine(330, 20 * Math.log10(0.25), 1.2), 0.1, 1.1)
  const mono = await mixOf(soundClip('mono', a))
  const mixed = Math.max(...mono.map((channel) => largestDifference(channel, a)))
  const wav = await exportWav(soundClip('stereo', [a, b]))
  const written = Math.max(...[a, b].map((channel, side) => largestDifference(channel, wav[side]!)))
  // The window lies within the tone, which sounds from 0.1 to 1.1 s; silence in it would lower the
  // level.
  const level = decibelsToGain(rmsDb(firstOf(wav), 0.2, 1))
  // This tone runs up to the clip's edges, where the mix fades it, so only what lies between the
  // first and last 50 ms has to be identical.
  const [hot] = await mixOf(soundClip('hot', full))
  const edge = HOT_EDGE_SECONDS * TEST_RATE
  const inner = largestDifference(full.subarray(edge, -edge), hot.subarray(edge, -edge))
  return [
    within('plain export, mix: |Δ| from source', mixed, 0, 0, '0 (identical)'),
    {
      name: 'plain export, WAV: |Δ| from source',
      value: written * WAV_CODES,
      expected: '≤ 1 code',
      pass: written <= 1 / WAV_CODES + 1e-7,
    },
    within('plain export, WAV: RMS of a 0.5 sine', level, 0.5 / Math.SQRT2, 0.001, '0.3536 ± 0.001'),
    within('hot ends: faded within 50 ms, identical between', inner, 0, 0, '0'),
  ]
}

/**
 * The limits belong to the range, so a slack of 0 demands the exact value. A value that isn't a
 * number fails.
 */
function within(name: string, value: number, target: number, slack: number, expected: string): AudioCheck {
  return { name, value, expected, pass: Math.abs(value - target) <= slack }
}

/**
 * Revokes the clips' URLs even if mixing fails. A clip therefore serves for one mix only, and
 * callers make a new one each time.
 */
async function mixOf(...clips: AudioItem[]): Promise<Stereo> {
  try {
    const mix = await canvasAudio.processAudio(compositionOf(clips), new AbortController().signal, true)
    if (!mix) throw new Error('The mix is silent.')
    return mix.samples as Stereo
  } finally {
    for (const { src } of clips) URL.revokeObjectURL(src!)
  }
}

async function exportWav(clip: AudioItem): Promise<Float32Array[]> {
  const { result } = await renderExport({
    clientSettings: {
      mode: 'audio',
      codec: 'avc',
      audioCodec: 'pcm-s16',
      container: 'wav',
      quality: 'high',
      resolution: { width: 320, height: 180 },
      fps: 30,
      strictMedia: true,
      videoBitrate: 0,
      audioBitrate: 0,
      subtitleMode: 'burn',
      colorSpace: 'srgb',
    },
    exportMode: 'audio',
    // Media are looked for in the workspace, which the page doesn't have.
    composition: compositionOf([{ ...clip, mediaId: undefined }]),
    signal: new AbortController().signal,
    onProgress: () => {},
  })
  try {
    // Read before the output is discarded below; the `await` keeps the cleanup from running first.
    return readWav(await result.blob.arrayBuffer())
  } finally {
    URL.revokeObjectURL(clip.src!)
    await discardExportOutput(result)
  }
}

/** The channels of a file of 16-bit samples. */
function readWav(file: ArrayBuffer): Float32Array[] {
  const view = new DataView(file)
  let channels = 0
  // Chunks begin after the 12 bytes of the RIFF header, each with 4 letters and a little-endian
  // size.
  for (let at = 12; at + 8 <= file.byteLength; ) {
    const id = String.fromCharCode(...new Uint8Array(file, at, 4))
    const size = view.getUint32(at + 4, true)
    const data = at + 8
    // The number of channels follows the two bytes of the format tag. This chunk has to come
    // before the data, which can't be split without it.
    if (id === 'fmt ') channels = view.getUint16(data + 2, true)
    if (id === 'data') {
      // Never more than the file holds, whatever size the chunk states. Samples alternate between
      // the channels: 8 bytes of stereo are two samples for each side.
      const length = Math.floor(Math.min(size, file.byteLength - data) / 2 / channels)
      return Array.from({ length: channels }, (_, side) =>
        Float32Array.from(
          { length },
          (_, i) => view.getInt16(data + 2 * (i * channels + side), true) / WAV_CODES,
        ),
      )
    }
    // Chunks of an odd size are padded by one byte: after 5 bytes of data the next one starts 6
    // further on.
    at = data + size + (size % 2)
  }
  throw new Error('The WAV export has no data chunk.')
}

function loudnessOf(channels: readonly Float32Array[]): number | null {
  return loudnessOfChannels(channels, TEST_RATE, { truePeak: false }).integratedLufs
}

/** Silence before and after. */
function between(samples: Float32Array, from: number, to: number): Float32Array {
  // Keeps the length, so times in the result are still those of the input. The start is included,
  // the end isn't.
  return samples.map((value, at) => (at >= from * TEST_RATE && at < to * TEST_RATE ? value : 0))
}

function voicedRangesOf(voice: Float32Array): SourceRange[] {
  const seconds = voice.length / TEST_RATE
  const hops = Math.floor(seconds / LEVEL_HOP_SECONDS)
  const db = Float32Array.from({ length: hops }, (_, hop) =>
    rmsDb(voice, hop * LEVEL_HOP_SECONDS, (hop + 1) * LEVEL_HOP_SECONDS),
  )
  const level = { hopSeconds: LEVEL_HOP_SECONDS, db }
  const pauses = findSilences(level, [{ start: 0, end: seconds }], DEFAULT_SILENCE_REMOVAL_SETTINGS)
  // Turns the pauses inside out: each voiced range goes from the end of one pause to the start of
  // the next. Pauses at 0–0.5, 2–4 and 5–6 s of 6 s give 0–0, 0.5–2, 4–5 and 6–6; the empty ones
  // at the ends are dropped.
  const starts = [0, ...pauses.map(({ end }) => end)]
  const ends = [...pauses.map(({ start }) => start), seconds]
  return starts.map((start, at) => ({ start, end: ends[at]! })).filter(({ start, end }) => end > start)
}

/** Hz, from the first to the last time that the tone rises through zero. */
function pitchOf(samples: Float32Array, from: number, to: number): number {
  const rises: number[] = []
  for (let i = Math.round(from * TEST_RATE) + 1; i < to * TEST_RATE; i++) {
    const [before, after] = [samples[i - 1]!, samples[i]!]
    // Places the crossing between the two samples on a straight line: from -0.1 to 0.3 it lies
    // 0.75 of a sample before `i`.
    if (before < 0 && after >= 0) rises.push(i - after / (after - before))
  }
  // The rises enclose one period fewer than there are rises, so at least two are needed. Averaging
  // over all the periods makes the error of a single crossing small.
  return ((rises.length - 1) * TEST_RATE) / (lastOf(rises) - firstOf(rises))
}

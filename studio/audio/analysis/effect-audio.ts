/*
 * Feeds audio-driven effects with the sound that a layer plays at a given frame. The layer's frame
 * is turned into a source second, the window that the effect asks for is put together from decoded
 * blocks, and the effect's own analysis makes numbers of it, which travel in the params as text.
 * Blocks are decoded on demand and kept in a cache shared by all sources, so neighbouring frames
 * rarely decode anew. A source that can't be decoded leaves the entry as it was.
 */
import { itemSourceMomentAt } from '@/animation/values/source-time'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { getGpuEffect } from '@/document/core/effect-registry'
import { coversFrame } from '@/document/core/item-rules'
import type { EffectEntry, ItemKeyframes, TimelineItem } from '@/document/records'
import { mediaSourceOfUrl } from '@/media/workers/media-source'
import { getMediaIdByUrl } from '@/storage/library/media-urls'
import { downmixToMono } from '../decode/mono-samples'
import { openSoundTrack } from '../decode/sound-track'
import { timedClips } from '../mixdown/timed-pieces'
import { soundAddressOf } from './sound-address'

interface AnalysisSound {
  rate: number
  /** Mono. */
  samples: Float32Array
}

/**
 * Blocks of 2 s, 64 at most, hold up to 128 s of mono sound over all sources together.
 */
const BLOCK_SECONDS = 2
const MAX_BLOCKS = 64

const log = createLogger('EffectAudio')

/**
 * Holds promises rather than results, so that requests for a block still being decoded wait for
 * the same work. A null result is kept too.
 */
const blocks = new LruCache<string, Promise<AnalysisSound | null>>({ maxEntries: MAX_BLOCKS })

interface HeardMoment {
  items: readonly TimelineItem[]
  frame: number
  fps: number
  keyframes?: Iterable<ItemKeyframes>
}

/** The entry with what its effect draws of a layer's sound; unchanged when it takes none or none can be read. */
export async function applyAudioAnalysis(
  entry: EffectEntry,
  { items, frame, fps, keyframes = [] }: HeardMoment,
): Promise<EffectEntry> {
  const { gpuEffectType, params } = entry.effect
  const audio = entry.enabled === false ? undefined : getGpuEffect(gpuEffectType)?.audio
  const layer = audio && items.find(({ id }) => id === params[audio.layer])
  const source = layer && (await soundAddressOf(layer))
  if (!source) return entry
  const [offset, length] = audio.window(params)
  // Before and after its clip a layer is silent: the window lies before the source's start.
  const isPlaying = coversFrame(layer, frame)
  // A window from −length to 0 ends where the source begins, so it is read as pure silence, yet at
  // the source's real sample rate.
  const start = isPlaying ? sourceSecondsAt(layer, { items, frame, fps, keyframes }) + offset : -length
  const sound = await readAnalysisWindow(source, start, length)
  if (!sound) return entry
  const values = audio.analyse(params, sound.samples, sound.rate).map((value) => Number(value.toFixed(4)))
  return { ...entry, effect: { ...entry.effect, params: { ...params, audio: values.join(',') } } }
}

/** A stretch of a source's sound; what it lacks is silence. */
export async function readAnalysisWindow(
  source: string,
  startSeconds: number,
  lengthSeconds: number,
): Promise<AnalysisSound | null> {
  // This block gives the sample rate, so without it there is no window at all; a later block that
  // is missing only leaves zeros.
  const first = await cachedBlock(source, Math.max(0, Math.floor(startSeconds / BLOCK_SECONDS)))
  if (!first) return null
  const { rate } = first
  const start = Math.round(startSeconds * rate)
  const samples = new Float32Array(Math.max(1, Math.round(lengthSeconds * rate)))
  const blockLength = BLOCK_SECONDS * rate
  const last = Math.floor((start + samples.length - 1) / blockLength)
  for (let block = Math.max(0, Math.floor(start / blockLength)); block <= last; block++) {
    const sound = await cachedBlock(source, block)
    if (!sound) continue
    // Where the block begins within the window; negative when it began earlier. At 48 kHz, 0.2 s
    // from 3.9 s starts at sample 187200: block 1 has −91200 and fills the first 4800 samples,
    // block 2 has 4800 and fills the rest.
    const at = Math.round(block * blockLength) - start
    samples.set(sound.samples.subarray(Math.max(0, -at), Math.max(0, samples.length - at)), Math.max(0, at))
  }
  return { rate, samples }
}

/** One block of a source's sound. */
async function decodeAudioForAnalysis(source: string, block: number): Promise<AnalysisSound | null> {
  const start = BLOCK_SECONDS * block
  try {
    const track = await openSoundTrack(mediaSourceOfUrl(source))
    if (!track) return null
    let sound: AnalysisSound | null = null
    try {
      for await (const { time, sampleRate, channels } of track.pieces(start, start + BLOCK_SECONDS)) {
        // The first piece decides the rate and the size of the block. With no piece the result
        // stays null, and gaps between pieces stay zero.
        sound ??= { rate: sampleRate, samples: new Float32Array(Math.round(BLOCK_SECONDS * sampleRate)) }
        const { samples } = sound
        const at = Math.round((time - start) * sampleRate)
        // A piece may begin before the block or run past it; both overhangs are cut.
        const heard = downmixToMono(channels).subarray(Math.max(0, -at), Math.max(0, samples.length - at))
        // Setting even an empty array throws when its offset lies past the end, so pieces wholly
        // outside are skipped.
        if (heard.length > 0) samples.set(heard, Math.max(0, at))
      }
    } finally {
      track.dispose()
    }
    return sound
  } catch (error) {
    const mediaId = getMediaIdByUrl(source)
    log.warn('Audio analysis could not decode a source', { mediaId, block, error })
    return null
  }
}

function cachedBlock(source: string, block: number): Promise<AnalysisSound | null> {
  const key = `${block} ${source}`
  const known = blocks.get(key) ?? decodeAudioForAnalysis(source, block)
  blocks.set(key, known)
  return known
}

/** Time keys may stand on the picture that the sound is linked with. */
function sourceSecondsAt(layer: TimelineItem, { items, frame, fps, keyframes = [] }: HeardMoment): number {
  // The clips are timed together because a layer's keys may come from another item; a layer
  // without a timed clip is read as it stands.
  const timed = timedClips(new Map(items.map((item) => [item.id, item])), items, keyframes).get(layer.id)
  return itemSourceMomentAt(timed?.item ?? layer, frame, fps, undefined, timed?.keyframes)
}

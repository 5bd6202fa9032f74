/*
 * Works out how loud a timeline sounds at each of its frames, for behaviours and expressions that
 * follow sound. `audioBehaviourEnvelopes` collects what is asked for and gets each level from
 * `openTimelineLevels`, which measures whole sources, places them as the clips lie and adds them
 * up for the mix. Measured sources are kept in a store across calls, while the maps of promises
 * live for one call. `audioEnvelopeKey` covers the same inputs as a string, so that a caller can
 * tell whether to ask again.
 */
import type { AudioEnvelopes } from '@/animation/records'
import {
  behaviourEnvelopeKey,
  clipLevelWindow,
  loudnessEnvelopeKey,
} from '@/animation/values/audio-envelopes'
import { createLogger } from '@/base/logger'
import { itemEnd } from '@/document/core/item-rules'
import { hasOwnSound } from '@/document/core/linked-clips'
import type { ItemKeyframes, LayerBehaviour, TimelineItem, Track } from '@/document/records'
import { mediaSourceOfUrl } from '@/media/workers/media-source'
import { openSoundTrack } from '../decode/sound-track'
import { volumeGain } from '../gains'
import { soundingTracks } from '../mixdown/sound-plan'
import { addFramePower, measureFrameLevels, powerToDecibels, smoothFrameLevels } from './frame-levels'
import { soundAddressOf } from './sound-address'
import { storedAudioEnvelopes } from './stored-envelopes'

/**
 * Levels are counted in timeline frames, so `fps` decides both how finely a source is measured and
 * where a clip falls.
 */
interface SoundDrivenTimeline {
  /** With their items. */
  tracks: readonly Track[]
  keyframes: readonly ItemKeyframes[]
  fps: number
}

type AudioBehaviour = Extract<LayerBehaviour, { type: 'audio' }>
type Band = AudioBehaviour['band']

const log = createLogger('BehaviourAudio')

/**
 * The levels that audio behaviours and `audioLevel` in expressions read. A missing one stands for silence; `onUnread` is
 * told of items whose sound can't be read.
 */
export async function audioBehaviourEnvelopes(
  timeline: SoundDrivenTimeline,
  onUnread: (itemId: string) => void = () => {},
): Promise<AudioEnvelopes> {
  const { tracks, keyframes, fps } = timeline
  const items = soundItems(tracks)
  const levels = openTimelineLevels(timeline, onUnread)
  const envelopes = new Map<string, Float32Array>()

  const addBehaviour = async ({ itemId, behaviour }: { itemId: string; behaviour: AudioBehaviour }) => {
    const { id, source, sourceItemId, band, attack, release } = behaviour
    // Null stands for the mix, undefined for an item that is no longer there. The latter gets no
    // envelope at all.
    const item = source === 'item' ? items.find(({ id }) => id === sourceItemId) : null
    if (item === undefined) return
    const heard = await (item ? levels.ofItem(item, band) : levels.ofMix(band))
    envelopes.set(behaviourEnvelopeKey(itemId, id), smoothFrameLevels(heard, attack, release, fps))
  }
  // Null asks for the mix here too. Expressions get the level as measured, without the attack and
  // release that belong to a behaviour.
  const addLoudness = async (item: TimelineItem | null) => {
    const heard = await (item ? levels.ofItem(item, 'full') : levels.ofMix('full'))
    envelopes.set(loudnessEnvelopeKey(item?.id ?? null), heard)
  }
  // All run at once and often want the same source; they share one measurement because the maps in
  // `openTimelineLevels` hold promises.
  await Promise.all([
    ...audioBehaviours(keyframes).map(addBehaviour),
    ...(readsAudioLevel(keyframes) ? [null, ...items].map(addLoudness) : []),
  ])
  return envelopes
}

/** Changes when the envelopes have to be made anew. */
export function audioEnvelopeKey({ tracks, keyframes, fps }: SoundDrivenTimeline): string {
  const behaviours = audioBehaviours(keyframes)
  const audioLevel = readsAudioLevel(keyframes)
  // Where nothing reads sound, edits to clips leave the key alone.
  if (behaviours.length === 0 && !audioLevel) return ''
  // Items that are not heard are missing here and enter the key with gain 0, so muting a track
  // changes it.
  const gains = new Map(heardItems(tracks).map(({ item, gain }) => [item.id, gain]))
  const items = soundItems(tracks).map((item) => {
    // Only fields that move or alter the sound are picked. Any further field that comes to affect
    // the levels has to be added here, or old envelopes stay in use.
    const { id, mediaId, from, durationInFrames, sourceStart, sourceFps, trimStart, speed, isReversed } = item
    const timing = { from, durationInFrames, sourceStart, sourceFps, trimStart, speed, isReversed }
    return { id, source: mediaId ?? item.src, ...timing, gain: gains.get(id) ?? 0 }
  })
  return JSON.stringify({ fps, behaviours, audioLevel, items })
}

/** Each source is measured once a band, however many clips and behaviours hear it. */
function openTimelineLevels({ tracks, fps }: SoundDrivenTimeline, onUnread: (itemId: string) => void) {
  // The end of the last clip with sound, muted ones included. The 0 covers a timeline without any,
  // where `Math.max` would give minus infinity.
  const frameCount = Math.max(0, ...soundItems(tracks).map(itemEnd))
  const sources = new Map<string, Promise<Float32Array>>()
  const mixes = new Map<Band, Promise<Float32Array>>()

  const ofItem = async (item: TimelineItem, band: Band) => {
    // The key names the source and not the clip, so two clips of one file share its levels and
    // each cuts its own window from them.
    const key = `${band}:${item.mediaId ?? item.src}`
    const source = sources.get(key) ?? loadBehaviourAudio(item, band, fps, onUnread)
    // Stored before the first `await`: a second caller finds the promise even while the source is
    // still being decoded.
    sources.set(key, source)
    // The range of an export may begin within a clip.
    const cut = Math.max(0, -item.from)
    // A clip at -15 is moved to 0 and read over 15 frames more, then the first 15 are dropped.
    // What is left begins at frame 0 of the timeline, 15 frames into the clip.
    const placed = { ...item, from: item.from + cut }
    return clipLevelWindow(await source, placed, frameCount + cut, fps).subarray(cut)
  }
  // Sounds add up as powers, not as decibels: two clips at -9 dB make about -6. The conversion
  // therefore comes last, after every heard clip has been added with its gain.
  const mix = async (band: Band) => {
    const power = new Float64Array(frameCount)
    for (const { item, gain } of heardItems(tracks)) addFramePower(power, await ofItem(item, band), gain)
    return Float32Array.from(power, powerToDecibels)
  }
  const ofMix = (band: Band) => {
    const known = mixes.get(band) ?? mix(band)
    mixes.set(band, known)
    return known
  }
  return { ofItem, ofMix }
}

/** The levels of an item's whole source, one a timeline frame; empty when it cannot be decoded. */
async function loadBehaviourAudio(
  item: TimelineItem,
  band: Band,
  fps: number,
  onUnread: (itemId: string) => void,
): Promise<Float32Array> {
  const { mediaId } = item
  // Only media with an id can be looked up or stored; a clip with just a `src` is measured anew in
  // each call. Empty levels are a valid hit, since an empty array is truthy.
  const stored = mediaId && (await storedAudioEnvelopes.get(mediaId, band, fps))
  if (stored) return stored
  try {
    const address = await soundAddressOf(item)
    // Caught just below, so a missing address ends like a failed decoding: logged, reported and
    // taken as silence. Such a result is not stored, and the next call tries again.
    if (address === undefined) throw new Error('The media has no address.')
    const levels = await measureSource(address, band, fps)
    if (mediaId) await storedAudioEnvelopes.put(mediaId, band, fps, levels)
    return levels
  } catch (error) {
    log.warn('Audio behaviour source decoded as silence', { mediaId, error })
    onUnread(item.id)
    return new Float32Array()
  }
}

async function measureSource(url: string, band: Band, fps: number): Promise<Float32Array> {
  const track = await openSoundTrack(mediaSourceOfUrl(url))
  // A file without a sound track is no failure: its empty levels are stored, and `onUnread` is not
  // told.
  if (!track) return new Float32Array()
  try {
    // The `await` matters: without it `finally` would dispose of the track while its pieces are
    // still being read.
    return await measureFrameLevels(track.pieces(), band, fps)
  } finally {
    track.dispose()
  }
}

function audioBehaviours(
  keyframes: readonly ItemKeyframes[],
): { itemId: string; behaviour: AudioBehaviour }[] {
  // Disabled behaviours drop out here, for the envelopes and the key alike, so editing one causes
  // no new measurement.
  return keyframes.flatMap(({ itemId, behaviours = [] }) =>
    behaviours.flatMap((behaviour) =>
      behaviour.type === 'audio' && behaviour.enabled ? [{ itemId, behaviour }] : [],
    ),
  )
}

function readsAudioLevel(keyframes: readonly ItemKeyframes[]): boolean {
  // Looks for the word in the source text without parsing it. It can't tell which clip is meant,
  // which is why every one is then measured.
  return keyframes.some(({ expressions = [] }) =>
    expressions.some(({ enabled, source }) => enabled && /\baudioLevel\b/.test(source)),
  )
}

/** Heard or not: a behaviour may follow a muted clip. */
function soundItems(tracks: readonly Track[]): TimelineItem[] {
  // The source is required because it identifies the levels in the map and in the key.
  return tracks
    .flatMap(({ items }) => items)
    .filter(({ type, mediaId, src }) => (type === 'audio' || type === 'video') && Boolean(mediaId || src))
}

/** What is heard of the mix, with its linear gain. */
function heardItems(tracks: readonly Track[]): { item: TimelineItem; gain: number }[] {
  // Taken from all tracks, even silent ones, because `hasOwnSound` judges a clip against the
  // others and its partner may lie on another track.
  const all = tracks.flatMap(({ items }) => items)
  // Clip and track volumes are in decibels; as linear gains they multiply. A clip without a volume
  // counts as 0 dB.
  return soundingTracks(tracks).flatMap((track) =>
    soundItems([track])
      .filter((item) => hasOwnSound(item, all))
      .map((item) => ({ item, gain: volumeGain(item.volume ?? 0) * volumeGain(track.volume) })),
  )
}

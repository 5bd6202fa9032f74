import type { SoundRole } from '@quobrix/agent-core/records'
import type { SoundMeasure, SourceStretch } from '@/audio/analysis/sound-hits'
import { soundingTracks } from '@/audio/mixdown/sound-plan'
import type { SoundSpan } from '@/audio/records'
import { toThousandths } from '@/base/rounding'
import { clipSourceSeconds } from '@/document/core/source-window'
import type { SoundAlignment, TimelineItem, Track } from '@/document/records'
import { SOUND_ROLES } from '../../media/sound-roles'
import type { LayerLanding } from '../landings'

/** A sound effect with the moment and the level of its hit. */
export interface EffectRecord {
  itemId: string
  label: string
  role: SoundRole
  /** Of the timeline. */
  hitSeconds: number
  /** Of the picture that it is held against. */
  landingSeconds?: number
  landingItemId?: string
  /** How late the hit is; null where nothing lands. */
  offsetMs: number | null
  /** It was placed to land with that layer. */
  aligned?: true
  levelLufs: number | null
}

export interface MixedSounds {
  items: readonly TimelineItem[]
  tracks: readonly Track[]
  fps: number
  fromFrame: number
  toFrame: number
  roleOf(item: TimelineItem): SoundRole | undefined
  landings: {
    all: readonly LayerLanding[]
    /** Where the layer that a sound was aligned to lands by now. */
    alignedFrame(alignment: SoundAlignment): number | undefined
  }
  /** When a stretch of a medium strikes; null where it can't be read. */
  measureHit(mediaId: string, stretch: SourceStretch): Promise<SoundMeasure | null>
  /** A range of it in one channel. */
  played(
    mediaId: string,
    startSeconds: number,
    durationSeconds: number,
  ): Promise<{ rate: number; samples: Float32Array } | null>
  /** The loudness of these clips alone: that of every 400 ms, one each 100 ms. */
  meterMusic(items: readonly TimelineItem[]): Promise<readonly (number | null)[]>
  signal?: AbortSignal
}

const EFFECT_ROLES: readonly (SoundRole | undefined)[] = ['ui', 'whoosh', 'impact', 'sfx']
/** Around a hit, where its attack looks like a click. */
const ATTACK_SECONDS = [0.03, 0.15] as const

/** The sound clips that play in the range. */
export function soundsInRange({ items, tracks, fromFrame, toFrame }: MixedSounds): TimelineItem[] {
  const heard = new Set(soundingTracks([...tracks]).map((track) => track.id))
  return items.filter(
    (item) =>
      (item.type === 'audio' || item.type === 'video') &&
      !item.hidden &&
      !item.embeddedAudioMuted &&
      heard.has(item.trackId) &&
      item.from < toFrame &&
      item.from + item.durationInFrames > fromFrame,
  )
}

export function isEffect(item: TimelineItem, { roleOf }: Pick<MixedSounds, 'roleOf'>): boolean {
  return item.type === 'audio' && EFFECT_ROLES.includes(roleOf(item))
}

export async function measureEffects(
  sounds: MixedSounds,
  items: readonly TimelineItem[],
): Promise<EffectRecord[]> {
  const gains = new Map(sounds.tracks.map((track) => [track.id, track.volume]))
  const records: EffectRecord[] = []
  for (const item of items.filter((entry) => isEffect(entry, sounds))) {
    if (!item.mediaId) continue
    const { start, end } = clipSourceSeconds(item, sounds.fps)
    const measure = await sounds.measureHit(item.mediaId, { startSeconds: start, endSeconds: end })
    sounds.signal?.throwIfAborted()
    if (!measure) continue
    const role = sounds.roleOf(item)!
    const { align } = SOUND_ROLES[role]
    const hit = (align === 'peak' ? measure.peakSeconds : measure.onsetSeconds) ?? start
    const hitSeconds = item.from / sounds.fps + (hit - start) / (item.speed ?? 1)
    const { momentaryLufs } = measure
    records.push({
      itemId: item.id,
      label: item.label,
      role,
      hitSeconds,
      ...landingOfHit(item, role, hitSeconds, sounds),
      levelLufs:
        momentaryLufs === null ? null : momentaryLufs + (item.volume ?? 0) + (gains.get(item.trackId) ?? 0),
    })
  }
  return records
}

/** Where the attacks of effects are no clicks; seconds of the mix. */
export function attackSpans(effects: readonly EffectRecord[], { fromFrame, fps }: MixedSounds): SoundSpan[] {
  const [before, after] = ATTACK_SECONDS
  return effects.map(({ hitSeconds }) => {
    const at = hitSeconds - fromFrame / fps
    return [at - before, at + after]
  })
}

function landingOfHit(
  { alignedTo }: TimelineItem,
  role: SoundRole,
  hitSeconds: number,
  { landings, fps }: MixedSounds,
): Pick<EffectRecord, 'landingSeconds' | 'landingItemId' | 'offsetMs' | 'aligned'> {
  const frame = alignedTo && landings.alignedFrame(alignedTo)
  const distanceTo = ({ frame }: LayerLanding) => Math.abs(frame / fps - hitSeconds)
  const nearest = landings.all.reduce<LayerLanding | undefined>(
    (best, landing) => (best && distanceTo(best) <= distanceTo(landing) ? best : landing),
    undefined,
  )
  const landing = alignedTo && frame !== undefined ? { frame, itemId: alignedTo.itemId } : nearest
  if (!landing) return { offsetMs: null }
  const seconds = landing.frame / fps
  return {
    landingSeconds: toThousandths(seconds),
    landingItemId: landing.itemId,
    // A whoosh peaks in the middle of its move.
    offsetMs: role === 'whoosh' ? null : Math.round((hitSeconds - seconds) * 1000),
    ...(frame !== undefined && { aligned: true }),
  }
}

/*
 * Works out, without changing the document, what making or dissolving a compound clip would alter,
 * so that a caller can ask first. For making one, it finds the layers bound to the chosen ones and
 * compares those inside with those left outside, by track order and shared time. For dissolving
 * one, it looks for settings and keys on the clip itself, or on its linked audio, that would go
 * with it. Both ways read the live timeline.
 */
import { boundLayerIds } from '@/animation/drivers/dependencies'
import { actsOnAllBelow, isIn3D, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups, linkedAudioItemOf } from '@/document/core/linked-clips'
import { liveTimeline } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '../keys/evaluation-context'

/**
 * What a compound clip changes about its layers: other layers no longer lie between them, what acts on all below acts on
 * them alone, and they share no 3D scene with the others.
 */
export type CompoundChange = 'order' | 'below' | 'scene'

/** What is gone with a compound clip whose layers stay. */
export type CompoundLoss = 'look' | 'sound' | 'timing' | 'bonds'

/** Those that would lose a parent, a matte or a link, or whose loss the chosen ones would feel. */
export function layersBoundTo(itemIds: readonly string[]): string[] {
  const { items, keyframes } = liveTimeline()
  const chosen = takenAlong(items, itemIds)
  // Grows the list until a pass adds nothing: from a parent, the first pass adds its child, the
  // second finds no more and ends the loop. With linked selection off nothing here removes
  // duplicates, so this relies on `boundLayerIds` leaving out the ids it was given.
  let all = chosen
  // The linked companions of a bound layer may be bound to others.
  for (let known = 0; known < all.length; ) {
    known = all.length
    all = takenAlong(items, [...all, ...boundLayerIds(items, keyframes, all)])
  }
  const chosenIds = new Set(chosen)
  // Linked companions of the chosen layers count as chosen, so they are not reported as bound.
  return all.filter((id) => !chosenIds.has(id))
}

export function changesInCompoundClip(itemIds: readonly string[]): CompoundChange[] {
  const { items, tracks } = liveTimeline()
  const ids = new Set(takenAlong(items, itemIds))
  const layers = items.filter((item) => item.type !== 'audio')
  const inside = layers.filter(({ id }) => ids.has(id))
  const outside = layers.filter(({ id }) => !ids.has(id))
  const orders = new Map(tracks.map(({ id, order }) => [id, order]))
  const orderOf = ({ trackId }: TimelineItem) => orders.get(trackId) ?? 0
  // A higher order lies further down, so the greatest one belongs to the lowest layer inside. With
  // nothing inside this is -Infinity, and no change is reported.
  const lowest = Math.max(...inside.map(orderOf))
  const isAnyBelow = (item: TimelineItem) =>
    outside.some((other) => meets(item, other) && orderOf(other) > orderOf(item))
  // Layers blend through a compound clip unless something in it needs its picture whole.
  const isCollapsible = !inside.some((item) => actsOnAllBelow(item) || item.threeD)
  // Layers inside on orders 2 and 4 with an outside one on 3 give 'order', if that one shares time
  // with the upper layer; an outside one on 5 does not, as it stays below both.
  const changes: Record<CompoundChange, boolean> = {
    order: inside.some((item) =>
      outside.some(
        (other) => meets(item, other) && orderOf(other) > orderOf(item) && orderOf(other) < lowest,
      ),
    ),
    below: inside.some(
      (item) => (actsOnAllBelow(item) || (!isCollapsible && blends(item))) && isAnyBelow(item),
    ),
    scene: inside.some(
      (item) => isIn3D(item) && outside.some((other) => isIn3D(other) && meets(item, other)),
    ),
  }
  return (['order', 'below', 'scene'] as const).filter((change) => changes[change])
}

export function lostWithCompoundClip(itemId: string): CompoundLoss[] {
  const { items, keyframes } = liveTimeline()
  const clip = ItemsStore.getState().itemById.get(itemId)
  if (!clip) return []
  // A linked audio item belongs to the clip here: its lanes and sound settings are weighed
  // together with the clip's own.
  const sound = linkedAudioItemOf(items, clip)
  const lanes = new Set(
    [clip.id, sound?.id].flatMap((id) => {
      const container = KeyframesStore.getState().getKeyframesForItem(id ?? '')
      return [...(container?.properties ?? []), ...(container?.vectorProperties ?? [])].map(
        (lane) => lane.property,
      )
    }),
  )
  const isTimed = TIME_LANES.some((lane) => lanes.delete(lane))
  const isHeard = SOUND_LANES.some((lane) => lanes.delete(lane))
  // The time and sound lanes were deleted above before `lanes.size` is read, so a clip keyed on
  // volume alone does not count as having a look for it.
  const losses: Record<CompoundLoss, boolean> = {
    look: lanes.size > 0 || hasLook(clip),
    sound: isHeard || [clip, sound].some((item) => item && SOUND_FIELDS.some((field) => isSet(item[field]))),
    timing: isTimed || clip.isReversed === true,
    bonds: boundLayerIds(items, keyframes, [clip.id]).length > 0,
  }
  return (['look', 'sound', 'timing', 'bonds'] as const).filter((loss) => losses[loss])
}

const TIME_LANES = ['speedRamp', 'timeRemap']
const SOUND_LANES = ['volume', 'audioPan']
const SOUND_FIELDS = [
  'volume',
  'audioGainLeft',
  'audioGainRight',
  'audioPan',
  'audioFadeIn',
  'audioFadeOut',
  'audioPitchSemitones',
  'audioPitchCents',
  'audioEffects',
  'audioDucking',
  'audioEqEnabled',
] as const
const LOOK_FIELDS = [
  'effects',
  'masks',
  'trackMatte',
  'occlusion',
  'layerStyles',
  'cornerPin',
  'crop',
  'fadeIn',
  'fadeOut',
  'threeD',
  'motionBlur',
  'puppet',
  'rig',
  'trackFollow',
  'motionLayers',
  'motionModifiers',
  'hidden',
] as const

function hasLook(clip: TimelineItem): boolean {
  const { transform, compositionWidth, compositionHeight } = clip
  const { width, height } = openTimelineCanvas()
  const whole = { x: 0, y: 0, rotation: 0, opacity: 1, layerScale: 1, width, height, z: 0, skew: 0 }
  // A field that the transform leaves out counts as neutral, so a clip without a transform is
  // whole if its composition has the size of the canvas. An opacity of 0.5 is enough to make it
  // differ.
  const isWhole =
    compositionWidth === width &&
    compositionHeight === height &&
    !transform?.flipHorizontal &&
    !transform?.flipVertical &&
    Object.entries(whole).every(([field, value]) => (transform?.[field as 'x'] ?? value) === value)
  return blends(clip) || !isWhole || LOOK_FIELDS.some((field) => isSet(clip[field]))
}

/**
 * An empty list of effects or a fade of 0 is as good as none, while an object counts even when it
 * has no fields.
 */
function isSet(value: unknown): boolean {
  return Array.isArray(value) ? value.length > 0 : Boolean(value)
}

function takenAlong(items: readonly TimelineItem[], itemIds: readonly string[]): readonly string[] {
  return useTimelineStore.getState().linkedSelectionEnabled ? expandToLinkGroups(items, itemIds) : itemIds
}

/**
 * Ends are exclusive: a layer from 0 to 50 and one from 50 to 90 do not meet.
 */
function meets(a: TimelineItem, b: TimelineItem): boolean {
  return a.from < itemEnd(b) && b.from < itemEnd(a)
}

function blends({ blendMode = 'normal' }: TimelineItem): boolean {
  return blendMode !== 'normal'
}

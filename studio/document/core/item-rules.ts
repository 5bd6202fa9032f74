/*
 * Answers questions about timeline items and builds patches or new items from them, without
 * changing the given ones in place. A span holds its first frame and ends before `itemEnd`, and
 * the overlap, neighbour and caption rules all count on that. Functions that may find nothing to
 * change hand back the same object, because `itemChanges` and `keepList` tell changes by identity.
 * `remapItemReferences` is the one place where the references listed there are followed, and
 * `referencedItemIds` runs it only to learn which ids are asked for.
 */
import { firstPlace } from '@/base/binary-search'
import type {
  EffectEntry,
  FilmClip,
  GraphicSceneInputs,
  ItemChanges,
  ItemTransform,
  ItemType,
  TimelineItem,
} from '../records'
import { getGpuEffect } from './effect-registry'
import { type ItemPatch, patchItem } from './item-patch'
import { patchRecord } from './patch-record'
import { timelineFramesToSourceFrames } from './source-window'

interface FrameSize {
  width: number
  height: number
}

interface ItemSpan {
  id: string
  from: number
  durationInFrames: number
}

/** px. A stroke that is on can be seen. */
const MIN_STROKE_WIDTH = 1

const SOURCE_FIELDS = ['sourceStart', 'sourceEnd', 'sourceDuration'] as const

/** What they play begins somewhere, also where a stored item does not tell. */
const CLIP_TYPES: ReadonlySet<ItemType> = new Set(['video', 'audio', 'image', 'composition', 'lottie'])

/**
 * A record and not a list, so that the type check demands an entry for every `ItemType` and
 * `isItemType` cannot miss a new one.
 */
const ITEM_TYPES: Record<ItemType, true> = {
  video: true,
  audio: true,
  image: true,
  text: true,
  subtitle: true,
  shape: true,
  graphic: true,
  lottie: true,
  composition: true,
  adjustment: true,
  controller: true,
  model: true,
  camera: true,
  light: true,
}

export function isItemType(value: unknown): value is ItemType {
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as types.
  return typeof value === 'string' && Object.hasOwn(ITEM_TYPES, value)
}

/** The first frame after it. */
export function itemEnd(item: Pick<TimelineItem, 'from' | 'durationInFrames'>): number {
  return item.from + item.durationInFrames
}

/** What it plays, if anything: layers with the same medium open it once. */
export function mediumOf({ compositionId, mediaId, src }: TimelineItem): string | undefined {
  // A nested composition comes before a media id, and `src` counts only when both are missing.
  return compositionId ?? mediaId ?? src
}

/** Whether the item is there at a frame of its timeline. */
export function coversFrame(item: Pick<TimelineItem, 'from' | 'durationInFrames'>, frame: number): boolean {
  // An item from 10 with 5 frames covers 10 to 14; at 15 the next one may begin.
  return frame >= item.from && frame < itemEnd(item)
}

/** The first of a track's items, in order, that lies in the span. */
export function firstOverlap(
  items: readonly TimelineItem[],
  from: number,
  end: number,
): TimelineItem | undefined {
  // The search needs items whose ends rise through the list. It finds the first that ends after
  // `from`; if that one starts at or after `end`, so do the later ones. With items 0 to 10 and 20
  // to 30, the span 10 to 20 finds the second, which starts too late, so nothing overlaps.
  const item = items[firstPlace(items.length, (at) => itemEnd(items[at]!) > from)]
  return item && item.from < end ? item : undefined
}

/** What differs by identity. */
export function itemChanges(before: readonly TimelineItem[], after: readonly TimelineItem[]): ItemChanges {
  const changes: ItemChanges = { changed: [], added: [], removed: [] }
  if (before === after) return changes
  const earlier = new Map(before.map((item) => [item.id, item]))
  for (const item of after) {
    const previous = earlier.get(item.id)
    // Each item met is taken out of the map, so what is left after the loop was removed.
    earlier.delete(item.id)
    if (!previous) changes.added.push(item.id)
    else if (previous !== item) changes.changed.push(item.id)
  }
  changes.removed.push(...earlier.keys())
  return changes
}

export function changedItemIds(before: readonly TimelineItem[], after: readonly TimelineItem[]): string[] {
  const { changed, added, removed } = itemChanges(before, after)
  // The order is fixed: first changed, then added, then removed.
  return [...changed, ...added, ...removed]
}

/** Cameras, lights and models stand in the scene without the 3D switch. */
export function is3DByType({ type }: Pick<TimelineItem, 'type'>): boolean {
  return type === 'camera' || type === 'light' || type === 'model'
}

export function isIn3D(item: Pick<TimelineItem, 'type' | 'threeD'>): boolean {
  return item.threeD === true || is3DByType(item)
}

/** What lies below it is part of its picture, down to the bottom of its timeline. */
export function actsOnAllBelow({ type, scene, layerStyles }: TimelineItem): boolean {
  // The two layer styles count as soon as they are set, whatever their value.
  return (
    type === 'adjustment' ||
    scene?.backgroundInput === 'composition' ||
    layerStyles?.backgroundBlur !== undefined ||
    layerStyles?.knockout !== undefined
  )
}

export function isGroupController(item: TimelineItem): boolean {
  return item.type === 'controller' && item.controllerKind === 'group'
}

/** The nearest group controller that the item hangs on, through any parents between. */
export function enclosingGroup(
  item: TimelineItem,
  itemById: ReadonlyMap<string, TimelineItem>,
  accepts: (group: TimelineItem) => boolean = () => true,
): TimelineItem | undefined {
  // Holds the item and the parents passed so far. In a loop, where A hangs on B and B on A, the
  // walk stops when A comes up again.
  const met = new Set([item.id])
  let parent = itemById.get(item.transformParent?.parentItemId ?? '')
  while (parent && !met.has(parent.id)) {
    // A group that `accepts` turns down does not end the walk, so a group further out can still be
    // found.
    if (isGroupController(parent) && accepts(parent)) return parent
    met.add(parent.id)
    parent = itemById.get(parent.transformParent?.parentItemId ?? '')
  }
  return undefined
}

/** Ids of the layers that hang on a group controller. */
export function groupMembership(items: readonly TimelineItem[]): Set<string> {
  const itemById = new Map(items.map((item) => [item.id, item]))
  // A group that hangs on another group is a member too; an outermost one is not.
  return new Set(items.filter((item) => enclosingGroup(item, itemById)).map((item) => item.id))
}

/** Tidies an item as it enters the store; the same one when nothing is amiss. */
export function normalizeTimelineItem(item: TimelineItem): TimelineItem {
  // These two are worked out for each item, also when they are in order. `patchItem` then finds
  // equal values and returns the same item. A start of -5 becomes 0 and a length of 0.2 becomes 1.
  const patch: ItemPatch = {
    from: Math.max(0, wholeFrame(item.from)),
    durationInFrames: Math.max(1, wholeFrame(item.durationInFrames)),
  }
  // A stroke that is off keeps its width, even 0.
  if (item.strokeEnabled && typeof item.strokeWidth === 'number') {
    patch.strokeWidth = Math.max(MIN_STROKE_WIDTH, item.strokeWidth)
  }
  // A graphic keeps its source fields as stored, fractions included.
  if (item.type !== 'graphic') {
    for (const field of SOURCE_FIELDS) {
      const frames = item[field]
      if (frames !== undefined) patch[field] = Math.max(0, wholeFrame(frames))
    }
    // Other types get a start only where a `sourceEnd` gives it a meaning, so a plain text gains
    // no source field. `trimStart` is used when there is one, else 0.
    if (item.sourceStart === undefined && (item.sourceEnd !== undefined || CLIP_TYPES.has(item.type))) {
      patch.sourceStart = Math.max(0, wholeFrame(item.trimStart ?? 0))
    }
  }
  return patchItem(item, patch)
}

/** For a new place, length or speed, with `sourceEnd` where the clip lacks one. */
export function itemTimingPatch(
  item: TimelineItem,
  from: number,
  durationInFrames: number,
  speed: number,
  fps: number,
): Pick<TimelineItem, 'id' | 'from' | 'durationInFrames'> & { speed: number; sourceEnd?: number } {
  const patch = { id: item.id, from, durationInFrames, speed }
  const plays = item.type === 'video' || item.type === 'audio' || item.type === 'composition'
  // A stored `sourceEnd` is neither replaced nor repeated in the patch, also when the length or
  // speed is new.
  if (!plays || item.sourceEnd !== undefined) return patch
  // Without a rate of its own the source is taken to run at the timeline's rate.
  const span = timelineFramesToSourceFrames(durationInFrames, speed, item.sourceFps ?? fps, fps)
  // Start 10 and 40 frames at speed 2, with equal rates, give 10 + 80 = 90.
  return { ...patch, sourceEnd: (item.sourceStart ?? 0) + Math.round(span) }
}

/**
 * A neighbour touches the item with no frame between. One that stands further off is null here and
 * shows only in the gap.
 */
interface ItemNeighbours {
  leftNeighbor: TimelineItem | null
  rightNeighbor: TimelineItem | null
  /** Changes only with a neighbour. */
  neighborKey: string
  /**
   * Counted from the last end at or before the item's start, or from frame 0 when there is none.
   */
  gapBeforeFrames: number
  dragNeighborIds: { leftId: string | null; rightId: string | null }
}

/** By item id. */
export type NeighbourIndex = ReadonlyMap<string, ItemNeighbours>

/** Who touches whom on one track. */
export function buildNeighbourIndex(trackItems: readonly TimelineItem[]): NeighbourIndex {
  const byStart = new Map<number, TimelineItem>()
  const byEnd = new Map<number, TimelineItem>()
  for (const item of trackItems) {
    // Of items with the same start the first in the list is kept, of those with the same end the
    // last.
    if (!byStart.has(item.from)) byStart.set(item.from, item)
    byEnd.set(itemEnd(item), item)
  }
  const ends = [...byEnd.keys()].sort((a, b) => a - b)
  const index = new Map<string, ItemNeighbours>()
  // How many ends lie at or before the current start. It only moves forward, which is right
  // because both the ends and the items are visited in rising order.
  let passed = 0
  for (const item of [...trackItems].sort((a, b) => a.from - b.from)) {
    while (passed < ends.length && ends[passed]! <= item.from) passed++
    const leftNeighbor = byEnd.get(item.from) ?? null
    const rightNeighbor = byStart.get(itemEnd(item)) ?? null
    const leftId = leftNeighbor?.id ?? null
    const rightId = rightNeighbor?.id ?? null
    // With ends at 10, 20 and 40, an item that starts at 30 has passed two of them, so its gap is
    // 30 - 20 = 10.
    index.set(item.id, {
      leftNeighbor,
      rightNeighbor,
      neighborKey: `${leftId ?? ''}|${rightId ?? ''}`,
      gapBeforeFrames: item.from - (ends[passed - 1] ?? 0),
      dragNeighborIds: { leftId, rightId },
    })
  }
  return index
}

/** The clip whose speech a text or caption item shows. */
export function transcriptClipIdOf(item: TimelineItem): string | undefined {
  if (item.type === 'text') return item.captionSource?.clipId
  if (item.type === 'subtitle' && item.source.type === 'transcript') return item.source.clipId
  return undefined
}

type OwnedTextPatch = { id: string; hidden: true } | ItemSpan

/** How captions and transcript texts show while their clips are dragged: shortened, or hidden outside. */
export function fitOwnedTextToClips(
  items: readonly TimelineItem[],
  changedClips: readonly ItemSpan[],
): OwnedTextPatch[] {
  // A clip without length is left out, so its texts get no patch instead of being hidden.
  const spanByClip = new Map(
    changedClips.filter((clip) => clip.durationInFrames > 0).map((clip) => [clip.id, clip]),
  )
  return items.flatMap((item): OwnedTextPatch[] => {
    const clip = spanByClip.get(transcriptClipIdOf(item) ?? '')
    if (!clip) return []
    // The part that text and clip share. A text from 0 to 100 and a clip from 20 to 70 give 20
    // with 50 frames; a clip that starts at 100 leaves 0 frames, and the text is hidden.
    const from = Math.max(item.from, clip.from)
    const durationInFrames = Math.min(itemEnd(item), itemEnd(clip)) - from
    if (durationInFrames <= 0) return [{ id: item.id, hidden: true }]
    const isSame = from === item.from && durationInFrames === item.durationInFrames
    return isSame ? [] : [{ id: item.id, from, durationInFrames }]
  })
}

/**
 * A video that has only a `src` and no `mediaId` does not pass.
 */
export function isFilmClip(item: TimelineItem): item is FilmClip {
  return item.type === 'video' && Boolean(item.mediaId)
}

/**
 * Asks for `get` alone, so that a caller can pass an object that merely listens, as
 * `referencedItemIds` does.
 */
export type IdLookup = Pick<ReadonlyMap<string, string>, 'get'>

/** The ids of all items that it names, whatever for. */
export function referencedItemIds(item: TimelineItem): Set<string> {
  const named = new Set<string>()
  // The lookup notes each id and answers undefined, so nothing is remapped and the result can be
  // dropped. A reference added to `remapItemReferences` is therefore found here as well.
  remapItemReferences(item, { get: (id) => void named.add(id) })
  return named
}

/** The copy with its references to copied items led to the copies; those to other items stay. */
export function remapItemReferences(item: TimelineItem, idMap: IdLookup): TimelineItem {
  const follow = <Field extends string, Bond extends { [Name in Field]?: string }>(
    bond: Bond,
    field: Field,
  ): Bond => {
    const copyId = bond[field] && idMap.get(bond[field])
    // When the field is missing or its id is not in the map, the same bond goes back, so
    // `patchItem` sees no change.
    return copyId ? { ...bond, [field]: copyId } : bond
  }
  // Most clips have none of them.
  const patch: ItemPatch = {}
  if (item.occlusion) patch.occlusion = follow(item.occlusion, 'sourceId')
  if (item.trackMatte) patch.trackMatte = follow(item.trackMatte, 'itemId')
  if (item.trackFollow) patch.trackFollow = follow(item.trackFollow, 'clipId')
  if (item.htmlPaint) patch.htmlPaint = follow(item.htmlPaint, 'itemId')
  if (item.type === 'text' && item.captionSource) {
    patch.captionSource = follow(item.captionSource, 'clipId')
  }
  // A source without a `clipId` passes through as it is.
  if (item.type === 'subtitle') patch.source = follow(item.source, 'clipId')
  if (item.type === 'graphic' && item.captionLook) patch.captionLook = follow(item.captionLook, 'captionId')
  if (item.type === 'model' && item.model?.materials) {
    const stored = item.model.materials
    const materials = Object.entries(stored).map(([name, surface]) => {
      const baseColorFrom = surface.baseColorFrom && idMap.get(surface.baseColorFrom)
      return [name, baseColorFrom ? { ...surface, baseColorFrom } : surface] as const
    })
    // The list of materials is built anew each time, so the model is patched only when a surface
    // really became another object. Without this test the item would look changed on every call.
    if (materials.some(([name, surface]) => surface !== stored[name])) {
      patch.model = { ...item.model, materials: Object.fromEntries(materials) }
    }
  }
  if (item.sceneInputs) patch.sceneInputs = remapSceneInputs(item.sceneInputs, idMap)
  if (item.effects) patch.effects = keepList(item.effects, (entry) => remapEffectLayers(entry, idMap))
  return patchItem(item, patch)
}

/** The picture's own size; null where the item has none. */
export function getItemIntrinsicSize(
  item: TimelineItem,
  media?: { width?: number; height?: number },
): FrameSize | null {
  switch (item.type) {
    case 'graphic':
      return sizeOf(item.scene.width, item.scene.height)
    case 'composition':
      return sizeOf(item.compositionWidth, item.compositionHeight)
    case 'video':
    case 'image':
    case 'lottie':
      // The size stored on the item comes first. The medium's size replaces it as a pair when
      // either side is missing or 0, so width and height never come from different sources.
      return sizeOf(item.sourceWidth, item.sourceHeight) ?? sizeOf(media?.width, media?.height)
    default:
      return null
  }
}

/** The item's own transform with every default filled in, its picture fitted into the canvas. */
export function defaultFitTransform(
  item: Pick<TimelineItem, 'transform'>,
  canvas: FrameSize,
  intrinsicSize?: FrameSize | null,
): ItemTransform & { anchorX: number; anchorY: number } {
  // Without a size of its own the picture is as large as the canvas, and the scale becomes 1.
  const picture = intrinsicSize ?? canvas
  // The smaller ratio keeps the whole picture inside: 3840 by 1080 in a canvas of 1920 by 1080
  // gives the lesser of 0.5 and 1, so 1920 by 540.
  const scale = Math.min(canvas.width / picture.width, canvas.height / picture.height)
  const own = item.transform
  // Width and height fall back separately. An item that sets only its width keeps the fitted
  // height, and the proportions may change.
  const width = own?.width ?? picture.width * scale
  const height = own?.height ?? picture.height * scale
  // The item's own fields come first so that those without a default here are carried along. The
  // anchor defaults to the middle of the final size, not of the picture.
  return {
    ...own,
    x: own?.x ?? 0,
    y: own?.y ?? 0,
    width,
    height,
    anchorX: own?.anchorX ?? width / 2,
    anchorY: own?.anchorY ?? height / 2,
    rotation: own?.rotation ?? 0,
    layerScale: own?.layerScale ?? 1,
    skew: own?.skew ?? 0,
    skewAxis: own?.skewAxis ?? 0,
    opacity: own?.opacity ?? 1,
    cornerRadius: own?.cornerRadius ?? 0,
  }
}

/** Drawn from type, which scales with the layer. */
export function hasLetters({ type }: Pick<TimelineItem, 'type'>): boolean {
  return type === 'text' || type === 'subtitle'
}

function remapSceneInputs(inputs: GraphicSceneInputs, idMap: IdLookup): GraphicSceneInputs {
  const next = { ...inputs }
  for (const name of ['words', 'matte', 'track'] as const) {
    const copyId = idMap.get(inputs[name]?.itemId ?? '')
    if (copyId) next[name] = { ...inputs[name], itemId: copyId }
  }
  const heardId = idMap.get(inputs.beats?.itemId ?? '')
  if (inputs.beats && heardId) next.beats = { ...inputs.beats, itemId: heardId }
  // `next` is a new object in any case; `patchRecord` gives back `inputs` itself when no field
  // differs.
  return patchRecord(inputs, next)
}

function remapEffectLayers(entry: EffectEntry, idMap: IdLookup): EffectEntry {
  const { params, gpuEffectType } = entry.effect
  // The registry tells which params hold item ids. An effect that is not registered has no specs
  // here, so its params stay as they are.
  const specs = getGpuEffect(gpuEffectType)?.params ?? {}
  const layers = Object.keys(specs).flatMap((key) => {
    // Only params of the type `layer` are looked up; a text that happens to equal an item id is
    // left alone.
    const copyId = specs[key]?.type === 'layer' && idMap.get(String(params[key]))
    return copyId ? [[key, copyId]] : []
  })
  if (layers.length === 0) return entry
  return { ...entry, effect: { ...entry.effect, params: { ...params, ...Object.fromEntries(layers) } } }
}

/** The same list when no entry changes. */
export function keepList<T>(list: T[], change: (entry: T) => T): T[] {
  // `map` always makes a new array, so the entries decide: when each is the same object as before,
  // the old list is returned.
  const next = list.map(change)
  return next.every((entry, at) => entry === list[at]) ? list : next
}

function sizeOf(width: number | undefined, height: number | undefined): FrameSize | null {
  // One missing or zero side makes the whole size null, which keeps a zero divisor out of the
  // scale in `defaultFitTransform`.
  return width && height ? { width, height } : null
}

export function wholeFrame(frame: number): number {
  // `|| 0` turns NaN into 0, and also the -0 that `Math.round` gives for -0.4.
  return Math.round(frame) || 0
}

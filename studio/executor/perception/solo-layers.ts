/*
 * Finds layers on a timeline or inside its compound clips and makes reduced copies of the view to
 * render. findSoloLayers yields the path and ids that soloCopyAlongPath takes, and the spans that
 * checkSoloFrame tests a frame against. Isolating does not simply delete the other layers:
 * whatever the chosen ones depend on is kept, on tracks that are not soloed. The copies share
 * unchanged parts with the view they come from, which is never written to.
 */
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { renderDependencyIds } from '@/animation/drivers/dependencies'
import { lookUp } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { matteSourceIds, matteSourceItemAt } from '@/document/core/matte-sources'
import type { Composition, LiveTimeline, TimelineItem, Track } from '@/document/records'
import type { LayerEdges, ReviewTimeline } from '../records'
import { type NestedLayer, nestedLayerEntries } from './composition-instances'

/**
 * All layers of a scope lie in one place; an empty path means the open timeline itself.
 */
export interface SoloScope {
  /** The compound clips that hold the layers, from the open timeline inward. */
  path: string[]
  /** The layers to draw: those that hang on a chosen controller too. */
  ids: string[]
  /** The name of the innermost composition. */
  scope?: string
  /** Timeline frames, the end exclusive. */
  showing: [from: number, end: number][]
}

export interface SoloRefusal {
  refused: string
  /** Ids that exist nowhere. */
  missing?: string[]
}

/**
 * Added to the ids of tracks only. Layers keep their ids, so keyframes, parents and mattes still
 * find them.
 */
const SOLO_SUFFIX = ':solo'

/** Where layers lie, on the timeline or in one of its compound clips, and when they show. */
export function findSoloLayers(view: ReviewTimeline, ids: readonly string[]): SoloScope | SoloRefusal {
  const rootIds = new Set(view.items.map((item) => item.id))
  const outside = ids.filter((id) => !rootIds.has(id))
  const [firstOutside] = outside
  if (firstOutside === undefined) {
    const chosen = withControlledLayers(view.items, ids)
    return { ids: chosen, path: [], showing: spansOf(view.items, chosen) }
  }

  const entries = nestedLayerEntries(view.items, view.compositionById)
  // A composition placed twice lists its layers twice. A map keeps the last value set for a key,
  // so the entries go in backwards to let the first placement win.
  const firstEntries = new Map(entries.toReversed().map((entry) => [entry.item.id, entry]))
  const missing = outside.filter((id) => !firstEntries.has(id))
  if (missing.length > 0) {
    return { refused: `No layer ${missing.join(', ')} on this timeline or inside its precomps.`, missing }
  }
  // The first id that is not on the timeline sets the place; every other id must share it.
  const { composition, path } = lookUp(firstEntries, firstOutside).instance
  const place = path.join('/')
  // Root layers get an empty place, which can't equal the joined path of a nested layer, so a mix
  // of both is refused too.
  const placeOf = (id: string) => (rootIds.has(id) ? '' : lookUp(firstEntries, id).instance.path.join('/'))
  const stranger = ids.find((id) => placeOf(id) !== place)
  if (stranger !== undefined) {
    const tell = (id: string) => tellPlace(id, rootIds.has(id) ? undefined : firstEntries.get(id))
    return {
      refused: `${tell(firstOutside)} and ${tell(stranger)}: render the layers of one place at a time, or render precomp layer ${path[0]} whole.`,
    }
  }
  const chosen = withControlledLayers(composition.items, ids)
  // Spans come from the placed entries and not from composition.items, whose frames count from the
  // start of the composition.
  const placements = entries.map((entry) => entry.item)
  return { ids: chosen, path, scope: composition.name, showing: spansOf(placements, chosen) }
}

/** A refusal when none of the layers shows at the frame. */
export function checkSoloFrame({ showing, ids }: SoloScope, frame: number): string | null {
  // Without any span, as for audio alone, there is nothing to test the frame against and it
  // passes.
  if (showing.length === 0 || showing.some(([from, end]) => frame >= from && frame < end)) return null
  const spans = showing.map(([from, end]) => `${from}–${end - 1}`).join(', ')
  return `${ids.join(', ')} ${ids.length === 1 ? 'does' : 'do'} not show at frame ${frame}: choose a frame in ${spans}.`
}

/** The timeline with only these layers drawn; those that they follow are still there to be evaluated. */
export function soloCopy(view: ReviewTimeline, ids: readonly string[], frame: number): ReviewTimeline {
  return { ...view, ...soloTimeline(view, ids, frame) }
}

/** The same for layers inside compound clips, which are drawn alone in turn. */
export function soloCopyAlongPath(
  view: ReviewTimeline,
  path: readonly string[],
  ids: readonly string[],
  frame: number,
): ReviewTimeline {
  const [outermost] = path
  if (outermost === undefined) return soloCopy(view, ids, frame)
  // A new map, so that replacing compositions below leaves the one in the view untouched.
  const compositionById = new Map(view.compositionById)
  let items = view.items
  let localFrame = frame
  for (const [depth, layerId] of path.entries()) {
    const layer = items.find((item) => item.id === layerId)
    const composition = view.compositionById.get(layer?.compositionId ?? '')
    // If the path no longer fits the view, the descent stops and the compositions from here inward
    // stay as they were.
    if (!layer || !composition) break
    // Each composition on the way shows only the next compound clip; the last one shows the chosen
    // layers.
    const next = path[depth + 1]
    // From the frames of the parent to those of the composition: for a clip at 20 that starts 10
    // frames into its source, frame 30 becomes 30 - (20 - 10) = 20. Dependencies and mattes inside
    // are looked up at this local frame.
    localFrame -= layer.from - (layer.sourceStart ?? 0)
    const solo = soloTimeline(timelineOf(composition), next === undefined ? ids : [next], localFrame)
    compositionById.set(composition.id, { ...composition, ...solo })
    items = composition.items
  }
  return { ...soloCopy(view, [outermost], frame), compositionById }
}

/** Wherever these layers lie, in compound clips too. */
export function withoutLayers(view: ReviewTimeline, ids: readonly string[]): ReviewTimeline {
  const dropped = new Set(ids)
  return keepLayers(view, (items) => items.filter((item) => !dropped.has(item.id)))
}

/** What lies behind the words. Texts that serve as mattes stay, as the layers that they cut out do. */
export function withoutTextLayers(view: ReviewTimeline): ReviewTimeline {
  return keepLayers(view, (items) => {
    // Asked anew for each timeline, since keepLayers calls this with the layers of one timeline or
    // composition at a time.
    const mattes = matteSourceIds(items)
    return items.filter(({ id, type }) => (type !== 'text' && type !== 'subtitle') || mattes.has(id))
  })
}

/** The bounds of the pixels that are not fully transparent. */
export function drawnBounds({ data, width, height }: ImageData): LayerEdges | null {
  // Starts inside out, so the first drawn pixel sets all four edges; right stays -1 if there is
  // none.
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (data[(y * width + x) * 4 + 3] === 0) continue
      if (x < left) left = x
      if (x > right) right = x
      if (y < top) top = y
      // Rows run downward, so the latest one with a drawn pixel is the lowest and needs no
      // comparison.
      bottom = y
    }
  }
  return right < 0 ? null : { left, top, width: right - left + 1, height: bottom - top + 1 }
}

function soloTimeline(
  { tracks, items, keyframes, transitions }: LiveTimeline,
  ids: readonly string[],
  frame: number,
): LiveTimeline {
  const chosen = new Set(ids)
  // Only mattes of chosen layers count, and the source is resolved at the given frame. A layer
  // without one adds nothing.
  const mattes = items.flatMap((item) => {
    const sourceId = chosen.has(item.id) ? item.trackMatte?.itemId : undefined
    return (sourceId && matteSourceItemAt(items, sourceId, frame)?.id) || []
  })
  const drawn = [...ids, ...mattes]
  // The matte sources are passed along with the ids, so what a matte itself follows is kept as
  // well.
  const kept = new Set([...drawn, ...renderDependencyIds(items, keyframes, drawn, frame, tracks)])
  const soloTracks = new Set(items.filter((item) => chosen.has(item.id)).map((item) => item.trackId))
  return {
    tracks: tracks.flatMap((track) => {
      // Clears the solo switch on the original tracks, or a track that was already soloed would be
      // drawn too. The added track follows its original directly, which keeps the stacking order.
      const plain: Track = { ...track, solo: false }
      return soloTracks.has(track.id) ? [plain, soloTrackOf(track)] : [plain]
    }),
    items: items
      .filter((item) => kept.has(item.id))
      .map((item) => (chosen.has(item.id) ? { ...item, trackId: item.trackId + SOLO_SUFFIX } : item)),
    keyframes: keyframes.filter((container) => kept.has(container.itemId)),
    transitions: transitions.filter(
      ({ leftClipId, rightClipId }) => chosen.has(leftClipId) && chosen.has(rightClipId),
    ),
  }
}

function keepLayers(
  view: ReviewTimeline,
  keep: (items: readonly TimelineItem[]) => TimelineItem[],
): ReviewTimeline {
  // Keyframes of dropped layers go with them, and a transition stays only if both of its clips do.
  const keepIn = (timeline: LiveTimeline): LiveTimeline => {
    const items = keep(timeline.items)
    const kept = new Set(items.map((item) => item.id))
    return {
      tracks: timeline.tracks,
      items,
      keyframes: timeline.keyframes.filter(({ itemId }) => kept.has(itemId)),
      transitions: timeline.transitions.filter(
        ({ leftClipId, rightClipId }) => kept.has(leftClipId) && kept.has(rightClipId),
      ),
    }
  }
  // Every composition is filtered, not only those in use, as the same layers must be gone at any
  // depth.
  const compositions = [...view.compositionById].map(
    ([id, composition]) => [id, { ...composition, ...keepIn(timelineOf(composition)) }] as const,
  )
  return { ...view, ...keepIn(view), compositionById: new Map(compositions) }
}

function soloTrackOf(track: Track): Track {
  // Made visible and no guide, so a chosen layer is drawn even when its own track is hidden.
  return { ...track, id: track.id + SOLO_SUFFIX, solo: true, visible: true, guide: false, items: [] }
}

function timelineOf({ tracks, items, keyframes = [], transitions = [] }: Composition): LiveTimeline {
  return { tracks, items, keyframes, transitions }
}

/** A chosen controller draws nothing itself: it brings the layers that hang on it, through any parents between. */
function withControlledLayers(items: readonly TimelineItem[], ids: readonly string[]): string[] {
  const itemById = new Map(items.map((item) => [item.id, item]))
  const controllers = new Set(ids.filter((id) => itemById.get(id)?.type === 'controller'))
  // Without a controller the ids come back as given, in a new array; children of ordinary parents
  // are not added.
  if (controllers.size === 0) return [...ids]
  const hangsOnOne = (item: TimelineItem) => {
    // Parents can form a loop, so the walk ends at the first one it meets again.
    const met = new Set<string>()
    let parentId = item.transformParent?.parentItemId
    while (parentId && !met.has(parentId)) {
      if (controllers.has(parentId)) return true
      met.add(parentId)
      parentId = itemById.get(parentId)?.transformParent?.parentItemId
    }
    return false
  }
  // The chosen ids come first, then what hangs on them in the order of the timeline; the set drops
  // those that are in both.
  return [...new Set([...ids, ...items.filter(hangsOnOne).map((item) => item.id)])]
}

function spansOf(items: readonly TimelineItem[], ids: readonly string[]): [number, number][] {
  const chosen = new Set(ids)
  // Audio has no picture, so its time says nothing about when something can be seen.
  return items
    .filter((item) => chosen.has(item.id) && item.type !== 'audio')
    .map((item) => [item.from, itemEnd(item)])
}

function tellPlace(id: string, nested: NestedLayer | undefined): string {
  if (!nested) return `${id} is on the timeline`
  const { composition, path } = nested.instance
  // Names the innermost clip, the last of the path, while the advice in the refusal names the
  // outermost, which lies on the timeline.
  return `${id} is inside ${quoteOutside(composition.name)} (precomp layer ${path.at(-1)})`
}

/*
 * Writes the timeline as compact text: a header, two legends, notes on unusual tracks, then one
 * line for each layer of the requested page. Tracks are numbered from their order once, and the
 * notes and layer lines share those numbers. What depends on the whole timeline, such as the
 * handles and the active camera, is prepared before the first line is written, so paging doesn't
 * change it. The bounds come from a callback of the caller, which must answer for the same frame
 * as the request.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { cameraSchedule } from '@/animation/values/camera-schedule'
import { coversFrame } from '@/document/core/item-rules'
import type { Canvas, ItemKeyframes, TimelineItem, Track } from '@/document/records'
import { counterText } from '@/text/layout/counter'
import type { LayerBox } from '../records'
import { layerHandles } from './layer-handles'
import { driverFlags, keyframeFlag, layerFlags } from './snapshot-flags'

export interface SnapshotRequest {
  revision: number
  canvas: Pick<Canvas, 'width' | 'height' | 'fps'>
  durationFrames: number
  atFrame: number
  tracks: readonly Track[]
  items: readonly TimelineItem[]
  keyframes: readonly ItemKeyframes[]
  /** At `atFrame`. */
  boundsOf(item: TimelineItem): LayerBox | undefined
  offset?: number
  limit?: number
}

export interface TimelineSnapshotText {
  text: string
  /** Of all pages. */
  layerCount: number
  /**
   * How many layers this page holds, which can be fewer than the limit.
   */
  listed: number
  /**
   * The offset to ask for next, or null when no layers follow.
   */
  nextOffset: number | null
}

const COLUMNS_LEGEND =
  'id type "name" x,y wxh [from+dur] T# flags. x,y: centre offset px; from+dur omitted = whole timeline'

const FLAGS_LEGEND =
  'flags: r/sk/sa deg · o opacity%, off not showing · k keyframed (rot skew skewAx op w h rad) · fx effects · m masks · 3d · lt:d|s|p|a|e light · cs shadow · ext/pc3d solid/3D letters · b: blend · ^parent · tm:matte:a|l (alpha, luma; i inverted) · a agent-made · p protected · u: person-edited (keep) · R recipe (inspect_finishing) · L: auto-layout · C: constraints h,v (l r t b edge, c centre, s stretch, x scale, - auto) · ex/ln/bh expr/link/behaviour'

const MAX_NAME_LENGTH = 32

/**
 * Typed by the item's own type, so adding a kind of layer without a code fails to compile.
 */
const TYPE_CODES: Record<TimelineItem['type'], string> = {
  video: 'vid',
  audio: 'aud',
  image: 'img',
  text: 'txt',
  subtitle: 'sub',
  shape: 'shp',
  graphic: 'gfx',
  lottie: 'lot',
  composition: 'comp',
  adjustment: 'adj',
  controller: 'ctl',
  model: 'mdl',
  camera: 'cam',
  light: 'lgt',
}

/** The timeline as an agent reads it: one line a layer. */
export function timelineSnapshotText(request: SnapshotRequest): TimelineSnapshotText {
  const { revision, canvas, durationFrames, atFrame, tracks, items, offset = 0, limit = Infinity } = request
  const listed = items.slice(offset, offset + limit)
  const end = offset + listed.length
  // With 12 layers, offset 5 and limit 5 end at 10, which is the next offset; offset 10 ends at 12
  // and gives null. An offset past the end lists nothing and gives null as well.
  const nextOffset = end < items.length ? end : null

  const stack = tracks.toSorted((a, b) => a.order - b.order)
  // Numbers start at 1, so the track with the lowest order is T1, the top one named in the header.
  const trackNumbers = new Map(stack.map((track, index) => [track.id, index + 1]))
  const trackNotes = stack.flatMap((track, index) => trackNote(track, index + 1) ?? [])
  const lines = layerLines(request, trackNumbers)

  const header = [
    `rev ${revision}`,
    `${canvas.width}x${canvas.height} ${canvas.fps}fps`,
    `${durationFrames}f`,
    `${items.length} layers`,
    `${tracks.length} tracks (T1 top)`,
    `at frame ${atFrame}`,
  ]
  // The legends are repeated on each page, so a page can be read alone. The lines for tracks and
  // for further layers appear only when they have something to say.
  const text = [
    header.join(' · '),
    COLUMNS_LEGEND,
    FLAGS_LEGEND,
    ...(trackNotes.length > 0 ? [`tracks: ${trackNotes.join(' · ')}`] : []),
    ...listed.map(lines),
    ...(nextOffset === null ? [] : [`… ${items.length - nextOffset} more (offset ${nextOffset})`]),
  ].join('\n')
  return { text, layerCount: items.length, listed: listed.length, nextOffset }
}

/** Handles are made of the whole timeline, so that they are the same on every page. */
function layerLines(
  { items, tracks, keyframes, atFrame, durationFrames, boundsOf }: SnapshotRequest,
  trackNumbers: ReadonlyMap<string, number>,
): (item: TimelineItem) => string {
  const handles = layerHandles(items.map((item) => item.id))
  // A layer without a short handle goes by its full id; layerFlags gets the same lookup, so
  // references match the names that start the lines.
  const handleOf = (id: string) => handles.get(id) ?? id
  const keyframesById = new Map(keyframes.map((container) => [container.itemId, container]))
  const activeCamera = cameraSchedule(tracks, items)(atFrame)
  return (item) => {
    const name = cutText(displayName(item), MAX_NAME_LENGTH)
    const geometry = boundsOf(item)
    const isShowing = coversFrame(item, atFrame)
    // On a timeline of 60 frames, a layer from 0 lasting 60 or more omits its timing, while one
    // from 10 lasting 20 prints [10+20].
    const isWholeTimeline = item.from === 0 && item.durationInFrames >= durationFrames
    const container = keyframesById.get(item.id)
    // The tokens follow the order given in the column legend. JSON quoting escapes line breaks in
    // a name, which keeps each layer on one line. A layer without bounds, such as sound, gets no
    // position, transform flags or "off".
    return [
      handleOf(item.id),
      `${TYPE_CODES[item.type]}${item.id === activeCamera ? '*' : ''}`,
      ...(name ? [JSON.stringify(name)] : []),
      ...(geometry ? placeTokens(geometry) : []),
      ...(isWholeTimeline ? [] : [`[${item.from}+${item.durationInFrames}]`]),
      `T${trackNumbers.get(item.trackId) ?? '?'}`,
      ...(geometry ? transformFlags(geometry, isShowing) : []),
      ...(geometry && !isShowing ? ['off'] : []),
      ...keyframeFlag(container),
      ...layerFlags(item, handleOf),
      ...driverFlags(container),
    ].join(' ')
  }
}

function displayName(item: TimelineItem): string {
  if (item.type !== 'text') return item.label
  // A counter shows its counted text even when the layer has a label; other texts fall back to
  // their words when the label is empty.
  return item.textCounter ? counterText(item.textCounter) : item.label || item.text
}

function placeTokens({ x, y, width, height }: LayerBox): string[] {
  return [`${whole(x)},${whole(y)}`, `${whole(width)}x${whole(height)}`]
}

/** The opacity of a layer that doesn't show says nothing. */
function transformFlags({ rotation, skew, skewAxis, opacity }: LayerBox, isShowing: boolean): string[] {
  // Compared after rounding, so 0.996 counts as 100 and prints nothing, while 0.5 prints o50.
  const percent = whole(opacity * 100)
  return [
    ...degreesFlag('r', rotation),
    ...degreesFlag('sk', skew),
    ...degreesFlag('sa', skewAxis),
    ...(isShowing && percent !== 100 ? [`o${percent}`] : []),
  ]
}

function degreesFlag(flag: string, degrees: number): string[] {
  // Kept to a tenth of a degree: 5.04 prints as 5, and 0.04 rounds to 0 and is dropped.
  const rounded = Math.round(degrees * 10) / 10
  return rounded ? [`${flag}${rounded}`] : []
}

function trackNote(track: Track, number: number): string | undefined {
  // Only departures from a plain track are noted. Visibility must be exactly false, so a track
  // that doesn't state it isn't called hidden.
  const notes = [
    track.isGroup && 'group',
    track.kind === 'audio' && 'audio',
    track.solo && 'solo',
    track.visible === false && 'hidden',
    track.muted && 'muted',
    track.locked && 'locked',
    track.guide && 'guide',
  ].filter(Boolean)
  return notes.length > 0 ? `T${number} ${notes.join(' ')}` : undefined
}

/** Never a negative zero. */
function whole(value: number): number {
  // `Math.round(-0.4)` is -0, which is falsy and so becomes 0; NaN turns into 0 in the same way.
  return Math.round(value) || 0
}

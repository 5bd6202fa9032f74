import type { VideoKind } from '@quobrix/agent-core/records'
import { hasTimeKeys } from '@/animation/follow/clip-moments'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { createTurns } from '@/base/turns'
import { itemEnd } from '@/document/core/item-rules'
import { clipSourceSeconds, timelinePositionsOfSource } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import type { SourceRange } from '@/storage/records'
import { mergeSourceRanges } from '@/storage/workspace/source-ranges'
import type { FilmLight } from '../../media/film-light'
import { compositionInstances, nestedLayerEntries } from '../../perception/composition-instances'
import { canvasEdges, overlapArea } from '../../perception/layer-edges'
import { changingSpans, type FrameSpan, mergeSpans } from '../../perception/layer-motion'
import type { ReviewTimeline } from '../../records'
import { collectSpans, keyedWindows, type SpansOf } from '../motion/activity'
import { motionTracksOf } from '../motion/key-moves'
import { isDriven, layerBoxAt, movesByItself } from '../motion/motion-timeline'
import { emptySpans, gapsBetween, stillLimits } from '../motion/timing-problems'
import { FLASH_CHANGE, LONGEST_PULSE_SECONDS } from './picture-checks'

/** Looks at every picture of a stretch of footage; null where it can't be decoded. */
export type WatchFilm = (mediaId: string, range: SourceRange) => Promise<FilmLight | null>

export interface FilmPlan {
  /** All frames in which the picture may flash, stand still or be empty. */
  frames: Set<number>
  /** Where footage plays or a layer moves. */
  moving: FrameSpan[]
  /** What may flash, but would take too long to draw. */
  unseen: FrameSpan[]
}

type SeenFootage = Record<'jumps' | 'pulses' | 'moves' | 'plain', SourceRange[]>

const MAX_DRAWN_FRAMES = 9000
/** Decoding so much more takes no longer than beginning anew. */
const SEEK_SECONDS = 5
/** Grey levels: half a flash, as a grade may make more of it. */
const SUSPECT_CHANGE = 0.5 * FLASH_CHANGE * 255
const LEAST_CHANGE = 0.05
const PLAIN_RANGE = 3
/** A shorter rest is part of a move. */
const REST_SECONDS = 0.5
/** A longer change can't flash. */
const QUICK_SECONDS = 1

/** Films that are decoded side by side. */
const WATCHED_AT_ONCE = 4

const log = createLogger('LongFilm')

/** Where a film that isn't drawn frame by frame needs a close look: footage is decoded alone. */
export async function planLongFilm(
  view: ReviewTimeline,
  end: number,
  kind: VideoKind | undefined,
  watch: WatchFilm,
): Promise<FilmPlan> {
  const footage = await watchFootage(view, watch)
  /** What was seen of footage; of what else plays by itself, nobody knows more than that. */
  const seen =
    (what: keyof SeenFootage): SpansOf =>
    (item, keyframes, { fps }) => {
      const known = item.mediaId === undefined ? undefined : footage.get(item.mediaId)
      const isPlain = item.type === 'video' && !isDriven(item, keyframes) && !hasTimeKeys(item, keyframes)
      if (known && isPlain) return placedSpans(known[what], item, fps)
      return movesByItself(item, keyframes) ? [[item.from, itemEnd(item)]] : []
    }
  const collect = (spansOf: SpansOf) => mergeSpans(collectSpans(view, spansOf, { guides: false }))

  const moving = collect((item, keyframes, inner) =>
    item.type === 'audio'
      ? []
      : [...cutsOf(item), ...seen('moves')(item, keyframes, inner), ...keyedWindows(item, keyframes, inner)],
  )
  const still = gapsBetween(moving, end).filter(
    ([from, to]) => to - from > stillLimits(kind).deadAir * view.fps,
  )
  const plain = collect((...layer) => (layer[0].type === 'video' ? seen('plain')(...layer) : []))
  const frames = new Set<number>()
  const add = (from: number, to: number) => {
    for (let frame = Math.max(0, from); frame <= Math.min(end - 1, to); frame++) frames.add(frame)
  }
  for (const [from, to] of [...still, ...plain, ...emptySpans(view, end)]) {
    add(Math.ceil(from) - 1, Math.ceil(from) + 1)
    add(Math.floor(to) - 2, Math.floor(to) + 1)
  }
  const flashing: SpansOf = (item, keyframes, inner) => {
    if (item.type === 'audio' || item.type === 'subtitle' || !isLarge(item, inner)) return []
    const jumps = seen('jumps')(item, keyframes, inner)
    return [
      ...seen('pulses')(item, keyframes, inner),
      ...jumps.flatMap((jump) => sliversAt(jump, item, inner.fps)),
      ...quickChanges(item, keyframes, inner),
    ]
  }
  const pulses = [...collect(flashing), ...shortShots(view)]
  const unseen: FrameSpan[] = []
  for (const [from, to] of pulses.sort((a, b) => a[1] - a[0] - (b[1] - b[0]))) {
    const until = Math.min(to, from + MAX_DRAWN_FRAMES - frames.size)
    if (until < to) unseen.push([Math.max(from, until), to])
    if (until >= from) add(Math.floor(from) - 2, Math.ceil(until) + 2)
  }
  return { frames, moving, unseen: mergeSpans(unseen) }
}

async function watchFootage(view: ReviewTimeline, watch: WatchFilm): Promise<Map<string, SeenFootage>> {
  const footage = new Map<string, SeenFootage>()
  const inTurn = createTurns(WATCHED_AT_ONCE)
  const watchMedium = async (mediaId: string, ranges: readonly SourceRange[]) => {
    try {
      const lights: FilmLight[] = []
      for (const range of ranges) {
        const light = await watch(mediaId, range)
        if (light) lights.push(light)
      }
      if (lights.length < ranges.length) return
      footage.set(mediaId, {
        jumps: lights.flatMap(jumpsIn),
        pulses: lights.flatMap(pulsesIn),
        moves: lights.flatMap(movesIn),
        plain: lights.flatMap(plainIn),
      })
    } catch (error) {
      if (isAbortError(error)) throw error
      log.warn('Footage could not be watched, so its clips are drawn', { mediaId, error })
    }
  }
  await Promise.all(Array.from(playedFootage(view), (film) => inTurn(() => watchMedium(...film))))
  return footage
}

/** The stretches of each film that the clips play; those that lie near each other are read as one. */
function playedFootage(view: ReviewTimeline): Map<string, SourceRange[]> {
  const instances = compositionInstances(view.items, view.compositionById)
  const timelines = [view, ...new Set(instances.map(({ composition }) => composition))]
  const played = new Map<string, SourceRange[]>()
  for (const { items, fps } of timelines) {
    for (const item of items) {
      if (item.type !== 'video' || item.hidden || !item.mediaId) continue
      const { start, end } = clipSourceSeconds(item, fps)
      played.set(item.mediaId, [...(played.get(item.mediaId) ?? []), { start, end: end + SEEK_SECONDS }])
    }
  }
  return new Map(
    Array.from(played, ([mediaId, ranges]) => [
      mediaId,
      mergeSourceRanges(ranges).map(({ start, end }) => ({ start, end: end - SEEK_SECONDS })),
    ]),
  )
}

/** Where a clip shows stretches of its source. */
function placedSpans(ranges: readonly SourceRange[], item: TimelineItem, fps: number): FrameSpan[] {
  const at = timelinePositionsOfSource(item, fps)
  return ranges
    .map(({ start, end }): FrameSpan => {
      const [from, to] = [at(start), at(end)]
      return [Math.max(item.from, Math.min(from, to)), Math.min(itemEnd(item), Math.max(from, to))]
    })
    .filter(([from, to]) => to >= from)
}

/** What a jump leaves of a clip beside its edge, where that is short enough to flash. */
function sliversAt([jump]: FrameSpan, item: TimelineItem, fps: number): FrameSpan[] {
  const slivers: FrameSpan[] = [
    [item.from, jump],
    [jump, itemEnd(item)],
  ]
  return slivers.filter(([from, to]) => to > from && to - from <= LONGEST_PULSE_SECONDS * fps)
}

function jumpsIn({ times, luma }: FilmLight): SourceRange[] {
  return Array.from(times).flatMap((start, at) =>
    at > 0 && Math.abs(luma[at]! - luma[at - 1]!) >= SUSPECT_CHANGE ? [{ start, end: start }] : [],
  )
}

/** Where the light jumps and soon comes back. */
function pulsesIn({ times, luma }: FilmLight): SourceRange[] {
  const pulses: SourceRange[] = []
  for (let at = 1; at < times.length; at++) {
    const step = luma[at]! - luma[at - 1]!
    if (Math.abs(step) < SUSPECT_CHANGE) continue
    for (let next = at + 1; next < times.length; next++) {
      if (times[next]! - times[at]! > LONGEST_PULSE_SECONDS) break
      if ((luma[at]! - luma[next]!) * Math.sign(step) < SUSPECT_CHANGE) continue
      pulses.push({ start: times[at]!, end: times[next]! })
      break
    }
  }
  return pulses
}

function movesIn({ times, change }: FilmLight): SourceRange[] {
  return runsOf(times, (at) => change[at]! >= LEAST_CHANGE, REST_SECONDS)
}

function plainIn({ times, range }: FilmLight): SourceRange[] {
  return runsOf(times, (at) => range[at]! <= PLAIN_RANGE)
}

/** Each with the time of the picture after it; those that lie near each other are one. */
function runsOf(times: Float64Array, passes: (at: number) => boolean, joined = 0): SourceRange[] {
  const runs: SourceRange[] = []
  for (const [at, start] of times.entries()) {
    if (!passes(at)) continue
    const end = times[at + 1] ?? start
    const last = runs.at(-1)
    if (last && start - last.end <= joined) last.end = end
    else runs.push({ start, end })
  }
  return runs
}

function cutsOf(item: TimelineItem): FrameSpan[] {
  return [item.from, itemEnd(item)].map((edge) => [edge, edge + 1])
}

const quickChanges: SpansOf = (item, keyframes, { fps }) =>
  motionTracksOf(keyframes)
    .flatMap((track) => changingSpans(track.keyframes))
    .filter(([from, to]) => to - from < QUICK_SECONDS * fps)
    .map(([from, to]) => [item.from + from, item.from + to])

/** Enough to light up the picture. */
function isLarge(item: TimelineItem, view: ReviewTimeline): boolean {
  if (item.type === 'adjustment') return true
  const middle = item.from + Math.floor(item.durationInFrames / 2)
  const covered = overlapArea(layerBoxAt(item, middle, view), canvasEdges(view))
  return covered >= FLASH_CHANGE * view.width * view.height
}

/** Between two edges that lie so near to each other that what shows there flashes. */
function shortShots({ items, compositionById, fps }: ReviewTimeline): FrameSpan[] {
  const nested = nestedLayerEntries(items, compositionById).map(({ item }) => item)
  const shown = [...items, ...nested].filter(
    ({ type, hidden }) => !hidden && type !== 'audio' && type !== 'subtitle',
  )
  const edges = [...new Set(shown.flatMap((item) => [item.from, itemEnd(item)]))].sort((a, b) => a - b)
  return edges.slice(1).flatMap((edge, index): FrameSpan[] => {
    const before = edges[index]!
    return edge - before <= LONGEST_PULSE_SECONDS * fps ? [[before, edge]] : []
  })
}

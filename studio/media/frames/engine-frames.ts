import type { TimelineItem } from '@/document/records'
import { isFalling } from './decoding-order'

/** A picture that the frame engine played ahead; times are seconds of the source. */
export interface EngineFrame {
  timestamp: number
  duration: number
  bitmap: ImageBitmap
  /** Of the source: the bitmap may be smaller. */
  sourceWidth: number
  sourceHeight: number
}

interface EngineLane {
  src: string
  /** In order of their times. */
  frames: EngineFrame[]
  /** When each wanted time was first asked for. */
  wanted: Map<number, number>
  /** `performance.now()` of its latest picture. */
  lastSignAt: number
}

export interface LaneTimes {
  /** The item's id. */
  lane: string
  src: string
  times: readonly number[]
}

const SLACK_SECONDS = 0.001
/** An engine that is silent for longer leaves the frame to the item's own decoder, which is no faster. */
const GIVE_UP_MS = 3_000
/** With later ones there already, it is then left out. */
const SKIP_MS = 250
/** An older picture stands in for at most this long. */
const STAND_IN_SECONDS = 0.25

const lanes = new Map<string, EngineLane>()
const pageDecodedSources = new Set<string>()

/** Without waiting; null: the item's own decoder draws. The engine owns the bitmap. */
export function readyVideoFrameAt(
  item: TimelineItem,
  seconds: number,
):
  | 'hold'
  | 'skip'
  | { bitmap: ImageBitmap; sourceWidth: number; sourceHeight: number; standIn?: boolean }
  | null {
  const lane = lanes.get(item.id)
  if (!lane) return null
  const found = frameAt(lane, seconds)
  if (found) return found
  const askedAt = [...lane.wanted].find(([time]) => Math.abs(time - seconds) <= SLACK_SECONDS)?.[1]
  if (askedAt === undefined) return null
  const waitedMs = performance.now() - askedAt
  const silentMs = performance.now() - lane.lastSignAt
  if (Math.min(waitedMs, silentMs) > GIVE_UP_MS) return null
  // Played before this moment, not after it.
  const older = isFalling([...lane.wanted.keys()])
    ? lane.frames.find(({ timestamp }) => timestamp >= seconds)
    : lane.frames.findLast(({ timestamp }) => timestamp <= seconds)
  if (older && Math.abs(seconds - older.timestamp) <= STAND_IN_SECONDS) return { ...older, standIn: true }
  return lane.frames.length > 0 && waitedMs > SKIP_MS ? 'skip' : 'hold'
}

/** Both frames around a moment, or none. */
export function frameEnginePair(
  itemId: string,
  earlier: number,
  later: number,
): [EngineFrame, EngineFrame] | null {
  const lane = lanes.get(itemId)
  const first = lane && frameAt(lane, earlier)
  const second = lane && frameAt(lane, later)
  return first && second && first !== second ? [first, second] : null
}

export function frameEngineHas(src: string, seconds: number): boolean {
  return [...lanes.values()].some((lane) => lane.src === src && frameAt(lane, seconds) !== undefined)
}

/** Leaves a source to the page's decoders for good. */
export function markPageDecoded(src: string): void {
  pageDecodedSources.add(src)
  for (const [name, lane] of lanes) if (lane.src === src) removeLane(name, lane)
}

export function isPageDecoded(src: string): boolean {
  return pageDecodedSources.has(src)
}

/** What the next frames of playback need; pictures of other moments go. */
export function keepEngineFrames(needed: readonly LaneTimes[]): void {
  const neededByLane = new Map(needed.map((lane) => [lane.lane, lane]))
  for (const [name, lane] of lanes) {
    if (neededByLane.get(name)?.src !== lane.src) removeLane(name, lane)
  }
  const now = performance.now()
  for (const { lane: name, src, times } of needed) {
    const lane = lanes.get(name) ?? { src, frames: [], wanted: new Map(), lastSignAt: 0 }
    lanes.set(name, lane)
    lane.wanted = new Map(times.map((time) => [time, lane.wanted.get(time) ?? now]))
    const isNeeded = (frame: EngineFrame) => times.some((time) => showsAt(frame, time))
    for (const frame of lane.frames) if (!isNeeded(frame)) frame.bitmap.close()
    lane.frames = lane.frames.filter(isNeeded)
  }
}

/** Takes the bitmap, and closes it when nobody needs it any more. */
export function putEngineFrame(name: string, src: string, frame: EngineFrame): void {
  const lane = lanes.get(name)
  if (lane) lane.lastSignAt = performance.now()
  const isNeeded = lane?.src === src && [...lane.wanted.keys()].some((time) => showsAt(frame, time))
  if (!lane || !isNeeded || frameAt(lane, frame.timestamp)) {
    frame.bitmap.close()
    return
  }
  lane.frames = [...lane.frames, frame].sort((a, b) => a.timestamp - b.timestamp)
}

export function releaseEngineFrames(): void {
  for (const [name, lane] of lanes) removeLane(name, lane)
}

function removeLane(name: string, lane: EngineLane): void {
  for (const { bitmap } of lane.frames) bitmap.close()
  lanes.delete(name)
}

function frameAt(lane: EngineLane, seconds: number): EngineFrame | undefined {
  return lane.frames.find((frame) => showsAt(frame, seconds))
}

function showsAt({ timestamp, duration }: EngineFrame, seconds: number): boolean {
  return timestamp <= seconds + SLACK_SECONDS && seconds < timestamp + duration - SLACK_SECONDS
}

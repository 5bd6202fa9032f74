import { keepValue, storedValue } from '@/base/stored-value'
import { EditorLayoutMetrics } from './layout-metrics'

/** Percent of the height below the title bar. */
export interface TimelineSplitLimits {
  collapsedSize: number
  defaultSize: number
  minSize: number
  maxSize: number
}

const GROUP_ID = 'editor:timeline-layout'
const TITLE_BAR_HEIGHT = 36
const DEFAULT_SHARE = 38
/** With fewer tracks on it the timeline is no use. */
const MIN_TRACKS = 1.5
/** Room for a few rows of keys below the tracks; for the color wheels above the clips. */
const NEEDED_PX = { keyframes: 400, color: 350 }
/** A picture that shows something, with its controls below. */
const LEAST_VIEWER_PX = 200

export function timelineSplitLimits(windowHeight: number): TimelineSplitLimits {
  const { timelineHeaderHeight, timelineRulerHeight, timelineTrackHeight, timelineMaxSize } =
    EditorLayoutMetrics
  const share = (px: number) =>
    Math.min(timelineMaxSize, (100 * px) / Math.max(1, windowHeight - TITLE_BAR_HEIGHT))
  const minSize = share(timelineHeaderHeight + timelineRulerHeight + MIN_TRACKS * timelineTrackHeight)
  return {
    collapsedSize: share(timelineHeaderHeight),
    defaultSize: Math.max(DEFAULT_SHARE, minSize),
    minSize,
    maxSize: timelineMaxSize,
  }
}

/** The least share while there is more than tracks. In a low window the picture comes first, and the rest scrolls. */
export function timelineSizeWith(content: keyof typeof NEEDED_PX, windowHeight: number): number {
  const height = Math.max(1, windowHeight - TITLE_BAR_HEIGHT)
  const px = Math.min(NEEDED_PX[content], height - LEAST_VIEWER_PX)
  return Math.max((100 * px) / height, timelineSplitLimits(windowHeight).minSize)
}

/** The timeline's share as the person left it at this height of the window, else the usual one. */
export function readStoredTimelineSize(): number {
  const limits = timelineSplitLimits(innerHeight)
  const size = readLayouts()[layoutKey(limits)]?.layout?.[1]
  return typeof size === 'number' ? size : limits.defaultSize
}

export function storeTimelineSize(size: number): void {
  const key = layoutKey(timelineSplitLimits(innerHeight))
  keepValue(GROUP_ID, { ...readLayouts(), [key]: { layout: [100 - size, size] } })
}

type StoredLayouts = Partial<Record<string, { layout?: unknown[] } | null>>

function readLayouts(): StoredLayouts {
  return storedValue(GROUP_ID, (stored) => stored as StoredLayouts, {})
}

/** Stored layouts are found by the exact texts of both parts' limits. */
function layoutKey({ collapsedSize, defaultSize, minSize, maxSize }: TimelineSplitLimits): string {
  const preview = { defaultSize: 100 - defaultSize, maxSize: 100 - collapsedSize, minSize: 100 - maxSize }
  const timeline = { collapsedSize, collapsible: true, defaultSize, maxSize, minSize }
  return [preview, timeline]
    .map((limits) => JSON.stringify(limits))
    .sort((a, b) => a.localeCompare(b))
    .join(',')
}

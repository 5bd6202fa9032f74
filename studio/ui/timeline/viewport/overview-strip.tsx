/*
 * Paints a small map of the whole timeline onto a canvas: bands for shots and music sections, and
 * lines for markers. Edits to items, tracks or markers lead to a delayed read that gathers the
 * entries and paints them; a change of scale or theme paints the last entries again without
 * reading. All subscriptions end when the canvas is detached.
 */
import { useCallback } from 'react'
import { IN_MEMORY } from '@/base/canvas-pool'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { timelineFrameOfSource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { overviewStripEntries } from '@/editing/interaction/track-reorder'
import { readShotLog } from '@/executor/media/shot-log'
import type { ShotLog } from '@/executor/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { canvasTheme } from '../clips/canvas-theme'
import { onThemeChange } from '../keyframes/theme-changes'
import { frameToPixels } from './scale'
import { onTimelineView, timelineView, timelineWidth } from './timeline-view'

type Entries = ReturnType<typeof overviewStripEntries>

const READ_AFTER_MS = 200
const HEIGHT = 12
/** Top and height of its bands, in pixels. */
const SHOTS = [3, 3] as const
/**
 * Shots end at 6 px, so one pixel stays free between the bands.
 */
const SECTIONS = [7, 2] as const

/** The whole timeline in the scroll bar: what shows when, the sections of its music, and the markers. */
export function OverviewStrip() {
  // The callback must stay the same between renders, or the canvas would be released and followed
  // anew each time. React calls the function it returns when the canvas goes.
  const attach = useCallback((canvas: HTMLCanvasElement | null) => (canvas ? follow(canvas) : undefined), [])
  return <canvas className="quobrix-overview-strip" ref={attach} />
}

/** Reads the timeline a moment after each edit, and paints when its scale changes. */
function follow(canvas: HTMLCanvasElement): () => void {
  // Null until the first read is done; paint does nothing before that.
  let entries: Entries | null = null
  let painted = ''
  let isReleased = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const paint = () => {
    if (entries) paintEntries(canvas, entries)
  }
  const read = async () => {
    const { currentProjectId } = MediaLibraryStore.getState()
    // Without a log each clip is one shot.
    const log = currentProjectId ? await readShotLog(currentProjectId).catch(() => null) : null
    // The strip may have been released while the log was loading. The stores are read only after
    // the wait, so the entries match the latest edit.
    if (isReleased) return
    const { tracks, items } = ItemsStore.getState()
    const { markers } = MarkersStore.getState()
    const loggedSpans = (item: TimelineItem, kind: 'shots' | 'sections') => spansOf(item, kind, log)
    entries = overviewStripEntries({ tracks, items, markers, loggedSpans })
    paint()
  }
  const readSoon = () => {
    // Each edit starts the wait again, so a run of quick edits ends in one read.
    clearTimeout(timer)
    timer = setTimeout(read, READ_AFTER_MS)
  }
  const releases = [
    ItemsStore.subscribe((state, previous) => {
      if (state.items !== previous.items || state.tracks !== previous.tracks) readSoon()
    }),
    MarkersStore.subscribe((state, previous) => {
      if (state.markers !== previous.markers) readSoon()
    }),
    onTimelineView(() => {
      // Both widths set the scale. Scrolling alone leaves them as they are and costs no painting.
      const size = `${timelineWidth()} ${timelineView().viewportWidth}`
      if (size !== painted) paint()
      painted = size
    }),
    onThemeChange(paint),
  ]
  readSoon()
  return () => {
    isReleased = true
    clearTimeout(timer)
    for (const release of releases) release()
  }
}

/**
 * Turns logged spans from seconds of the source into frames of the timeline, cut to the clip. For
 * a clip from 100 to 200, a span at 80 to 150 becomes 100 to 150, while one at 210 to 260 shrinks
 * to nothing and is dropped. Sorting keeps spans whose start lands after their end.
 */
function spansOf(item: TimelineItem, kind: 'shots' | 'sections', log: ShotLog | null) {
  const record = log?.assets[item.mediaId ?? '']
  const spans = (kind === 'shots' ? record?.shots : record?.music?.sections) ?? []
  const { fps } = useTimelineStore.getState()
  return spans.flatMap((span) => {
    const [from, to] = [span.start, span.end]
      .map((seconds) =>
        Math.max(item.from, Math.min(itemEnd(item), timelineFrameOfSource(item, seconds, fps))),
      )
      .sort((a, b) => a - b) as [number, number]
    return to > from ? [{ from, to }] : []
  })
}

function paintEntries(canvas: HTMLCanvasElement, { shots, sections, markers }: Entries): void {
  const { viewportWidth } = timelineView()
  const context = canvas.getContext('2d', IN_MEMORY)
  if (!context || viewportWidth === 0) return
  const density = window.devicePixelRatio
  // Setting the size clears the canvas and resets its transform, so the scaling below does not add
  // up from one painting to the next.
  canvas.width = Math.round(viewportWidth * density)
  canvas.height = Math.round(HEIGHT * density)
  context.scale(density, density)
  // Fits the timeline into the view: at 10,000 px in a view of 1000 the scale is 0.1, and a shot
  // of 500 px takes 50, drawn as 49. The lower bound of 1 avoids a division by zero.
  const scale = viewportWidth / Math.max(1, timelineWidth())
  const { fills } = canvasTheme(canvas)
  const { itemById } = ItemsStore.getState()
  const fill = ({ from, to }: { from: number; to: number }, [top, height]: readonly [number, number]) => {
    const left = frameToPixels(from) * scale
    // A gap shows the cut where there is room for one.
    const width = frameToPixels(to) * scale - left
    context.fillRect(left, top, width > 3 ? width - 1 : width, height)
  }
  for (const shot of shots) {
    // The entries can be older than the store, so a clip may be gone by now; it then gets the
    // colour of video.
    context.fillStyle = fills[itemById.get(shot.itemId)?.type ?? 'video']
    fill(shot, SHOTS)
  }
  context.fillStyle = fills.audio
  for (const section of sections) fill(section, SECTIONS)
  // Markers come last and lie over both bands.
  for (const { frame, color } of markers) {
    context.fillStyle = color
    context.fillRect(frameToPixels(frame) * scale, 1, 2, HEIGHT - 2)
  }
}

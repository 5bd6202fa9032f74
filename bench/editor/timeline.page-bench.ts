/*
 * Measures how much script a frame takes while the timeline panel scrolls, zooms and drags. It
 * runs in the browser itself: the timeline is filled and the panel rendered into the page, then
 * each benchmark sets a zoom, sends made wheel or pointer events and reads the script time before
 * and after each frame. The figures gather in results under the benchmark's name and are printed
 * at the end.
 */
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterAll, bench } from 'vitest'
import { cdp, page } from 'vitest/browser'
import { SelectionStore, type TimelineTool } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import '@/ui/kit/theme.css'
import { EditSessionStore } from '@/ui/timeline/clips/edit-session'
import { TimelinePanel } from '@/ui/timeline/timeline-panel'
import { frameToPixels, pixelsToFrame } from '@/ui/timeline/viewport/scale'
import { contentX } from '@/ui/timeline/viewport/timeline-view'

/** Aim: of 100 frames 95 take less than 16 ms of script. */
const CLIPS = 2000
const TRACKS = ['V4', 'V3', 'V2', 'V1', 'A1', 'A2', 'A3', 'A4']
const CLIP_FRAMES = 45
const FRAMES = 120

await page.viewport(1440, 700)

const results: Record<string, string> = {}

fillTimeline({
  items: Array.from({ length: CLIPS }, (_, at) => {
    // Clip 17 is the third one on V3 and goes from frame 90 to 130: 40 frames, then a gap of 5.
    // Each of the eight tracks gets 250 clips.
    const from = Math.floor(at / TRACKS.length) * CLIP_FRAMES
    const trackId = TRACKS[at % TRACKS.length]!
    return makeClip(`clip ${at}`, trackId, from, from + CLIP_FRAMES - 5, { mediaId: undefined })
  }),
})
const host = document.body.appendChild(document.createElement('div'))
Object.assign(host.style, { position: 'fixed', inset: '0' })
createRoot(host).render(createElement(TimelinePanel))
// The time of the page's own thread: what else the machine does stays out of it.
await cdp().send('Performance.enable', { timeDomain: 'threadTicks' })
// React draws after render has returned, so the elements below can't be looked up right away.
await new Promise((resolve) => setTimeout(resolve, 1000))

/**
 * One run without warming up, as it holds 120 measured frames of its own.
 */
const once = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 }
const pane = document.querySelector<HTMLElement>('#timeline-track-sections')!
const scroller = document.querySelector<HTMLElement>('[data-timeline-scroll-container]')!

/** Pixels a second: some ten clips of a lane in view, or all of them. */
const CLOSE = 50
const FAR = 6

measure('scroll', CLOSE, () => turnWheel({ deltaX: 60 }))
// Thirty frames one way and thirty back, twice over, so that the zoom doesn't run on to one end.
measure('zoom', CLOSE, (frame) => turnWheel({ deltaY: frame % 60 < 30 ? 40 : -40, ctrlKey: true }))
measureDrag('drag a clip', CLOSE, 'select', 0.5)
measureDrag('drag a clip in crowded lanes', FAR, 'select', 0.5)
measureDrag('trim with all later clips', FAR, 'trim-edit', 0.95)

afterAll(() => {
  const lines = Object.entries(results).map(([name, times]) => `${name.padEnd(32)}${times}`)
  // React for development takes several times as long as what people get.
  const hint = process.env.NODE_ENV === 'production' ? '' : ', far too many: run it with NODE_ENV=production'
  console.info([`Milliseconds of script a frame${hint}`, ...lines].join('\n'))
})

function turnWheel(turn: WheelEventInit): void {
  const { left, top } = pane.getBoundingClientRect()
  const place = { clientX: left + 500, clientY: top + 100, bubbles: true, cancelable: true }
  // A dispatched wheel event scrolls nothing by itself: what moves is the work of listeners, which
  // run before dispatchEvent returns.
  pane.dispatchEvent(new WheelEvent('wheel', { ...place, ...turn }))
}

function measure(name: string, pixelsPerSecond: number, act: (frame: number) => void): void {
  bench(
    name,
    async () => {
      await showClips(pixelsPerSecond)
      await measureFrames(name, act)
    },
    once,
  )
}

/** Presses a clip at a share of its width and moves it to and fro. */
function measureDrag(name: string, pixelsPerSecond: number, tool: TimelineTool, share: number): void {
  const drag = async () => {
    await showClips(pixelsPerSecond)
    SelectionStore.getState().setActiveTool(tool)
    const lane = pane.querySelector('[data-track-id="V1"]')!.getBoundingClientRect()
    const clientY = lane.top + lane.height / 2
    // The first clip that starts at or after a point 300 px into the view. If that point is frame
    // 300, this is clip 7, which starts at 315. A share of 0.5 then presses frame 335, and 0.95
    // presses frame 353, two before the clip's end.
    const clip = Math.ceil(pixelsToFrame(scroller.scrollLeft + 300) / CLIP_FRAMES)
    const frame = clip * CLIP_FRAMES + share * (CLIP_FRAMES - 5)
    const x = frameToPixels(frame) - contentX(0)
    // The receiver is sought anew for each event at the place of the press, even when clientX has
    // moved away from it.
    const send = (type: string, clientX: number) =>
      document.elementFromPoint(x, clientY)!.dispatchEvent(
        new PointerEvent(type, {
          pointerId: 1,
          buttons: 1,
          clientX,
          clientY,
          bubbles: true,
          cancelable: true,
        }),
      )
    send('pointerdown', x)
    await measureFrames(name, (at) => send('pointermove', x + 100 * Math.sin(at / 10)))
    const { edit, lifted } = EditSessionStore.getState()
    // A press that hits no clip would give low figures that mean nothing. The check comes before
    // Escape, while the drag is still on.
    if (!edit && !lifted) throw new Error(`Nothing was dragged: ${name}`)
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  }
  bench(name, drag, once)
}

async function showClips(pixelsPerSecond: number): Promise<void> {
  // Level 1 stands for 100 pixels a second, so 50 gives 0.5. The wait below keeps the work of this
  // change out of the first measured frame.
  TimelineZoomStore.getState().setLevel(pixelsPerSecond / 100)
  scroller.scrollLeft = 200
  await new Promise((resolve) => setTimeout(resolve, 1000))
}

async function measureFrames(name: string, act: (frame: number) => void): Promise<void> {
  const times: number[] = []
  for (let frame = 0; frame < FRAMES; frame++) {
    const before = await scriptMs()
    act(frame)
    // The timer is set inside the animation frame and fires after that frame's callbacks, so
    // script that was put off until the frame counts as well.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    times.push((await scriptMs()) - before)
  }
  times.sort((a, b) => a - b)
  // Picks from the sorted times by index: of 120, the median is at 59, the 95 % mark at 113 and
  // the longest at 119.
  const at = (share: number) => times[Math.floor(share * (FRAMES - 1))]!.toFixed(1).padStart(6)
  results[name] = `median ${at(0.5)}   95 % under ${at(0.95)}   longest ${at(1)}`
}

async function scriptMs(): Promise<number> {
  const { metrics } = (await cdp().send('Performance.getMetrics')) as {
    metrics: { name: string; value: number }[]
  }
  // A running total in seconds, of which measureFrames takes the difference in ms.
  return metrics.find((metric) => metric.name === 'ScriptDuration')!.value * 1000
}

import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterAll, bench } from 'vitest'
import { cdp, page } from 'vitest/browser'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import '@/ui/kit/theme.css'
import { EditSessionStore } from '@/ui/timeline/clips/edit-session'
import { TimelinePanel } from '@/ui/timeline/timeline-panel'

/** Aim: of 100 frames 95 take less than 16 ms of script. With NODE_ENV=production it measures what people get. */
const CLIPS = 2000
const TRACKS = ['V4', 'V3', 'V2', 'V1', 'A1', 'A2', 'A3', 'A4']
const CLIP_FRAMES = 45
const FRAMES = 120

await page.viewport(1440, 700)

const results: Record<string, string> = {}

fillTimeline({
  items: Array.from({ length: CLIPS }, (_, at) => {
    const from = Math.floor(at / TRACKS.length) * CLIP_FRAMES
    const trackId = TRACKS[at % TRACKS.length]!
    return makeClip(`clip ${at}`, trackId, from, from + CLIP_FRAMES - 5, { mediaId: undefined })
  }),
})
TimelineZoomStore.getState().setLevel(0.5)
const host = document.body.appendChild(document.createElement('div'))
Object.assign(host.style, { position: 'fixed', inset: '0' })
createRoot(host).render(createElement(TimelinePanel))
// The time of the page's own thread: what else the machine does stays out of it.
await cdp().send('Performance.enable', { timeDomain: 'threadTicks' })
await new Promise((resolve) => setTimeout(resolve, 1000))

const once = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 }
const pane = document.querySelector<HTMLElement>('#timeline-track-sections')!

bench('scroll', () => measureFrames('scroll', () => turnWheel({ deltaX: 60 })), once)

bench(
  'zoom',
  () => measureFrames('zoom', (frame) => turnWheel({ deltaY: frame % 60 < 30 ? 40 : -40, ctrlKey: true })),
  once,
)

bench('drag a clip', () => dragFrom('drag a clip', 0.5), once)

bench(
  'drag a clip in a crowded row',
  async () => {
    TimelineZoomStore.getState().setLevel(0.06)
    await new Promise((resolve) => setTimeout(resolve, 1000))
    await dragFrom('drag a clip in a crowded row', 0.5)
  },
  once,
)

bench(
  'trim with all later clips',
  async () => {
    SelectionStore.getState().setActiveTool('trim-edit')
    await dragFrom('trim with all later clips', 0.95)
  },
  once,
)

afterAll(() => {
  const lines = Object.entries(results).map(([name, times]) => `${name.padEnd(32)}${times}`)
  console.info(['Milliseconds of script a frame', ...lines].join('\n'))
})

function turnWheel(turn: WheelEventInit): void {
  const { left, top } = pane.getBoundingClientRect()
  const place = { clientX: left + 500, clientY: top + 100, bubbles: true, cancelable: true }
  pane.dispatchEvent(new WheelEvent('wheel', { ...place, ...turn }))
}

/** Presses a clip in the middle of the view, at a share of its width, and moves it to and fro. */
async function dragFrom(name: string, share: number): Promise<void> {
  const lane = document
    .querySelector(`#timeline-track-sections [data-track-id="V1"]`)!
    .getBoundingClientRect()
  const y = lane.top + lane.height / 2
  const { pixelsPerSecond } = TimelineZoomStore.getState()
  const scroller = document.querySelector('[data-timeline-scroll-container]')!
  const { left } = scroller.getBoundingClientRect()
  const pitch = (CLIP_FRAMES / 30) * pixelsPerSecond
  const first = Math.ceil((scroller.scrollLeft + 300) / pitch)
  const x = left - scroller.scrollLeft + (first + (share * (CLIP_FRAMES - 5)) / CLIP_FRAMES) * pitch
  const send = (type: string, clientX: number) =>
    document.elementFromPoint(x, y)!.dispatchEvent(
      new PointerEvent(type, {
        pointerId: 1,
        buttons: 1,
        clientX,
        clientY: y,
        bubbles: true,
        cancelable: true,
      }),
    )
  send('pointerdown', x)
  await measureFrames(name, (frame) => send('pointermove', x + 100 * Math.sin(frame / 10)))
  const { edit, lifted } = EditSessionStore.getState()
  if (!edit && !lifted) throw new Error('The drag has not begun')
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
}

async function measureFrames(name: string, act: (frame: number) => void): Promise<void> {
  const times: number[] = []
  for (let frame = 0; frame < FRAMES; frame++) {
    const before = await scriptMs()
    act(frame)
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    times.push((await scriptMs()) - before)
  }
  times.sort((a, b) => a - b)
  const at = (share: number) => times[Math.floor(share * (FRAMES - 1))]!.toFixed(1).padStart(6)
  results[name] = `median ${at(0.5)}   95 % under ${at(0.95)}   longest ${at(1)}`
}

async function scriptMs(): Promise<number> {
  const { metrics } = (await cdp().send('Performance.getMetrics')) as {
    metrics: { name: string; value: number }[]
  }
  return metrics.find((metric) => metric.name === 'ScriptDuration')!.value * 1000
}

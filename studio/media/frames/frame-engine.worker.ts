/*
 * Decodes the pictures that the page plans, with one source and one loop per lane, and transfers
 * them as bitmaps. A plan replaces the times of the lanes it names, and a running loop picks these
 * up at its next turn. Blobs must be registered before the plan that first names their source. A
 * lane that fails is closed and reported once as unsupported.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { workerScope } from '@/base/worker-scope'
import type { EngineAnswer, EngineLaneRequest, EngineRequest } from './decode-messages'
import { TIMESTAMP_SLACK } from './sample-stream'
import { WorkerFrameSource } from './worker-frame-source'

type Plan = Extract<EngineRequest, { type: 'plan' }>

interface Lane {
  src: string
  opening: Promise<WorkerFrameSource>
  times: readonly number[]
  /** What the latest pictures cover, the last row first: a plan may ask for them again before they have arrived. */
  shown: readonly Row[]
  /** Grows when the playhead jumps: what is being decoded is outdated then. */
  jumps: number
  isRunning: boolean
}

/** Pictures without a gap between them, in seconds. */
interface Row {
  start: number
  end: number
}

const REMEMBERED_ROWS = 3
/** A layer that no plan names loses its decoder. */
const UNUSED_PLANS = 30

const blobs = new Map<string, Blob>()
const lanes = new Map<string, Lane & { unusedPlans: number }>()
let picture: Pick<Plan, 'box' | 'colorSpace'> | null = null

workerScope.addEventListener('message', ({ data }: MessageEvent<EngineRequest>) => {
  if (data.type === 'register') blobs.set(data.src, data.blob)
  else followPlan(data)
})

function followPlan(plan: Plan): void {
  picture = plan
  const named = new Set(plan.lanes.map(({ lane }) => lane))
  for (const [name, lane] of lanes) {
    // Raising `jumps` makes the picture in work unwanted, and emptying `shown` lets pictures be
    // sent again that the page may have dropped since.
    if (plan.reset) {
      lane.jumps++
      lane.shown = []
      lane.times = []
    }
    if (named.has(name)) continue
    // Plans in a row count, since being named sets the number back to 0; the 31st closes the lane.
    if (++lane.unusedPlans > UNUSED_PLANS) closeLane(name, lane)
  }
  for (const request of plan.lanes) {
    const lane = openLane(request)
    lane.unusedPlans = 0
    lane.times = request.times
    // At most one loop runs per lane, so its pictures are decoded one after the other.
    if (!lane.isRunning) void playLane(request.lane, lane)
  }
}

function openLane({ lane: name, src }: EngineLaneRequest): Lane & { unusedPlans: number } {
  const known = lanes.get(name)
  if (known?.src === src) return known
  if (known) closeLane(name, known)
  const opening = WorkerFrameSource.open(src, blobs.get(src))
  const lane = { src, opening, times: [], shown: [], jumps: 0, isRunning: false, unusedPlans: 0 }
  lanes.set(name, lane)
  return lane
}

/**
 * Without times the loop ends, and once out of the map the lane fails `isWanted`. The source may
 * still be opening, so it is disposed of when it is there; a failure to open is reported by
 * `playLane`.
 */
function closeLane(name: string, lane: Lane): void {
  lane.times = []
  lanes.delete(name)
  lane.opening.then(
    (source) => source.dispose(),
    () => {},
  )
}

/** Decodes the wanted times, one after the other, until none is left. */
async function playLane(name: string, lane: Lane): Promise<void> {
  lane.isRunning = true
  try {
    const source = await lane.opening
    while (lane.times.length > 0 && picture) {
      const [seconds, ...others] = lane.times as [number, ...number[]]
      lane.times = others
      // The page asks again for pictures that are still on their way; those are passed over here.
      if (lane.shown.some((row) => seconds >= row.start && seconds < row.end)) continue
      const { jumps } = lane
      const isWanted = () => lanes.get(name) === lane && lane.jumps === jumps
      const entry = await source.frameAt(seconds, picture, isWanted)
      if (!entry) continue
      const { start, end, bitmap } = entry
      lane.shown = withPicture(lane.shown, { start, end })
      const { width: sourceWidth, height: sourceHeight } = source.source.size
      const frame = { timestamp: start, duration: end - start, bitmap, sourceWidth, sourceHeight }
      // The bitmap is transferred and cannot be used here afterwards.
      post({ type: 'frame', lane: name, src: lane.src, ...frame }, [bitmap])
    }
  } catch (error) {
    // A lane that was closed or replaced meanwhile has nothing to report.
    if (lanes.get(name) !== lane) return
    closeLane(name, lane)
    post({
      type: 'unsupported',
      src: lane.src,
      reason: messageOf(error),
    })
  } finally {
    // Nothing is awaited between the last look at `times` and this line, so no plan can come
    // between them and be left without a loop.
    lane.isRunning = false
  }
}

/**
 * A picture from 1.2 to 1.3 after a row from 1.0 to 1.2 makes it 1.0 to 1.3. Any other opens a new
 * row in front, and the oldest beyond three is forgotten.
 */
function withPicture(rows: readonly Row[], { start, end }: Row): Row[] {
  const [latest, ...others] = rows
  const goesOn = latest && Math.abs(start - latest.end) < TIMESTAMP_SLACK
  if (goesOn) return [{ start: latest.start, end }, ...others]
  return [{ start, end }, ...rows].slice(0, REMEMBERED_ROWS)
}

function post(message: EngineAnswer, transfer: Transferable[] = []): void {
  workerScope.postMessage(message, transfer)
}

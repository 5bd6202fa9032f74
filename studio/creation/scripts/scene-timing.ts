import { lookUp } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type { PlanIssue } from '../records'
import { defaultSeconds } from './animation-run'
import type { CompileContext } from './compile-context'
import { containersOf } from './plan-references'
import type { PlanNode, ScenePlan } from './plan-schema'

/** Frames of the scene. */
export interface NodeTiming {
  from: number
  durationInFrames: number
}

/** When each node shows. Times are those of the scene; what a node leaves out it takes from its group. */
export function scriptTiming(
  { nodes }: ScenePlan,
  { canvas, durationFrames }: Pick<CompileContext, 'canvas' | 'durationFrames'>,
): Map<string, NodeTiming> {
  const { fps } = canvas
  const nodeById = new Map(nodes.map((node) => [node.id, node]))
  const containers = containersOf(nodes)
  const timings = new Map<string, NodeTiming>()
  const place = (node: PlanNode, around: { from: number; end: number }): { from: number; end: number } => {
    const own = spanOf(node, around, fps)
    const inner = node.kind === 'group' ? node.children.map((id) => place(lookUp(nodeById, id), own)) : []
    const span = {
      from: Math.min(own.from, ...inner.map(({ from }) => from)),
      end: Math.max(own.end, ...inner.map(({ end }) => end)),
    }
    timings.set(node.id, { from: span.from, durationInFrames: span.end - span.from })
    return span
  }
  for (const node of nodes) if (!containers.has(node.id)) place(node, { from: 0, end: durationFrames })
  return timings
}

/** A scene on an empty timeline may count on this much, as may a node that begins when all else has ended. */
export const SHORTEST_SCENE_SECONDS = 5

/** Where a scene on the open timeline ends: what has no length of its own lasts until then. */
export function sceneEndFrame(
  { nodes, cameras, lights, animations }: ScenePlan,
  { canvas: { fps }, durationFrames }: Pick<CompileContext, 'canvas' | 'durationFrames'>,
): number {
  const isLate = (at: number) => at * fps >= durationFrames
  const ends = [...nodes, ...cameras, ...lights].map(
    ({ at = 0, duration = isLate(at) ? SHORTEST_SCENE_SECONDS : 0 }) => at + duration,
  )
  // A move that only runs on past the end of the film makes it no longer.
  const moves = animations.flatMap((call) => {
    if (call.recipe === 'keyframes') return call.keys.map(({ at = 0 }) => at)
    const { at = 0, duration = defaultSeconds(call.recipe) } = call
    return isLate(at) ? [at + duration] : []
  })
  return Math.max(durationFrames, secondsToFrames(Math.max(...ends, ...moves, 0), fps))
}

/** Of cameras, lights and nodes alike: at least one frame. */
export function spanOf(
  { at, duration }: { at?: number; duration?: number },
  around: { from: number; end: number },
  fps: number,
): { from: number; end: number } {
  const from = at === undefined ? around.from : secondsToFrames(at, fps)
  const start = at ?? from / fps
  const end = duration === undefined ? around.end : secondsToFrames(start + duration, fps)
  return { from, end: Math.max(from + 1, end) }
}

/** Inside a precomp nothing may go on after it. */
export function checkPrecompEnds(
  { nodes }: ScenePlan,
  timings: ReadonlyMap<string, NodeTiming>,
  { canvas, durationFrames, precompName }: CompileContext,
): PlanIssue[] {
  if (precompName === undefined) return []
  const inSeconds = (frames: number) => (frames / canvas.fps).toFixed(2)
  return nodes.flatMap(({ id }, at): PlanIssue[] => {
    const { from, durationInFrames } = lookUp(timings, id)
    const end = from + durationInFrames
    if (end <= durationFrames) return []
    const message = `“${id}” runs to ${inSeconds(end)} s inside precomp “${precompName}”, which lasts ${inSeconds(durationFrames)} s. Give the precomp a longer duration, or end the node earlier.`
    return [{ pointer: `/nodes/${at}`, message }]
  })
}

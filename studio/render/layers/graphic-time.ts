import type { GraphicRetime } from '@quobrix/agent-core/graphics/parts'
import { lastOf } from '@/base/known-entries'
import type { GraphicItem, Marker } from '@/document/records'
import { beatSceneFrame } from '@/document/values/marker-effects'
import { graphicSceneSourceFrame } from '@/media/export/graphic-frames'

/** The scene frame that a graphic shows, with its beats where markers and the person have put them. */
export function graphicFrameAt(
  item: GraphicItem,
  frame: number,
  fps: number,
  markers: readonly Marker[] = [],
): number {
  const { retime = [], scene } = item
  const plain = graphicSceneSourceFrame(item, frame, fps)
  const toPlayed = (sceneFrame: number) => retimedBeat(sceneFrame, retime, scene.durationFrames)
  const played = beatSceneFrame(item, frame, fps, markers, plain, toPlayed)
  const back = retime.map(({ id, from, to }) => ({ id, from: to, to: from }))
  return Math.max(0, Math.min(retimedBeat(played, back, scene.durationFrames), scene.durationFrames - 0.001))
}

/** Where a frame of the scene plays; the time between moved beats stretches. */
export function retimedBeat(sceneFrame: number, moves: GraphicRetime, durationFrames: number): number {
  if (moves.length === 0) return sceneFrame
  const points = [{ from: 0, to: 0 }, ...moves, { from: durationFrames, to: durationFrames }]
  const next = points.find(({ from }, at) => at > 0 && from > sceneFrame) ?? lastOf(points)
  const previous = points[Math.max(0, points.indexOf(next) - 1)]!
  const span = next.from - previous.from
  if (!(span > 0)) return previous.to
  return previous.to + ((sceneFrame - previous.from) / span) * (next.to - previous.to)
}

/*
 * Answers two questions for the commands from the open document: how the scene stands at a frame,
 * and which properties have keys. Both read the present state, so an answer from before a write
 * has to be asked for again.
 */
import { KeyframesStore } from '@/document/core/keyframes-store'
import { liveTimeline } from '@/document/core/open-timeline'
import type { Canvas } from '@/document/records'
import { evaluateScene3d } from '../placement/scene-at-frame'
import type { Scene3DResolver } from '../placement/scene-resolver'

/** The open timeline's scene at a frame. */
export function sceneNow(frame: number, canvas: Canvas): Scene3DResolver {
  return evaluateScene3d({ ...liveTimeline(), ...canvas }, frame)
}

/** Those of the properties whose keys win over a new value. */
export function keyedAmong(itemId: string, properties: readonly string[]): string[] {
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  const lanes = [...(container?.properties ?? []), ...(container?.discreteProperties ?? [])]
  // A lane that has lost its keys does not count.
  const vectors = (container?.vectorProperties ?? []).filter(({ keyframes }) => keyframes.length > 0)
  const keyed = new Set(lanes.filter(({ keyframes }) => keyframes.length > 0).map(({ property }) => property))
  // Position keys hold x and y together, while callers ask for them by their single names.
  if (vectors.some(({ property }) => property === 'position')) keyed.add('x').add('y')
  return properties.filter((property) => keyed.has(property))
}

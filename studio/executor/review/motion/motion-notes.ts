import type { VideoKind } from '@quobrix/agent-core/records'
import { itemEnd } from '@/document/core/item-rules'
import type { Canvas } from '@/document/records'
import { sceneTimeline } from '../../edits/scene/script-compositions'
import type { ReviewTimeline, SceneComposition, ScriptScene } from '../../records'
import { firstLines, quoteLabel } from '../wording'
import { type PlacedMotionFinding, timelineMotionFindings } from './video-motion'

const LINES_MAX = 12

/** The motion problems of a timeline, one line each; `idOf` gives the id that the reader knows. */
export function timelineMotionLines(
  view: ReviewTimeline,
  idOf: (id: string) => string = (id) => id,
): string[] {
  const nested = [...view.compositionById.values()].flatMap(({ items }) => items)
  const itemById = new Map([...nested, ...view.items].map((item) => [item.id, item]))
  const nameOf = (id: string) => {
    const { type = '', label } = itemById.get(id) ?? {}
    return [idOf(id), type, ...(label ? [quoteLabel(label)] : [])].join(' ')
  }
  return motionLines(timelineMotionFindings(view), nameOf, ({ name }) => name)
}

/** The same for what a script has made; on an empty timeline it is judged as a whole video. */
export function checkScriptScene(
  scene: ScriptScene,
  canvas: Canvas,
  timelineEndFrame: number,
  kind?: VideoKind,
): string[] {
  const view = sceneTimeline(scene, canvas)
  const endFrame = Math.max(timelineEndFrame, ...view.items.map(itemEnd))
  const findings = timelineMotionFindings(view, { endFrame, kind, wholeVideo: timelineEndFrame === 0 })
  const compositions = allCompositionsOf(scene)
  const layers = [scene, ...compositions.map((composition) => composition.scene)].flatMap(
    (entry) => entry.layers,
  )
  const labels = new Map(layers.map(({ item }) => [item.id, item.label]))
  const nameOf = (id: string) => [id, ...(labels.get(id) ? [quoteLabel(labels.get(id)!)] : [])].join(' ')
  return motionLines(findings, nameOf, ({ id, name }) => {
    return compositions.find(({ compositionId }) => compositionId === id)?.node ?? name
  })
}

function motionLines(
  findings: readonly PlacedMotionFinding[],
  nameOf: (id: string) => string,
  placeOf: (composition: { id: string; name: string }) => string,
): string[] {
  const lines = findings.map(({ code, message, itemId, composition }) => {
    const place = composition ? `in ${placeOf(composition)}: ` : ''
    return `${place}${itemId ? `${nameOf(itemId)} ` : ''}${code}: ${message}`
  })
  return firstLines(lines, LINES_MAX)
}

function allCompositionsOf({ compositions }: ScriptScene): SceneComposition[] {
  return compositions.flatMap((composition) => [composition, ...allCompositionsOf(composition.scene)])
}

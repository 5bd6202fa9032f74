import { runInSlices } from '@quobrix/agent-core/event-loop'
import type { ReviewTimeline } from '../../records'
import { firstLines, quoteLabel } from '../wording'
import { type PlacedMotionFinding, timelineMotionFindings } from './video-motion'

const LINES_MAX = 12

/** The motion problems of a timeline, one line each; `idOf` gives the id that the reader knows. */
export async function timelineMotionLines(
  view: ReviewTimeline,
  idOf: (id: string) => string = (id) => id,
): Promise<string[]> {
  const nested = [...view.compositionById.values()].flatMap(({ items }) => items)
  const itemById = new Map([...nested, ...view.items].map((item) => [item.id, item]))
  const nameOf = (id: string) => {
    const { type = '', label } = itemById.get(id) ?? {}
    return [idOf(id), type, ...(label ? [quoteLabel(label)] : [])].join(' ')
  }
  return motionLines(await runInSlices(timelineMotionFindings(view)), nameOf, ({ name }) => name)
}

/** One line a finding; a composition is named by `placeOf`. */
export function motionLines(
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

import type { ReviewTimeline } from '../../records'
import { firstLines } from '../wording'
import { type PlacedMotionFinding, timelineMotionFindings } from './video-motion'

const LINES_MAX = 12
const LABEL_LENGTH = 24

/** The motion problems of a timeline, one line each; `idOf` gives the id that the reader knows. */
export function timelineMotionLines(
  view: ReviewTimeline,
  idOf: (id: string) => string = (id) => id,
): string[] {
  const nested = [...view.compositionById.values()].flatMap(({ items }) => items)
  const itemById = new Map([...nested, ...view.items].map((item) => [item.id, item]))
  return motionLines(timelineMotionFindings(view), (id) => {
    const { type = '', label } = itemById.get(id) ?? {}
    return [idOf(id), type, ...(label ? [quoteLabel(label)] : [])].join(' ')
  })
}

export function motionLines(
  findings: readonly PlacedMotionFinding[],
  nameOf: (id: string) => string,
): string[] {
  const lines = findings.map(({ code, message, itemId, composition }) => {
    const place = composition ? `in ${composition.name}: ` : ''
    return `${place}${itemId ? `${nameOf(itemId)} ` : ''}${code}: ${message}`
  })
  return firstLines(lines, LINES_MAX)
}

export function quoteLabel(label: string): string {
  return JSON.stringify(label.slice(0, LABEL_LENGTH))
}

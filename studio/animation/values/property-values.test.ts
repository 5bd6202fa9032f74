/*
 * Checks that reading a property of many items at once gives the same values as reading them one
 * by one, without repeats. The items cover fields at rest, no transform, keys and a drag, and both
 * ways of reading share one context and session.
 */
import { expect, test } from 'vitest'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { SessionContext } from '../records'
import { createEvaluationSession } from './evaluate-item'
import { distinctValuesAt, itemsStandingAt, propertyValueAt } from './property-values'

const layer = (id: string, fields: object) =>
  ({ id, type: 'video', trackId: 'V1', from: 0, durationInFrames: 100, label: id, ...fields }) as TimelineItem
const place = { x: 10, y: 20, width: 400, height: 300, rotation: 0, opacity: 1 }

const items = [
  layer('still', { transform: place, volume: -3 }),
  layer('alike', { transform: place, volume: -3, effects: [] }),
  layer('fitted', {}),
  layer('keyed', { transform: place, volume: 0 }),
  layer('dragged', { transform: place }),
]
/**
 * Both lanes run linearly from 0 at frame 0 to 50 at frame 50, so the context's frame 25 reads 25
 * from each.
 */
const keyframes: ItemKeyframes = {
  itemId: 'keyed',
  properties: ['x', 'volume'].map((property) => ({
    property,
    keyframes: [0, 50].map((frame) => ({
      id: `${property}-${frame}`,
      frame,
      value: frame,
      easing: 'linear',
    })),
  })),
}
const context = {
  globalFrame: 25,
  canvas: { width: 1920, height: 1080, fps: 30 },
  getItem: (id: string) => items.find((item) => item.id === id),
  getKeyframes: (id: string) => (id === 'keyed' ? keyframes : undefined),
  // The opacity of 0 shows that a dragged value counts even when it is falsy.
  getPreviewTransform: (id: string) => (id === 'dragged' ? { x: 77, opacity: 0 } : undefined),
  session: createEvaluationSession(),
} as unknown as SessionContext

test.each(['x', 'opacity', 'position', 'volume', 'cropLeft', 'blendMode', 'unknown'])(
  'many items have the same %s as each by itself, told once',
  (property) => {
    // No item has the last id, so undefined has to come out as a value too.
    const ids = [...items.map(({ id }) => id), 'gone']
    const single = ids.map((id) => propertyValueAt(id, property, context))
    const values = distinctValuesAt(itemsStandingAt(ids, context), property, context)
    expect(new Set(values.map((value) => JSON.stringify(value)))).toEqual(
      new Set(single.map((value) => JSON.stringify(value))),
    )
    // Positions are new objects at each reading, which a Set tells apart even when their numbers
    // agree, so their count proves nothing.
    if (property !== 'position') expect(values).toHaveLength(new Set(single).size)
  },
)

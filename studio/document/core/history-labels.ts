import { translate } from '@/base/translate'

/** What a step is called in lists of steps and beside undo. */
export function historyLabel(type: string, payload: Readonly<Record<string, unknown>>): string {
  if (type === 'UPDATE_TRANSFORMS') return transformUndoLabel(payload)
  if (typeof payload.summary === 'string' && payload.summary) return payload.summary
  const words = type.toLowerCase().replaceAll('_', ' ')
  return translate(`history.${type}`, { defaultValue: words.charAt(0).toUpperCase() + words.slice(1) })
}

/** For one item and for several. */
const TRANSFORM_LABELS = new Map([
  ['move', ['Move item', 'Move {{count}} items']],
  ['resize', ['Resize item', 'Resize {{count}} items']],
  ['rotate', ['Rotate item', 'Rotate {{count}} items']],
  ['opacity', ['Adjust opacity (item)', 'Adjust opacity ({{count}} items)']],
  ['corner_radius', ['Adjust corner radius (item)', 'Adjust corner radius ({{count}} items)']],
  ['transform', ['Transform item', 'Transform {{count}} items']],
])

function transformUndoLabel(payload: Readonly<Record<string, unknown>>): string {
  const operation = TRANSFORM_LABELS.has(String(payload.operation)) ? payload.operation : 'transform'
  const [defaultValue_one, defaultValue_other] = TRANSFORM_LABELS.get(String(operation))!
  const count = typeof payload.count === 'number' ? payload.count : 1
  return translate(`history.transform.${operation}`, { defaultValue_one, defaultValue_other, count })
}

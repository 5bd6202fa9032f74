import { translate } from '@/base/translate'

/** What a step is called in lists of steps and beside undo. */
export function historyLabel(type: string, payload: Readonly<Record<string, unknown>>): string {
  if (type === 'UPDATE_TRANSFORMS') return transformUndoLabel(payload)
  if (typeof payload.summary === 'string' && payload.summary) return payload.summary
  const words = type.toLowerCase().replaceAll('_', ' ')
  return translate(`history.${type}`, { defaultValue: words.charAt(0).toUpperCase() + words.slice(1) })
}

const TRANSFORM_LABELS = new Map([
  ['move', 'Move {{items}}'],
  ['resize', 'Resize {{items}}'],
  ['rotate', 'Rotate {{items}}'],
  ['opacity', 'Adjust opacity ({{items}})'],
  ['corner_radius', 'Adjust corner radius ({{items}})'],
])

function transformUndoLabel({ operation, count }: Readonly<Record<string, unknown>>): string {
  const items = typeof count === 'number' && count !== 1 ? `${count} items` : 'item'
  const label = TRANSFORM_LABELS.get(String(operation)) ?? 'Transform {{items}}'
  return translate(`history.transform.${operation ?? 'transform'}`, { defaultValue: label, items })
}

/*
 * Reads the stored controls of a composition against the items it has now, keeping the entries
 * whose target still yields a kind.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { controlKindOf } from '../compositions/control-values'
import type { CompositionControl, CompositionControls, TimelineItem } from '../records'
import { choiceOf, readAnyText, readText, recordOf } from '../values/field-readers'

const readControl = recordOf(
  {
    id: readText,
    // A value that is no string reaches the reader as false, so `trim` is not called on it.
    name: (value) => readText(typeof value === 'string' && value.trim()),
    targetItemId: readText,
    property: readText,
    kind: choiceOf('text', 'color'),
    defaultValue: readAnyText,
  },
  ['id', 'name', 'targetItemId', 'property', 'defaultValue'],
)

/** One control for a property of an item that is there; nothing when none is left. */
export function normalizeCompositionControls(
  value: unknown,
  items: readonly TimelineItem[],
): CompositionControls | undefined {
  if (!isRecord(value) || value.version !== 1 || !Array.isArray(value.controls)) return undefined
  const itemById = new Map(items.map((item) => [item.id, item]))
  const controls: CompositionControl[] = []
  for (const stored of value.controls) {
    const control = readControl(stored)
    // Worked out from the item as it is now; this kind replaces the stored one, which may be
    // missing.
    const kind = control && controlKindOf(itemById.get(control.targetItemId), control.property)
    // The first control wins. A later one with another id is still dropped if it drives the same
    // property of the same item.
    const isTaken = controls.some(
      ({ id, targetItemId, property }) =>
        id === control?.id || (targetItemId === control?.targetItemId && property === control.property),
    )
    if (kind && !isTaken) controls.push({ ...control, kind })
  }
  return controls.length > 0 ? { version: 1, controls } : undefined
}

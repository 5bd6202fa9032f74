/*
 * Reads the words or the colour that a control's target layer holds, and falls back to an empty
 * string where the layer or the value is not there.
 */
import { readColorProperty } from '@/animation/properties/color-access'
import type { CompositionControl, TimelineItem } from '@/document/records'

/** What the control's layer has in the composition itself. */
export function sourceValueOfControl(
  items: readonly TimelineItem[],
  { targetItemId, property }: Pick<CompositionControl, 'targetItemId' | 'property'>,
): string {
  const target = items.find(({ id }) => id === targetItemId)
  if (!target) return ''
  if (property === 'text') return target.type === 'text' ? target.text : ''
  return readColorProperty(target, property) ?? ''
}

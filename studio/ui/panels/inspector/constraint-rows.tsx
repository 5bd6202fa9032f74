/*
 * Draws a choice row for each axis and applies a choice to all the given layers that have no
 * parent. A layer without a stored choice reads as `auto`, and choosing `auto` removes the entry
 * again, so the default is kept as absence rather than as a value.
 */
import type { Constraints, TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from './choice-rows'
import { mixedPropertyValue } from './mixed-value'
import { commitPatch } from './property-edits'

const CHOICES = {
  horizontal: ['auto', 'left', 'center', 'right', 'stretch', 'scale'],
  vertical: ['auto', 'top', 'center', 'bottom', 'stretch', 'scale'],
} as const

/** How layers follow a canvas of another size; those with a parent follow their parent. */
export function ConstraintRows({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // Layers with a parent are left out of both the shown value and the edit, so they neither cause
  // a mixed value nor get constraints they would not use.
  const free = items.filter((item) => !item.transformParent?.parentItemId)
  if (free.length === 0) return null
  return (['horizontal', 'vertical'] as const).map((axis) => (
    <ChoiceRow<string>
      key={axis}
      label={translate(`editor.layoutSection.constraints.${axis}`)}
      value={mixedPropertyValue(free, ({ constraints }) => constraints?.[axis], 'auto')}
      placeholder={translate('editor.layoutSection.constraints.mixed')}
      options={CHOICES[axis].map((value: string) => ({
        value,
        label: translate(`editor.layoutSection.constraints.${axis}Options.${value}`),
      }))}
      onChange={(value) =>
        commitPatch(
          free.map(({ id }) => id),
          ({ constraints }) => ({ constraints: constrain(constraints, axis, value) }),
          'SET_CONSTRAINTS',
        )
      }
    />
  ))
}

/** An axis without a choice goes by where the layer sits. */
function constrain(before: Constraints | undefined, axis: string, value: string): Constraints | undefined {
  // From `{ horizontal: 'left', vertical: 'top' }`, setting horizontal to `auto` leaves `{
  // vertical: 'top' }`; setting vertical to `auto` as well gives `undefined`, not an empty object.
  const others = Object.entries(before ?? {}).filter(([other]) => other !== axis)
  const next = value === 'auto' ? others : [...others, [axis, value]]
  return next.length > 0 ? Object.fromEntries(next) : undefined
}

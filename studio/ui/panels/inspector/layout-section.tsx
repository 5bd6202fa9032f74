import { useMemo } from 'react'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { SwitchRow } from './choice-rows'
import { ConstraintRows } from './constraint-rows'
import { liveValueOf } from './live-values'
import { mixedPropertyValue } from './mixed-value'
import { commitPatch, type PropertyChanges } from './property-edits'
import { NumberRow, PairRow } from './property-fields'
import { PropertySection } from './property-rows'

type LayoutSwitch = 'aspectRatioLocked' | 'flipHorizontal' | 'flipVertical'

/** The box of the layers, and how it follows another canvas. */
export function LayoutSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = useMemo(() => items.map(({ id }) => id), [items])
  const pictures = useMemo(() => items.filter(({ type }) => type !== 'controller'), [items])
  const pictureIds = useMemo(() => pictures.map(({ id }) => id), [pictures])
  const switchRow = (field: LayoutSwitch, label: string) => (
    <SwitchRow
      label={label}
      checked={mixedPropertyValue(pictures, (item) => switchValue(item, field), false)}
      onChange={(isOn) => commitPatch(pictureIds, (item) => ({ transform: withField(item, field, isOn) }))}
    />
  )
  return (
    <PropertySection
      title={translate('editor.inspector.layout', { defaultValue: 'Layout' })}
      defaultOpen={items.some(({ constraints }) => constraints !== undefined)}
    >
      <PairRow
        itemIds={itemIds}
        label={translate('editor.inspector.size', { defaultValue: 'Size' })}
        properties={['width', 'height']}
        marks={['W', 'H']}
        changesOf={resizeInProportion}
      />
      {pictures.length > 0 && (
        <>
          {switchRow(
            'aspectRatioLocked',
            translate('editor.inspector.keepRatio', { defaultValue: 'Keep ratio' }),
          )}
          <PairRow
            itemIds={pictureIds}
            label={translate('editor.inspector.anchor', { defaultValue: 'Anchor' })}
            properties={['anchorX', 'anchorY']}
            marks={['X', 'Y']}
          />
          <NumberRow
            itemIds={pictureIds}
            property="cornerRadius"
            label={translate('editor.inspector.cornerRadius', { defaultValue: 'Corners' })}
          />
        </>
      )}
      <NumberRow
        itemIds={itemIds}
        property="skew"
        label={translate('editor.inspector.skew', { defaultValue: 'Skew' })}
      />
      <NumberRow
        itemIds={itemIds}
        property="skewAxis"
        label={translate('editor.inspector.skewAxis', { defaultValue: 'Skew axis' })}
      />
      {pictures.length > 0 && (
        <>
          {switchRow(
            'flipHorizontal',
            translate('editor.inspector.flipHorizontal', { defaultValue: 'Flip sideways' }),
          )}
          {switchRow(
            'flipVertical',
            translate('editor.inspector.flipVertical', { defaultValue: 'Flip upside down' }),
          )}
        </>
      )}
      <ConstraintRows items={items} />
    </PropertySection>
  )
}

function resizeInProportion(property: string, value: number): PropertyChanges {
  const other = property === 'width' ? 'height' : 'width'
  return (item) => {
    const before = Number(liveValueOf(item.id, property))
    const otherBefore = Number(liveValueOf(item.id, other))
    const isTied = switchValue(item, 'aspectRatioLocked') && before > 0
    return { [property]: value, ...(isTied && { [other]: (otherBefore * value) / before }) }
  }
}

function switchValue({ type, transform }: TimelineItem, field: LayoutSwitch): boolean {
  const isTiedByHabit = field === 'aspectRatioLocked' && type !== 'shape' && type !== 'controller'
  return transform?.[field] ?? isTiedByHabit
}

function withField({ transform }: TimelineItem, field: LayoutSwitch, isOn: boolean): ItemTransform {
  return { ...(transform as ItemTransform), [field]: isOn }
}

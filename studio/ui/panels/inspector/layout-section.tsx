import { THREE_D_CAPABLE } from '@quobrix/agent-core/catalogue/properties'
import { FlipHorizontal2, FlipVertical2 } from 'lucide'
import { useMemo } from 'react'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { setLayerSwitches } from '@/editing/structure/layer-fields'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { SwitchRow } from './choice-rows'
import { ConstraintRows } from './constraint-rows'
import { mixedPropertyValue } from './mixed-value'
import { commitPatch } from './property-edits'
import { NumberRow, PairRow } from './property-fields'
import { PropertyRow, PropertySection } from './property-rows'

const FlipSidewaysIcon = createIcon(FlipHorizontal2, 'FlipSidewaysIcon')
const FlipUpsideDownIcon = createIcon(FlipVertical2, 'FlipUpsideDownIcon')

/** How the box of the layers is shaped, and how it follows another canvas. */
export function LayoutSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = useMemo(() => items.map(({ id }) => id), [items])
  const pictures = useMemo(() => items.filter(({ type }) => type !== 'controller'), [items])
  const pictureIds = useMemo(() => pictures.map(({ id }) => id), [pictures])
  return (
    <PropertySection
      title={translate('editor.inspector.layout')}
      defaultOpen={items.some(({ constraints }) => constraints !== undefined)}
    >
      {pictures.length > 0 && (
        <>
          <SwitchRow
            label={translate('editor.inspector.keepRatio')}
            checked={mixedPropertyValue(pictures, isRatioKept, true)}
            onChange={(isOn) => setSwitch(pictures, 'aspectRatioLocked', isOn)}
          />
          <PairRow
            itemIds={pictureIds}
            label={translate('editor.inspector.anchor')}
            properties={['anchorX', 'anchorY']}
            marks={['X', 'Y']}
          />
          <NumberRow
            itemIds={pictureIds}
            property="cornerRadius"
            label={translate('editor.inspector.cornerRadius')}
          />
        </>
      )}
      <NumberRow itemIds={itemIds} property="skew" label={translate('editor.inspector.skew')} />
      <NumberRow itemIds={itemIds} property="skewAxis" label={translate('editor.inspector.skewAxis')} />
      {pictures.length > 0 && (
        <>
          <FlipRow items={pictures} />
          {pictures.every(({ type }) => THREE_D_CAPABLE.includes(type)) && (
            <SwitchRow
              label={translate('editor.inspector.threeD')}
              checked={mixedPropertyValue(pictures, (item) => item.threeD, false)}
              onChange={(isOn) => setLayerSwitches(pictureIds, { threeD: isOn })}
            />
          )}
          <SwitchRow
            label={translate('editor.inspector.motionBlur')}
            checked={mixedPropertyValue(pictures, (item) => item.motionBlur, false)}
            onChange={(isOn) => commitPatch(pictureIds, () => ({ motionBlur: isOn || undefined }))}
          />
        </>
      )}
      <ConstraintRows items={items} />
    </PropertySection>
  )
}

function FlipRow({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const label = translate('editor.inspector.flip')
  const buttons = [
    {
      field: 'flipHorizontal',
      name: translate('editor.inspector.flipHorizontal'),
      icon: FlipSidewaysIcon,
    },
    {
      field: 'flipVertical',
      name: translate('editor.inspector.flipVertical'),
      icon: FlipUpsideDownIcon,
    },
  ] as const
  return (
    <PropertyRow label={label}>
      {buttons.map(({ field, name, icon: Icon }) => {
        const isFlipped = mixedPropertyValue(items, ({ transform }) => transform?.[field], false)
        return (
          <Button
            key={field}
            variant="secondary"
            size="icon-xs"
            aria-label={name}
            aria-pressed={isFlipped}
            data-tooltip={name}
            onClick={() => setSwitch(items, field, isFlipped !== true)}
          >
            <Icon />
          </Button>
        )
      })}
    </PropertyRow>
  )
}

/** Pictures keep their ratio unless told otherwise, shapes and groups do not. */
export function isRatioKept({ type, transform }: TimelineItem): boolean {
  return transform?.aspectRatioLocked ?? (type !== 'shape' && type !== 'controller')
}

export function setSwitch(
  items: readonly TimelineItem[],
  field: 'aspectRatioLocked' | 'flipHorizontal' | 'flipVertical',
  isOn: boolean,
): void {
  commitPatch(
    items.map(({ id }) => id),
    ({ transform }) => ({ transform: { ...(transform as ItemTransform), [field]: isOn } }),
  )
}

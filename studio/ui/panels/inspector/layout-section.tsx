/*
 * Builds the layout part of the inspector: ratio, anchor, corners, skew, flips, switches and
 * constraints. Controllers are kept out of most rows, so those read and write the pictures subset,
 * while skew takes all items. Ratio and flips live in transform and are written through setSwitch.
 * Constraints are handled one axis at a time and skip layers that have a parent.
 */
import { THREE_D_CAPABLE } from '@quobrix/agent-core/catalogue/properties'
import { FlipHorizontal2, FlipVertical2 } from 'lucide'
import { useMemo } from 'react'
import { keysIn } from '@/base/translate'
import type { Constraints, ItemTransform, TimelineItem } from '@/document/records'
import { setLayerSwitches } from '@/editing/structure/layer-fields'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { idsOf } from './clip-ids'
import { mixedPropertyValue } from './mixed-value'
import { commitPatch } from './property-edits'
import { NumberRow, PairRow } from './property-fields'
import { PropertyRow, PropertySection } from './property-rows'

/**
 * Each option is paired with its text key. 'auto' is offered on both axes but not stored:
 * constrain removes the axis instead.
 */
const CHOICES = {
  horizontal: keysIn('editor.layoutSection.constraints.horizontalOptions', [
    'auto',
    'left',
    'center',
    'right',
    'stretch',
    'scale',
  ]),
  vertical: keysIn('editor.layoutSection.constraints.verticalOptions', [
    'auto',
    'top',
    'center',
    'bottom',
    'stretch',
    'scale',
  ]),
} as const

const FlipSidewaysIcon = createIcon(FlipHorizontal2, 'FlipSidewaysIcon')
const FlipUpsideDownIcon = createIcon(FlipVertical2, 'FlipUpsideDownIcon')

/** How the box of the layers is shaped, and how it follows another canvas. */
export function LayoutSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const itemIds = idsOf(items)
  // Everything but controllers counts as a picture here, shapes and texts included. The ids below
  // come from the same subset, so these edits leave chosen controllers alone.
  const pictures = useMemo(() => items.filter(({ type }) => type !== 'controller'), [items])
  const pictureIds = idsOf(pictures)
  // The section starts open if any layer has constraints. The 3D switch needs every picture to be
  // of a capable type, so one that is not hides it for all. Motion blur is stored as true or
  // undefined, which makes switching it off the same as never having set it.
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
  // as const keeps each field a literal, so it can both index transform and be passed to
  // setSwitch.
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
    <PropertyRow label={translate('editor.inspector.flip')}>
      {buttons.map(({ field, name, icon: Icon }) => {
        // This is true, false or 'mixed', all of which aria-pressed accepts. A click on 'mixed'
        // flips every layer, as 'mixed' !== true gives true, and the next click clears them all.
        const isFlipped = mixedPropertyValue(items, ({ transform }) => transform?.[field], false)
        return (
          <IconButton
            icon={Icon}
            key={field}
            variant="secondary"
            label={name}
            aria-pressed={isFlipped}
            onClick={() => setSwitch(items, field, isFlipped !== true)}
          />
        )
      })}
    </PropertyRow>
  )
}

/** Pictures keep their ratio unless told otherwise, shapes and groups do not. */
export function isRatioKept({ type, transform }: TimelineItem): boolean {
  // A stored value wins, even false, because ?? falls back only when nothing is set. An image
  // without one gives true and a shape without one gives false.
  return transform?.aspectRatioLocked ?? (type !== 'shape' && type !== 'controller')
}

export function setSwitch(
  items: readonly TimelineItem[],
  field: 'aspectRatioLocked' | 'flipHorizontal' | 'flipVertical',
  isOn: boolean,
): void {
  // The other transform fields are copied along, since the patch carries a whole transform and not
  // just the flag. Every layer gets the same isOn, so layers that differed agree afterwards.
  commitPatch(idsOf(items), ({ transform }) => ({
    transform: { ...(transform as ItemTransform), [field]: isOn },
  }))
}

/** How layers follow a canvas of another size; those with a parent follow their parent. */
function ConstraintRows({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // Layers with a parent are dropped from both reading and writing, so a mixed choice changes only
  // the free ones. If none is free, no rows are drawn.
  const free = items.filter((item) => !item.transformParent?.parentItemId)
  if (free.length === 0) return null
  // One row for each axis, and each edits its own axis only. A layer without a choice there reads
  // as 'auto'.
  return (['horizontal', 'vertical'] as const).map((axis) => (
    <ChoiceRow<string>
      key={axis}
      label={translate(`editor.layoutSection.constraints.${axis}`)}
      value={mixedPropertyValue(free, ({ constraints }) => constraints?.[axis], 'auto')}
      placeholder={translate('editor.layoutSection.constraints.mixed')}
      options={CHOICES[axis].map(([value, key]) => [value, translate(key)])}
      onChange={(value) =>
        commitPatch(
          idsOf(free),
          ({ constraints }) => ({ constraints: constrain(constraints, axis, value) }),
          'SET_CONSTRAINTS',
        )
      }
    />
  ))
}

/** An axis without a choice goes by where the layer sits. */
function constrain(before: Constraints | undefined, axis: string, value: string): Constraints | undefined {
  // Works on a list of entries, so the constraints object passed in is not changed.
  const others = Object.entries(before ?? {}).filter(([other]) => other !== axis)
  // From left and top, setting horizontal to 'auto' leaves only vertical: 'top'. Setting it to
  // 'right' keeps vertical and adds the new value.
  const next = value === 'auto' ? others : [...others, [axis, value]]
  // Once both axes are 'auto' nothing is left, and undefined is returned rather than an empty
  // object. LayoutSection relies on this when it tests constraints against undefined to decide
  // whether to start open.
  return next.length > 0 ? Object.fromEntries(next) : undefined
}

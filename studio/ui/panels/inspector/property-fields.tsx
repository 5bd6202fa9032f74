/*
 * Draws the rows for numbers, sliders, pairs and colours that can have keys, for one clip or
 * several. The number rows share `useNumberProperty`, which reads the live values, converts them
 * to what the field shows and returns the handlers with the key toggle. Changes under way are
 * previewed, finished ones committed. `ColorControlRow` leaves the storing to its caller, so it
 * serves colours without keys as well.
 */
import { type ReactNode, useRef } from 'react'
import type { PropertyValue } from '@/editing/records'
import { IconButton } from '@/ui/kit/button'
import { classNames } from '@/ui/kit/class-names'
import { ColorField } from '@/ui/kit/color-field'
import { colorToHex } from '@/ui/kit/color-sampling'
import { NumberField } from '@/ui/kit/number-field'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'
import { useTriedValue } from '@/ui/kit/use-tried-value'
import { GroupedKeyframeToggleButton, KeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { type FieldFormat, fieldFormatOf, toShown } from './field-format'
import { liveValueOf, useLiveValues } from './live-values'
import { sharedValue } from './mixed-value'
import { cancelPreview, commitProperties, type PropertyChanges, previewProperties } from './property-edits'
import './property-fields.css'
import { PropertyRow, ResetIcon } from './property-rows'

interface PropertyFieldProps {
  itemIds: readonly string[]
  property: string
  label: string
}

interface SliderRowProps extends PropertyFieldProps {
  /**
   * Left out, the format is looked up by the property.
   */
  format?: FieldFormat
  tooltip?: string
}

interface NumberRowProps extends SliderRowProps {
  /** What a clip shows while it has no value of its own. */
  initialOf?(itemId: string): number
}

/** A number at the playhead with its key diamond. */
export function NumberRow({ label, tooltip, ...field }: NumberRowProps) {
  const { itemIds, property, format, initialOf } = field
  // Undefined in place of `changesOf` keeps the default, which writes this property alone.
  const { number, toggle } = useNumberProperty(itemIds, property, format, undefined, initialOf)
  return (
    <PropertyRow label={label} tooltip={tooltip} property={property} headerAction={toggle}>
      <NumberField label={label} {...number} />
    </PropertyRow>
  )
}

/** The same for a number whose ends matter more than its value. */
export function SliderRow({ label, tooltip, ...field }: SliderRowProps) {
  const { number, toggle } = useNumberProperty(field.itemIds, field.property, field.format)
  const { tried, setTried, commitTried } = useTriedValue<number>()
  // The slider takes no cancel handler, while the number field beside it gets all of `number`,
  // including that one.
  const { unit, onCancel: _onCancel, ...slider } = number
  // While the slider moves, its own number wins over the live one, so both controls agree at once.
  // For mixed values the thumb stands at the minimum, or at 0 without one, and the number field
  // still says mixed.
  const value = tried ?? number.value
  // A percent sign is left out of the narrow field; another unit is shown and gets the wider one.
  const isPercent = unit === '%'
  return (
    <PropertyRow label={label} tooltip={tooltip} property={field.property} headerAction={toggle}>
      <Slider
        label={label}
        {...slider}
        value={value === 'mixed' ? (slider.min ?? 0) : value}
        onLiveChange={(next) => {
          // Set before the preview, so the row does not wait for the live values to come back.
          setTried(next)
          slider.onLiveChange(next)
        }}
        onCommit={(next) => commitTried(next, slider.onCommit)}
      />
      <NumberField
        className={classNames('quobrix-slider-number', isPercent ? undefined : 'quobrix-slider-number-wide')}
        label={label}
        {...number}
        value={value}
        unit={isPercent ? undefined : unit}
      />
    </PropertyRow>
  )
}

interface PairRowProps {
  itemIds: readonly string[]
  label: string
  properties: readonly [string, string]
  /**
   * Goes behind the label of each field, and stands in the field itself when both share a row.
   */
  marks: readonly [string, string]
  /** The layer follows the typing. */
  liveTyping?: boolean
  /** What else changes with one of the two. */
  changesOf?(property: string, value: number): PropertyChanges
}

/** Two numbers that belong together. Of several clips each number is keyed by itself, as they may differ. */
export function PairRow(props: PairRowProps) {
  const { itemIds, label, properties, marks, liveTyping, changesOf } = props
  const translate = useTranslate()
  // Both hooks run before the branch below, so their order holds when the number of clips changes.
  const first = useNumberProperty(itemIds, properties[0], undefined, changesOf)
  const second = useNumberProperty(itemIds, properties[1], undefined, changesOf)
  const fields = [first, second] as const
  if (itemIds.length > 1) {
    return fields.map(({ number, toggle }, at) => (
      <PropertyRow
        key={properties[at]}
        label={`${label} ${marks[at]}`}
        property={properties[at]}
        headerAction={toggle}
      >
        <NumberField label={`${label} ${marks[at]}`} liveTyping={liveTyping} {...number} />
      </PropertyRow>
    ))
  }
  // One toggle keys both numbers together. With at most one clip left here, the first value is
  // that clip's own, and a missing one is keyed as 0. These are the stored values, not the ones
  // converted for display.
  const toggle = (
    <GroupedKeyframeToggleButton
      itemIds={itemIds}
      entries={fields.map(({ values }, at) => ({ property: properties[at]!, value: Number(values[0] ?? 0) }))}
      labels={{
        add: translate('editor.inspector.keyPair', { label }),
        remove: translate('editor.inspector.unkeyPair', {
          label,
        }),
      }}
    />
  )
  return (
    <PropertyRow label={label} property={properties.join(' ')} headerAction={toggle}>
      {fields.map(({ number }, at) => (
        <NumberField
          key={properties[at]}
          label={`${label} ${marks[at]}`}
          mark={marks[at]}
          liveTyping={liveTyping}
          {...number}
          unit={undefined}
        />
      ))}
    </PropertyRow>
  )
}

interface ColorRowProps extends PropertyFieldProps {
  /** Puts back what the colour is without a change by hand. */
  onReset?(): void
}

export function ColorRow({ itemIds, property, label, onReset }: ColorRowProps) {
  const values = useLiveValues(itemIds, property)
  // Of several clips the row shows the first colour that is set.
  const color = hexOf(values.find((value) => value !== undefined))
  // The inner function ignores the item, so all clips get the same colour.
  const change = (next: string) => () => ({ [property]: next })
  return (
    <ColorControlRow
      label={label}
      property={property}
      headerAction={
        <KeyframeToggleButton
          itemIds={itemIds}
          property={property}
          getCurrentValue={(id) => liveValueOf(id, property) ?? color}
        />
      }
      color={color}
      onReset={onReset}
      onPreview={(next) => previewProperties(itemIds, change(next))}
      onCancel={() => cancelPreview(itemIds)}
      onCommit={(next) => commitProperties(itemIds, change(next))}
    />
  )
}

interface ColorControlRowProps {
  label: string
  /**
   * Missing for a colour that is not kept under a property key.
   */
  property?: string
  headerAction?: ReactNode
  color: string
  onReset?(): void
  onPreview(color: string): void
  onCancel(): void
  onCommit(color: string): void
}

/** A colour, wherever it is stored. */
export function ColorControlRow(props: ColorControlRowProps) {
  const { label, property, headerAction, onReset, onPreview, onCancel, onCommit } = props
  const translate = useTranslate()
  const { tried, setTried, commitTried } = useTriedValue<string>()
  // The tried colour stays in front of the caller's while a change is under way.
  const color = tried ?? hexOf(props.color)
  /** The colour from before the changes under way: the field gives it again when they are cancelled. */
  const before = useRef<string | null>(null)
  return (
    <PropertyRow label={label} property={property} headerAction={headerAction}>
      <ColorField
        label={label}
        color={color}
        onLiveChange={(next) => {
          // Only the first change sets it, so it keeps the colour from the start. Beginning at
          // `#112233`, a move to `#445566` is previewed; when `#112233` comes again, that is taken
          // as a cancel and the preview is dropped instead of renewed.
          before.current ??= color
          if (next !== before.current) {
            setTried(next)
            onPreview(next)
            return
          }
          before.current = null
          setTried(null)
          onCancel()
        }}
        onCommit={(next) => {
          // Cleared so that the next change starts from the colour it then finds, not from this
          // one.
          before.current = null
          commitTried(next, onCommit)
        }}
      />
      {onReset && (
        <IconButton label={translate('editor.inspector.resetColor')} icon={ResetIcon} onClick={onReset} />
      )}
    </PropertyRow>
  )
}

function hexOf(stored: PropertyValue | undefined): string {
  const text = String(stored ?? '')
  // The short form is doubled digit by digit: `#1af` becomes `#11aaff`.
  if (/^#[0-9a-f]{3}$/i.test(text)) return text.replace(/[0-9a-f]/gi, '$&$&')
  // Other texts with a hash pass unchanged, whatever their length. The rest, such as a colour
  // name, is converted, and what cannot be converted becomes black.
  return text.startsWith('#') ? text : (colorToHex(text) ?? '#000000')
}

function useNumberProperty(
  itemIds: readonly string[],
  property: string,
  format: FieldFormat = fieldFormatOf(property),
  changesOf: (property: string, value: number) => PropertyChanges = (key, value) => () => ({ [key]: value }),
  initialOf?: NumberRowProps['initialOf'],
) {
  // These stay as stored, each distinct value once, and are returned too because `PairRow` keys
  // them without conversion.
  const values = useLiveValues(itemIds, property)
  const shown = initialOf && values.includes(undefined) ? itemIds.map(initialOf) : values
  // Shown numbers less than a tenth of a step apart count as one value: with a step of 1, 20 and
  // 20.05 show as 20, whereas 20 and 20.2 are mixed.
  const { scale, step, unit, min, max } = format
  // Undoes the scale before anything is written: at a scale of 100, a shown 37 is stored as 0.37.
  // Preview and commit both pass through here, so they cannot differ in it.
  const change = (shown: number) => changesOf(property, shown / scale)
  return {
    values,
    number: {
      value: sharedValue(
        Array.from(new Set(shown), (value) => toShown(Number(value ?? 0), format)),
        step / 10,
      ),
      step,
      unit,
      min,
      max,
      onLiveChange: (shown: number) => previewProperties(itemIds, change(shown)),
      onCommit: (shown: number) => commitProperties(itemIds, change(shown)),
      onCancel: () => cancelPreview(itemIds),
    },
    toggle: (
      <KeyframeToggleButton
        itemIds={itemIds}
        property={property}
        getCurrentValue={initialOf && ((id) => liveValueOf(id, property) ?? initialOf(id))}
      />
    ),
  }
}

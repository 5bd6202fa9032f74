/*
 * Draws the setting rows for the look of captions: sliders, colours and choices. A slider or
 * colour row tells trying a value from committing it, so a drag can be followed live and recorded
 * once at its end. The keyed colour row wraps the plain one, takes its shown colour from the
 * keyframes if there are some, and sends both kinds of change to the property edits of the
 * inspector.
 */
import { type ComponentProps, type ReactNode, useState } from 'react'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { formatDecimals } from '@/ui/kit/number-text'
import { Segmented } from '@/ui/kit/segmented'
import { Slider } from '@/ui/kit/slider'
import { KeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { useLiveValues } from '../inspector/live-values'
import { cancelPreview, commitProperties, previewProperties } from '../inspector/property-edits'
import { ColorControlRow } from '../inspector/property-fields'
import { PropertyRow } from '../inspector/property-rows'

interface LookSliderRowProps {
  label: string
  value: number
  min: number
  max: number
  step: number
  suffix?: string
  onLiveChange(value: number): void
  onCommit(value: number): void
}

export function LookSliderRow(props: LookSliderRowProps) {
  const { label, value, min, max, step, suffix = '', onLiveChange, onCommit } = props
  // Holds the value during a drag and is null otherwise. The test is for null, so a draft of 0
  // still wins over the value from the props. The commit drops the draft, and from then on the row
  // shows what the props say.
  const [draft, setDraft] = useState<number | null>(null)
  const shown = draft ?? value
  return (
    <PropertyRow label={label}>
      <Slider
        label={label}
        value={shown}
        min={min}
        max={max}
        step={step}
        onLiveChange={(next) => {
          setDraft(next)
          onLiveChange(next)
        }}
        onCommit={(next) => {
          setDraft(null)
          onCommit(next)
        }}
      />
      <output className="quobrix-caption-reading">{`${formatDecimals(shown, step < 1 ? 2 : 0)}${suffix}`}</output>
    </PropertyRow>
  )
}

interface LookColorRowProps {
  label: string
  color: string
  action?: ReactNode
  /** Null when the colour stays as it was. */
  onTry(color: string | null): void
  onCommit(color: string): void
}

export function LookColorRow({ label, color, action, onTry, onCommit }: LookColorRowProps) {
  return (
    <ColorControlRow
      label={label}
      headerAction={action}
      color={color}
      onPreview={onTry}
      onCancel={() => onTry(null)}
      onCommit={onCommit}
    />
  )
}

interface KeyedColorRowProps {
  label: string
  captionIds: readonly string[]
  property: 'captionColor' | 'captionActiveColor' | 'captionEmphasisColor'
  /** Of the look, where there are no keys. */
  color: string
}

/** A colour of the look that can have keys. */
export function KeyedColorRow({ label, captionIds, property, color }: KeyedColorRowProps) {
  // One caption with a key for this property is enough. A lane whose keys have all been removed
  // does not count, and the row goes back to the colour of the look.
  const isKeyed = useStore(KeyframesStore, (state) =>
    captionIds.some((id) =>
      state
        .getKeyframesForItem(id)
        ?.properties.some((lane) => lane.property === property && lane.keyframes.length > 0),
    ),
  )
  const [live] = useLiveValues(captionIds, property)
  // The live value is used just for keyed colours and when it is a string; otherwise the colour of
  // the look stands in. The keyframe button reads this same value, so a new key takes the colour
  // on show.
  const shown = isKeyed && typeof live === 'string' ? live : color
  const change = (next: string) => () => ({ [property]: next })
  return (
    <LookColorRow
      label={label}
      color={shown}
      action={<KeyframeToggleButton itemIds={captionIds} property={property} getCurrentValue={() => shown} />}
      onTry={(next) => (next ? previewProperties(captionIds, change(next)) : cancelPreview(captionIds))}
      onCommit={(next) => commitProperties(captionIds, change(next))}
    />
  )
}

interface SegmentedRowProps<Value extends string> {
  label: string
  value: Value
  options: ComponentProps<typeof Segmented<Value>>['options']
  onChange(value: Value): void
}

/**
 * Everything but the label goes straight to the control, and Value ties the type of the options to
 * what onChange receives.
 */
export function SegmentedRow<Value extends string>({ label, ...choice }: SegmentedRowProps<Value>) {
  return (
    <PropertyRow label={label}>
      <Segmented label={label} {...choice} />
    </PropertyRow>
  )
}

/*
 * Shows the settings of one behaviour and reports edits as whole new behaviour objects, with
 * removal going through a callback of its own. It keeps no draft: values come from the behaviour
 * passed in, so an edit shows only once the owner has stored it and passed it back. The field
 * tables decide most of the rows, while the target, the layer to read and the direction along a
 * path are handled here. A numeric row splits in two when both its field and the target property
 * are pairs.
 */
import { Trash2 } from 'lucide'
import { isVectorProperty } from '@/animation/properties/vector-components'
import { entriesOf } from '@/base/entries-of'
import type { TextIn } from '@/base/translate'
import type { LayerBehaviour, TimelineItem } from '@/document/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { NumberField } from '@/ui/kit/number-field'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import {
  allowedTargets,
  BEHAVIOUR_CHOICES,
  BEHAVIOUR_FIELDS,
  type BehaviourField,
  fieldValue,
  layerFieldOf,
  retargetBehaviour,
  withField,
} from './behaviour-fields'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { PropertyRow } from './property-rows'

interface BehaviourRowProps {
  behaviour: LayerBehaviour
  /** What the layer offers to be moved. */
  properties: readonly string[]
  otherLayers: readonly TimelineItem[]
  /**
   * Receives the complete behaviour, not a patch, so the owner can put it in place of the old one.
   */
  onChange(behaviour: LayerBehaviour): void
  onRemove(): void
}

export function BehaviourRow(props: BehaviourRowProps) {
  const { behaviour, properties, otherLayers, onChange, onRemove } = props
  const translate = useTranslate()
  const text = (key: TextIn<'editor.behaviours'>, values?: Record<string, string>) =>
    translate(`editor.behaviours.${key}`, values)
  const { targetProperty } = behaviour
  const type = text(`types.${behaviour.type}`)
  const allowed = allowedTargets(behaviour.type, properties)
  // A stored target that isn't allowed stays in the list, ahead of the rest, so the choice can
  // still show it: scale with only position allowed gives scale, position.
  const targets = allowed.includes(targetProperty) ? allowed : [targetProperty, ...allowed]
  // Null leaves out the layer row, as for an audio behaviour whose source is the mix.
  const layerField = layerFieldOf(behaviour)
  return (
    <section className="quobrix-effect" aria-label={type} data-enabled={behaviour.enabled || undefined}>
      <header>
        <span>{type}</span>
        <Switch
          aria-label={text('enabled', { type })}
          checked={behaviour.enabled}
          onCheckedChange={(enabled) => onChange({ ...behaviour, enabled })}
        />
        <Button variant="ghost" size="icon-xs" aria-label={text('remove', { type })} onClick={onRemove}>
          <RemoveIcon />
        </Button>
      </header>
      <ChoiceRow
        label={text('target')}
        value={targetProperty}
        options={targets.map((value) => [
          value,
          isVectorProperty(value) ? text(`vectors.${value}`) : keyframePropertyLabel(value),
        ])}
        onChange={(next) => onChange(retargetBehaviour(behaviour, next))}
      />
      {layerField && (
        <LayerRow
          value={String(fieldValue(behaviour, layerField) || '')}
          layers={layerField === 'pathItemId' ? otherLayers.filter(isShape) : otherLayers}
          onChange={(id) => onChange(withField(behaviour, layerField, id))}
        />
      )}
      {entriesOf(BEHAVIOUR_CHOICES[behaviour.type] ?? {}).map(([key, values]) => (
        <ChoiceRow
          key={key}
          label={translate(`editor.behaviours.fields.${key}`)}
          value={String(fieldValue(behaviour, key))}
          options={values.map((value) => [value, translate(`editor.behaviours.options.${value}`)])}
          onChange={(value) => onChange(withField(behaviour, key, value))}
        />
      ))}
      {BEHAVIOUR_FIELDS[behaviour.type].map((field) => (
        <BehaviourFieldRow key={field.key} behaviour={behaviour} field={field} onChange={onChange} />
      ))}
      {behaviour.type === 'follow-path' && (
        <SwitchRow
          label={text('fields.orientToPath')}
          checked={behaviour.orientToPath}
          onChange={(orientToPath) => onChange({ ...behaviour, orientToPath })}
        />
      )}
    </section>
  )
}

const RemoveIcon = createIcon(Trash2, 'RemoveIcon')

interface LayerRowProps {
  /**
   * Empty while no layer is chosen: fieldValue gives 0 for an absent id, which the caller turns
   * into an empty string.
   */
  value: string
  layers: readonly TimelineItem[]
  onChange(id: string): void
}

/**
 * With no layers to offer it shows a text in place of an empty choice. A layer without a label is
 * listed by its id.
 */
function LayerRow({ value, layers, onChange }: LayerRowProps) {
  const translate = useTranslate()
  const label = translate('editor.behaviours.layer')
  if (layers.length === 0) {
    return <PropertyRow label={label}>{translate('editor.behaviours.noLayer')}</PropertyRow>
  }
  return (
    <ChoiceRow
      label={label}
      value={value}
      options={layers.map((layer) => [layer.id, layer.label || layer.id])}
      onChange={onChange}
    />
  )
}

interface BehaviourFieldRowProps {
  behaviour: LayerBehaviour
  field: BehaviourField
  onChange(behaviour: LayerBehaviour): void
}

/** Two numbers where the behaviour moves a pair, else one. */
function BehaviourFieldRow({ behaviour, field, onChange }: BehaviourFieldRowProps) {
  const translate = useTranslate()
  const { key, pair, min, max, step } = field
  const label = translate(`editor.behaviours.fields.${key}`)
  const value = fieldValue(behaviour, key)
  // A plain number stands for both halves: 5 becomes { x: 5, y: 5 }, and setting X to 8 then
  // commits { x: 8, y: 5 }. Where one number is enough, x alone is shown and the commit stores a
  // plain number.
  const point = typeof value === 'object' ? value : { x: value, y: value }
  // Live changes and cancelling do nothing here, so dragging or typing leaves the behaviour alone
  // until the commit.
  const limits = { min, max, step, onLiveChange: () => {}, onCancel: () => {} }
  return (
    <PropertyRow label={label}>
      {pair && isVectorProperty(behaviour.targetProperty) ? (
        (['x', 'y'] as const).map((axis) => (
          <NumberField
            key={axis}
            label={`${label} ${axis.toUpperCase()}`}
            mark={axis.toUpperCase()}
            value={point[axis]}
            {...limits}
            onCommit={(next) => onChange(withField(behaviour, key, { ...point, [axis]: next }))}
          />
        ))
      ) : (
        <NumberField
          label={label}
          value={point.x}
          {...limits}
          onCommit={(next) => onChange(withField(behaviour, key, next))}
        />
      )}
    </PropertyRow>
  )
}

/**
 * Narrows the layers offered to follow-path, whose path has to come from a shape.
 */
function isShape({ type }: TimelineItem): boolean {
  return type === 'shape'
}

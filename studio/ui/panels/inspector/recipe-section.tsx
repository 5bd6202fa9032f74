/*
 * Shows one row for each control of a group's recipe and runs the recipe again when a value is
 * committed. A row's value comes from the local changes first, then from the recipe's stored
 * values, then from the control's default. Previews touch only the local changes; a commit also
 * rebuilds the layers and drops its local value once that has ended.
 */
import type { GraphicControl, GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { RecipeSpec } from '@quobrix/agent-core/plan/recipes'
import { useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { ControllerItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { LiveTextField } from './graphic/live-text-field'
import { ColorControlRow } from './property-fields'
import { NumberFieldRow, PropertyRow, PropertySection } from './property-rows'

type Value = GraphicValues[string]

interface ControlRowProps {
  control: GraphicControl
  value: Value
  onShow(value: Value): void
  onCommit(value: Value): void
  onCancel(): void
}

/** The settings of the script that made a group of layers; a change makes them anew. */
export function RecipeSection({ group }: { group: ControllerItem & { recipe: RecipeSpec } }) {
  const { name, controls, values } = group.recipe
  /** What is being changed, and what the layers don't show yet. */
  const [changed, setChanged] = useState<GraphicValues>({})
  // Stands after the hook, since React needs the same hooks in each render.
  if (controls.length === 0) return null
  // Builds on the state before it, so changes to two controls in quick succession both stay.
  const show = (id: string, value: Value) => setChanged((before) => ({ ...before, [id]: value }))
  // With its key gone, the row falls back to the stored value.
  const forget = (id: string) => setChanged(({ [id]: _, ...rest }) => rest)
  const commit = async (id: string, value: Value) => {
    // Holds the new value in the row while the rebuild runs; without it, the old one would show
    // until the group is updated.
    show(id, value)
    const { regenerateRecipeWithValues } = await import('@/creation/scripts/recipe-rebuild')
    // Only the changed control is handed over, not the other local values, which may be previews.
    const problem = await regenerateRecipeWithValues(group.id, { [id]: value }, openTimelineCanvas())
    if (problem) notices.error(errorText(problem))
    // The person may have gone on during the wait. If 5 was committed and the row shows 8 by now,
    // 8 isn't 5 and stays; if it still shows 5, the entry goes. This holds after a failure, too,
    // so the row then returns to what is stored.
    setChanged((now) => {
      const { [id]: latest, ...rest } = now
      return latest === value ? rest : now
    })
  }
  return (
    <PropertySection title={name}>
      {controls.map((control) => (
        <ControlRow
          key={control.id}
          control={control}
          value={changed[control.id] ?? values[control.id] ?? control.default}
          onShow={(value) => show(control.id, value)}
          onCommit={(value) => commit(control.id, value)}
          onCancel={() => forget(control.id)}
        />
      ))}
    </PropertySection>
  )
}

/**
 * A value may be of another type than its control needs, so each case converts it first. Switches
 * and choices have no preview and commit at once.
 */
function ControlRow({ control, value, onShow, onCommit, onCancel }: ControlRowProps) {
  const { label } = control
  const live = { onLiveChange: onShow, onCommit, onCancel }
  switch (control.kind) {
    case 'number': {
      const { min, max, step } = control
      return <NumberFieldRow label={label} value={Number(value)} min={min} max={max} step={step} {...live} />
    }
    case 'color':
      return (
        <ColorControlRow
          label={label}
          color={String(value)}
          onPreview={onShow}
          onCommit={onCommit}
          onCancel={onCancel}
        />
      )
    case 'boolean':
      return <SwitchRow label={label} checked={value === true} onChange={onCommit} />
    case 'enum':
      return (
        <ChoiceRow
          label={label}
          value={String(value)}
          options={control.options.map((option) => [option, option])}
          onChange={onCommit}
        />
      )
    // The empty handler must come after the spread to replace the one in `live`: typing then
    // changes nothing here until the commit.
    case 'text':
      return (
        <PropertyRow label={label}>
          <LiveTextField label={label} value={String(value)} {...live} onLiveChange={() => {}} />
        </PropertyRow>
      )
  }
}

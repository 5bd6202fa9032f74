/*
 * Shows whether the selected clips are protected from the agent and, for a single layer, which of
 * its fields a person has changed. Both facts are read from the `ownership` record on the items,
 * so the section keeps no state of its own. The switch writes to all selected items through
 * `commitPatch`, while a reset goes to the one layer through `resetToAgentVersion`.
 */
import type { TextKey } from '@/base/translate'
import { resetToAgentVersion } from '@/document/core/ownership-commands'
import type { ItemOwnership, TimelineItem } from '@/document/records'
import { IconButton } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { keyframePropertyLabel } from '@/ui/timeline/keyframes/property-labels'
import { SwitchRow } from './choice-rows'
import { idsOf } from './clip-ids'
import { mixedPropertyValue } from './mixed-value'
import { commitPatch } from './property-edits'
import { PropertyRow, PropertySection, ResetIcon } from './property-rows'

/** Fields that are no property of their own, by the key of their name. */
const FIELD_NAMES: Readonly<Record<string, TextKey>> = {
  text: 'editor.textSection.text',
  color: 'editor.inspector.color',
  fontFamily: 'editor.inspector.font',
  fontWeight: 'editor.inspector.weight',
  blendMode: 'editor.inspector.blend',
  effects: 'keyframes.groups.effects',
  layerStyles: 'keyframes.groups.style',
  crop: 'keyframes.groups.crop',
  textAnimators: 'keyframes.groups.textAnimators',
  textMotion: 'textMotion.sectionTitle',
}

interface AgentSectionProps {
  items: readonly TimelineItem[]
  /** The only one, beside what is linked to it. */
  layer: TimelineItem | undefined
}

/** What the agent may do with the clips, and the way back to what it made of one. */
export function AgentSection({ items, layer }: AgentSectionProps) {
  const translate = useTranslate()
  // The keys of `manual` name the changed fields. Without a layer or marks the list is empty, and
  // no rows or reset buttons appear.
  const changed = Object.keys(layer?.ownership?.manual ?? {})
  // May also stand for clips that differ, so the section opens on anything but false, not just on
  // true.
  const isProtected = mixedPropertyValue(items, ({ ownership }) => ownership?.protected, false)
  const nameOf = (field: string) =>
    FIELD_NAMES[field] ? translate(FIELD_NAMES[field]) : keyframePropertyLabel(field)
  // Gives no button without a layer. A row hands over its own field and the header all of them;
  // the header button appears from two changes on, as with one it would do the same as the row's.
  const reset = (fields: readonly string[], label: string) =>
    layer && (
      <IconButton label={label} icon={ResetIcon} onClick={() => resetToAgentVersion(layer.id, fields)} />
    )
  return (
    <PropertySection
      title={translate('editor.agentSection.title')}
      defaultOpen={changed.length > 0 || isProtected !== false}
      headerAction={changed.length > 1 && reset(changed, translate('editor.agentSection.resetAll'))}
    >
      <SwitchRow
        label={translate('editor.agentSection.protect')}
        tooltip={translate('editor.layerTree.protected')}
        checked={isProtected}
        onChange={(on) =>
          commitPatch(idsOf(items), ({ ownership }) => ({ ownership: withProtection(ownership, on) }))
        }
      />
      {changed.map((field) => (
        <PropertyRow
          key={field}
          label={nameOf(field)}
          headerAction={reset([field], translate('editor.agentSection.reset', { name: nameOf(field) }))}
        >
          {translate('editor.agentSection.changed')}
        </PropertyRow>
      ))}
    </PropertySection>
  )
}

/**
 * Builds a new record for one item and leaves its other marks in place. Turning protection off
 * removes the key instead of storing false: `{ madeByAgent, protected }` becomes `{ madeByAgent
 * }`, and `{ protected }` alone becomes undefined, so that no empty record is left on the clip.
 */
function withProtection(ownership: ItemOwnership | undefined, isOn: boolean): ItemOwnership | undefined {
  const { protected: _, ...marks } = ownership ?? {}
  if (isOn) return { ...marks, protected: true }
  return Object.keys(marks).length > 0 ? marks : undefined
}

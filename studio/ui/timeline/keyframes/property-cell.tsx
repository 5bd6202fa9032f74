/*
 * Renders the head of one key row: a label that makes the property active, a lock, the value field
 * and the key toggle. The active property and the locks live in KeyframeEditorStore, so this cell
 * reads them from there and its buttons write them back. The kind of the row decides which toggle
 * it gets and whether it can be linked.
 */
import { Lock, LockOpen } from 'lucide'
import { useStore } from '@/base/use-store'
import type { TimelineItem } from '@/document/records'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { KeyframeEditorStore } from './editor-store'
import type { KeyRow } from './key-rows'
import { DiscreteKeyframeToggleButton, KeyframeToggleButton } from './keyframe-toggle'
import { KeyframeValueField } from './keyframe-value-field'
import { keyframePropertyLabel, keyframePropertyShortLabel } from './property-labels'
import { PropertyLinkButton } from './property-link'

/**
 * Created once at module level, so the icon components keep their identity between renders.
 */
const LockedIcon = createIcon(Lock, 'LockedIcon')
const UnlockedIcon = createIcon(LockOpen, 'UnlockedIcon')

/** A row's name, its value at the playhead and its diamond. */
export function PropertyCell({ item, row }: { item: TimelineItem; row: KeyRow }) {
  const translate = useTranslate()
  const { property } = row
  // The selector comes down to a boolean for this row alone, so the cell deals with its own lock
  // and not with the whole set.
  const isLocked = useStore(KeyframeEditorStore, (state) => state.lockedProperties.has(property))
  const isActive = useStore(KeyframeEditorStore, (state) => state.activeProperty === property)
  const label = keyframePropertyLabel(property)
  const itemIds = [item.id]
  // Names what a click will do, while aria-pressed on the button tells the present state.
  const lockLabel = isLocked
    ? translate('timeline.keyframeEditor.unlockProperty', { label })
    : translate('timeline.keyframeEditor.lockProperty', { label })
  // Only number rows carry the data-link attributes, under the same condition as their link
  // button. An inactive row gets undefined for data-active because React would write false out as
  // text, and the attribute would still be there. A lock disables the value field and the toggle;
  // the label, the link button and the lock itself keep working.
  return (
    <div
      className="quobrix-keyframe-property"
      data-active={isActive || undefined}
      {...(row.kind === 'number' && { 'data-link-item-id': item.id, 'data-link-property': property })}
    >
      <button
        type="button"
        className="quobrix-keyframe-label"
        aria-pressed={isActive}
        data-tooltip=""
        onClick={() => KeyframeEditorStore.setState({ activeProperty: property })}
      >
        {keyframePropertyShortLabel(property)}
      </button>
      <span className="quobrix-keyframe-tools">
        {row.kind === 'number' && <PropertyLinkButton itemId={item.id} property={property} />}
        <button
          type="button"
          aria-label={lockLabel}
          aria-pressed={isLocked}
          data-tooltip={lockLabel}
          onClick={() => KeyframeEditorStore.getState().setLocked([property], !isLocked)}
        >
          {isLocked ? <LockedIcon size={12} /> : <UnlockedIcon size={12} />}
        </button>
      </span>
      <KeyframeValueField item={item} property={property} label={label} disabled={isLocked} />
      {row.kind === 'stepped' ? (
        <DiscreteKeyframeToggleButton itemIds={itemIds} property={property} disabled={isLocked} />
      ) : (
        <KeyframeToggleButton itemIds={itemIds} property={property} disabled={isLocked} />
      )}
    </div>
  )
}

/*
 * Gives a layer two ways to choose its parent: a whip dragged onto another row, and a menu. Both
 * end in setParentAtShownFrame, the menu by way of applyParentChoice, and both show a refused link
 * as an error notice.
 */
import type { PointerEvent } from 'react'
import { notices } from '@/base/notices'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { LongChoice } from '@/ui/kit/long-choice'
import { useTranslate } from '@/ui/kit/use-translate'
import { PickWhipLine, usePickWhipDrag } from '@/ui/timeline/keyframes/pick-whip'
import { SpiralIcon } from '@/ui/timeline/keyframes/property-link'
import {
  applyParentChoice,
  canBeParented,
  parentIdOf,
  resolveParentPickTarget,
  setParentAtShownFrame,
} from './parent-link'

/**
 * Stands for no parent among the menu's string values, and is turned back into undefined when
 * chosen.
 */
const NO_PARENT = '-'

/** A whip to drag to another layer's row, and the list of all layers. */
export function ParentControl({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  const { drag, begin } = useParentPickWhip()
  const parentId = parentIdOf(item)
  const whipLabel = translate('editor.compose.parentWhip')
  // The empty span keeps the control's place in the row. This return has to stay below the hooks,
  // which must run on each render.
  if (!canBeParented(item)) return <span className="quobrix-motion-parent" />
  return (
    <span className="quobrix-motion-parent">
      <button
        type="button"
        className="quobrix-motion-whip"
        aria-label={whipLabel}
        aria-pressed={parentId !== undefined}
        data-tooltip={parentId ? `${whipLabel}. ${translate('editor.compose.unparentHint')}` : whipLabel}
        onPointerDown={(event) => begin(event, item.id, parentId !== undefined)}
      >
        <SpiralIcon size={14} />
      </button>
      <PickWhipLine drag={drag} />
      <ParentMenu item={item} parentId={parentId} />
    </span>
  )
}

/** Control or Command and a press take the parent away, with Alt to where the layer's own values put it. */
function useParentPickWhip() {
  const translate = useTranslate()
  const whip = usePickWhipDrag<string, string>({
    hoverAttribute: 'data-transform-parent-link-hover',
    rejectionHoverAttribute: 'data-transform-parent-link-rejected',
    // The resolver gets the translate function, so a rejection already holds the finished text
    // that onReject shows.
    resolveTarget: (x, y, childItemId) => resolveParentPickTarget(x, y, childItemId, translate),
    onCommit: (childItemId, parentItemId, { altKey }) =>
      setParentAtShownFrame(childItemId, parentItemId, altKey ? 'restore-local' : 'preserve-world'),
    onReject: (_childItemId, message) => notices.error(message),
  })
  const begin = (press: PointerEvent<HTMLElement>, childItemId: string, hasParent: boolean) => {
    // Only the main button counts; others neither start a drag nor remove the parent.
    if (press.button !== 0) return
    if (!press.ctrlKey && !press.metaKey) {
      whip.begin(press, childItemId)
      return
    }
    // From here the press is a command and not a drag, so the whip is never begun. A layer without
    // a parent is left as it is.
    press.preventDefault()
    if (hasParent) {
      setParentAtShownFrame(childItemId, undefined, press.altKey ? 'restore-local' : 'preserve-world')
    }
  }
  return { drag: whip.drag, begin }
}

function ParentMenu({ item, parentId }: { item: TimelineItem; parentId: string | undefined }) {
  const translate = useTranslate()
  // Selects the name and not the parent itself, so the menu follows a rename but not the parent's
  // other changes. A parent that is not in the store gives undefined, and the menu then shows the
  // text for none.
  const parentName = useStore(ItemsStore, ({ itemById }) => {
    const parent = itemById.get(parentId ?? '')
    return parent && nameOf(parent)
  })
  const none = translate('editor.compose.noParent')
  return (
    <LongChoice
      label={translate('editor.compose.parent')}
      value={parentId ?? NO_PARENT}
      name={parentName ?? none}
      isEmpty={parentName === undefined}
      readOptions={() => {
        // Read from the store when the menu asks, without a subscription. Layers that would close
        // a circle are still listed; choosing one is refused with a notice.
        const others = ItemsStore.getState().items.filter(
          (other) => other.id !== item.id && canBeParented(other),
        )
        return [[NO_PARENT, none], ...others.map((other) => [other.id, nameOf(other)] as const)]
      }}
      onChange={(value) => applyParentChoice(item.id, value === NO_PARENT ? undefined : value, translate)}
    />
  )
}

/**
 * Falls back to the untranslated type, as the refusal texts do.
 */
function nameOf({ label, type }: TimelineItem): string {
  return label || type
}

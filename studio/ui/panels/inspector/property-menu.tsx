/*
 * Keeps the state of a menu that switches auto-keying for properties and clears their keyframes.
 * The hook returns a handler and a menu element, and the caller has to use both: the handler only
 * stores where the pointer was and which property keys the row bears, and the menu opens from that
 * state. The items work on every pair of a clip and a property, so one choice reaches all the
 * given clips.
 */
import { type MouseEvent, useState } from 'react'
import { animatablePropertiesOf } from '@/animation/properties/animatable-properties'
import type { Point } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { AutoKeyingStore, isAutoKeyed } from '@/editing/keys/auto-keyframes'
import { clearLanes } from '@/editing/keys/keyframe-commands'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { ContextMenu, DropdownMenuCheckboxItem, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'

/** The menu of the property rows: how their changes are keyed. */
export function usePropertyMenu(items: readonly TimelineItem[]) {
  const [open, setOpen] = useState<{ at: Point; properties: string[] } | null>(null)
  const openMenu = (event: MouseEvent) => {
    const target = event.target as HTMLElement
    // The pointer can hit a label, a button or a field, so the search goes up to the nearest row
    // that names its keys. A row without a `property` has no such attribute and gets no menu.
    const keys = target.closest<HTMLElement>('[data-property]')?.dataset.property
    // A field that is being typed in has the browser's own menu.
    if (!keys || target === document.activeElement) return
    event.preventDefault()
    // A row can stand for several properties: "x y" becomes ['x', 'y'].
    setOpen({ at: { x: event.clientX, y: event.clientY }, properties: keys.split(' ') })
  }
  const menu = (
    <ContextMenu at={open?.at ?? null} onClose={() => setOpen(null)}>
      {open && <KeyingItems items={items} properties={open.properties} />}
    </ContextMenu>
  )
  return { openMenu, menu }
}

/** For some properties, or for all that the clips can animate. */
export function KeyingItems({
  items,
  properties,
}: {
  items: readonly TimelineItem[]
  properties?: readonly string[]
}) {
  const translate = useTranslate()
  const propertiesOf = (item: TimelineItem) => properties ?? animatablePropertiesOf(item)
  // One pair that isn't auto-keyed unchecks the box, so choosing it then arms all pairs, also
  // those armed before.
  const isArmed = useStore(AutoKeyingStore, () =>
    items.every((item) => propertiesOf(item).every((property) => isAutoKeyed(item.id, property))),
  )
  const keyframesByItemId = useStore(KeyframesStore, (state) => state.keyframesByItemId)
  // Each entry bears the name of the lane that was found, not the one asked for. Clips without
  // keyframes and properties without a lane add nothing, and an empty list disables the clear
  // item.
  const lanes = items.flatMap((item) => {
    const keyframes = keyframesByItemId.get(item.id)
    if (!keyframes) return []
    return propertiesOf(item).flatMap((property) => {
      const lane = findKeyframeLane(keyframes, property)
      return lane ? [{ itemId: item.id, property: lane.property }] : []
    })
  })
  const arm = (on: boolean) =>
    AutoKeyingStore.getState().setArmed(
      items.flatMap((item) => propertiesOf(item).map((property) => ({ itemId: item.id, property }))),
      on,
    )
  // All lanes go in one history command, however many clips they belong to.
  const clear = () => runHistoryCommand('CLEAR_KEYFRAMES', () => clearLanes(lanes))
  return (
    <>
      <DropdownMenuCheckboxItem checked={isArmed} onCheckedChange={arm}>
        {translate('editor.inspector.autoKey')}
      </DropdownMenuCheckboxItem>
      <DropdownMenuItem disabled={lanes.length === 0} onSelect={clear}>
        <span className="quobrix-menu-mark" />
        {translate('editor.inspector.clearKeyframes')}
      </DropdownMenuItem>
    </>
  )
}

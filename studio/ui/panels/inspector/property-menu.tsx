import { type MouseEvent, useState } from 'react'
import { animatablePropertiesOf } from '@/animation/properties/animatable-properties'
import type { Point } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { AutoKeyingStore } from '@/editing/keys/auto-keyframes'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { ContextMenu, DropdownMenuCheckboxItem, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'

/** The menu of the property rows: how their changes are keyed. */
export function usePropertyMenu(items: readonly TimelineItem[]) {
  const [open, setOpen] = useState<{ at: Point; properties: string[] } | null>(null)
  const openMenu = (event: MouseEvent) => {
    const target = event.target as HTMLElement
    const keys = target.closest<HTMLElement>('[data-property]')?.dataset.property
    // A field that is being typed in has the browser's own menu.
    if (!keys || target === document.activeElement) return
    event.preventDefault()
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
  const armed = useStore(AutoKeyingStore, (state) => state.armed)
  const keyframesByItemId = useStore(KeyframesStore, (state) => state.keyframesByItemId)
  const targets = items.flatMap((item) =>
    (properties ?? animatablePropertiesOf(item)).map((property) => ({ itemId: item.id, property })),
  )
  const isArmed = targets.every(({ itemId, property }) => armed.has(`${itemId}:${property}`))
  const lanes = targets.flatMap(({ itemId, property }) => {
    const lane = findKeyframeLane(keyframesByItemId.get(itemId), property)
    return lane ? [{ itemId, property: lane.property }] : []
  })
  const clear = () =>
    HistoryStore.getState().group({ type: 'CLEAR_KEYFRAMES' }, () => {
      for (const { itemId, property } of lanes) removeKeyframesForProperty(itemId, property)
    })
  return (
    <>
      <DropdownMenuCheckboxItem
        checked={isArmed}
        onCheckedChange={(on) => {
          for (const { itemId, property } of targets) {
            AutoKeyingStore.getState().setArmed(itemId, property, on)
          }
        }}
      >
        {translate('editor.inspector.autoKey')}
      </DropdownMenuCheckboxItem>
      <DropdownMenuItem disabled={lanes.length === 0} onSelect={clear}>
        <span className="quobrix-menu-mark" />
        {translate('editor.inspector.clearKeyframes')}
      </DropdownMenuItem>
    </>
  )
}

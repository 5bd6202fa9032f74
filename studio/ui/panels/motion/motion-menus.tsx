/*
 * Draws the two context menus of the motion panel, one for layers and one for keys. Both take the
 * place where they open and a callback for closing; what the entries act on comes from the stores,
 * not from props, except for renaming. Layer entries go partly through `clipHotkeys`, which the
 * timeline shares, while duplicating and pasting call this panel's own functions for copies. The
 * caller therefore has to settle the selection before it opens either menu.
 */
import type { Point } from '@/base/geometry'
import type { TextIn } from '@/base/translate'
import { isGroupController } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { easingLabel } from '@/locales/catalogue-names'
import { ContextMenu, DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { clipHotkeys } from '@/ui/timeline/clip-hotkeys'
import { ClipClipboardStore } from '@/ui/timeline/clips/clip-clipboard'
import { INTERPOLATION_IDS } from '@/ui/timeline/keyframes/interpolation-controls'
import { MenuRow } from '@/ui/timeline/menu-row'
import { duplicateLayers, pasteLayers } from './layer-copies'
import { MotionPanelStore } from './motion-panel-store'
import { easeSelectedMotionKeys, removeSelectedMotionKeys, setSelectedMotionEasing } from './selected-keys'

interface MenuProps {
  at: Point
  onClose(): void
}

/** For the selected layers; `itemId` is the one under the pointer. */
export function LayerContextMenu({ at, itemId, onClose }: MenuProps & { itemId: string }) {
  const translate = useTranslate()
  const text = (name: TextIn<'editor.compose'>) => translate(`editor.compose.${name}`)
  // The stores are read without subscribing, so the menu works with the selection and items of its
  // last render.
  const { itemById } = ItemsStore.getState()
  const ids = SelectionStore.getState().selectedItemIds
  // An id without an item is dropped here, so it can neither allow nor prevent grouping.
  const selected = ids.flatMap((id) => itemById.get(id) ?? [])
  // One audio or adjustment layer in the selection is enough to disable grouping, and so is an
  // empty selection.
  const canGroup =
    selected.length > 0 && !selected.some(({ type }) => type === 'audio' || type === 'adjustment')
  // Renaming only notes the id of the layer under the pointer in `MotionPanelStore`; the other
  // entries work on the whole selection. An entry that goes through `clipHotkeys` does nothing
  // when no handler is set for it.
  return (
    <ContextMenu at={at} onClose={onClose}>
      <MenuRow label={text('rename')} onSelect={() => MotionPanelStore.setState({ renamedItemId: itemId })} />
      <MenuRow
        label={text('groupSelected')}
        hotkey="GROUP_LAYERS"
        disabled={!canGroup}
        onSelect={() => clipHotkeys.GROUP_LAYERS?.()}
      />
      {selected.some(isGroupController) && (
        <MenuRow hotkey="UNGROUP_LAYERS" onSelect={() => clipHotkeys.UNGROUP_LAYERS?.()} />
      )}
      <DropdownMenuSeparator />
      <MenuRow hotkey="DUPLICATE" onSelect={() => duplicateLayers(ids)} />
      <MenuRow hotkey="COPY" onSelect={() => clipHotkeys.COPY?.()} />
      <MenuRow
        hotkey="PASTE"
        disabled={ClipClipboardStore.getState().itemsClipboard === null}
        onSelect={() => pasteLayers(PlaybackStore.getState().currentFrame)}
      />
      <DropdownMenuSeparator />
      <MenuRow hotkey="DELETE" variant="destructive" onSelect={() => clipHotkeys.DELETE?.()} />
    </ContextMenu>
  )
}

/** For all selected keys, of whatever layers. */
export function MotionKeyMenu({ at, onClose }: MenuProps) {
  const translate = useTranslate()
  const text = (name: TextIn<'timeline.keyframeEditor'>) => translate(`timeline.keyframeEditor.${name}`)
  // No entry gets the key under the pointer, so that key must already be selected when the menu
  // opens.
  return (
    <ContextMenu at={at} onClose={onClose}>
      <MenuRow label={text('easyEase')} hotkey="EASY_EASE" onSelect={() => easeSelectedMotionKeys('both')} />
      <MenuRow
        label={text('easyEaseIn')}
        hotkey="EASY_EASE_IN"
        onSelect={() => easeSelectedMotionKeys('in')}
      />
      <MenuRow
        label={text('easyEaseOut')}
        hotkey="EASY_EASE_OUT"
        onSelect={() => easeSelectedMotionKeys('out')}
      />
      <DropdownMenuSeparator />
      {INTERPOLATION_IDS.map((easing) => (
        <MenuRow key={easing} label={easingLabel(easing)} onSelect={() => setSelectedMotionEasing(easing)} />
      ))}
      <DropdownMenuSeparator />
      <MenuRow hotkey="DELETE" variant="destructive" onSelect={removeSelectedMotionKeys} />
    </ContextMenu>
  )
}

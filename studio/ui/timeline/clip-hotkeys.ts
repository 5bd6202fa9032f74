import type { HotkeyCommand } from '@/base/hotkeys'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { removeItems } from '@/document/core/item-commands'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { linkItems, unlinkItems } from '@/editing/clips/links'
import { rippleDeleteItems } from '@/editing/clips/ripple'
import { joinItems, splitAtPlayhead } from '@/editing/clips/split'
import { removeTransitions } from '@/editing/clips/transition-commands'
import { markerHotkeys } from '@/editing/interaction/timeline-keys'
import { groupItemsInBox, ungroupItems } from '@/editing/structure/groups'
import { ClipClipboardStore } from './clips/clip-clipboard'
import { addCrossfade } from './clips/cut-crossfade'
import { clearKeyframes } from './keyframes/clear-keyframes'
import { revealItems } from './viewport/reveal'

/** What keys do to the selected clips, or to the transition or the marker that is selected in their place. */
export const clipHotkeys: Partial<Record<HotkeyCommand, () => void>> = {
  SPLIT_AT_PLAYHEAD: splitAtPlayhead,
  ADD_CROSSFADE: () => addCrossfade(selectedIds()),
  JOIN_CLIPS: () => joinItems(selectedIds()),
  LINK_AUDIO_VIDEO: () => linkItems(selectedIds()),
  UNLINK_AUDIO_VIDEO: () => unlinkItems(selectedIds()),
  GROUP_LAYERS: groupSelected,
  UNGROUP_LAYERS: () => ungroupItems({ groupItemIds: selectedIds(), ...currentPose() }),
  CLEAR_KEYFRAMES: () => clearKeyframes(selectedIds()),
  CUT: () => {
    copySelected()
    deleteSelected()
  },
  COPY: copySelected,
  PASTE: () => pasteAt(PlaybackStore.getState().currentFrame),
  DUPLICATE: duplicateSelected,
  SELECT_ALL: selectAll,
  CLEAR_SELECTION: () => SelectionStore.getState().clearSelection(),
  DELETE: deleteSelected,
  RIPPLE_DELETE: () => rippleDeleteItems(selectedIds()),
}

function selectedIds(): string[] {
  return SelectionStore.getState().selectedItemIds
}

function copySelected(): void {
  ClipClipboardStore.getState().copyClips(selectedIds())
}

function pasteAt(frame: number): void {
  ClipClipboardStore.getState().pasteClips(frame)
  const { itemById } = ItemsStore.getState()
  revealItems(selectedIds().flatMap((id) => itemById.get(id) ?? []))
}

/** Right behind the selected clips; the clipboard stays as it is. */
function duplicateSelected(): void {
  const { itemById } = ItemsStore.getState()
  const ends = selectedIds()
    .flatMap((id) => itemById.get(id) ?? [])
    .map(itemEnd)
  if (ends.length === 0) return
  const { itemsClipboard, copyClips } = ClipClipboardStore.getState()
  copyClips(selectedIds())
  pasteAt(Math.max(...ends))
  ClipClipboardStore.setState({ itemsClipboard })
}

function selectAll(): void {
  const items = ItemsStore.getState().items.filter((item) => !isTrackLocked(item.trackId))
  SelectionStore.getState().selectItems(items.map((item) => item.id))
}

function deleteSelected(): void {
  const { selectedTransitionId, selectedMarkerId } = SelectionStore.getState()
  if (selectedTransitionId) removeTransitions([selectedTransitionId])
  else if (selectedMarkerId) markerHotkeys.REMOVE_MARKER?.run()
  else {
    const { linkedSelectionEnabled } = useTimelineStore.getState()
    const { items } = ItemsStore.getState()
    removeItems(linkedSelectionEnabled ? expandToLinkGroups(items, selectedIds()) : selectedIds())
  }
}

function groupSelected(): void {
  const group = groupItemsInBox({ childItemIds: selectedIds(), ...currentPose() })
  if (group) SelectionStore.getState().selectItems([group.id])
}

function currentPose() {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { width, height, fps } = getTimelineForComposition(activeCompositionId)
  return { frame: PlaybackStore.getState().currentFrame, canvas: { width, height, fps } }
}

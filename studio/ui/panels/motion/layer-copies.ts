import { runHistoryCommand } from '@/document/core/history'
import { copyItems } from '@/document/core/item-copies'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { SelectionStore } from '@/document/core/selection-store'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem, Track } from '@/document/records'
import { cloneItemKeyframes } from '@/editing/clips/keyframe-copies'
import {
  bringShaders,
  type ClipClipboard,
  ClipClipboardStore,
  pasteGraphicClipboard,
  withoutEditedComposition,
} from '@/ui/timeline/clips/clip-clipboard'

/** Where they are, each copy on a track of its own. */
export function duplicateLayers(itemIds: readonly string[]): void {
  const { itemById, tracks } = ItemsStore.getState()
  const items = itemIds.flatMap((id) => itemById.get(id) ?? [])
  const { keyframes } = KeyframesStore.getState()
  pasteOnNewTracks('DUPLICATE_ITEMS', { items, tracks, keyframes, shaders: [] }, 0)
}

export function pasteLayers(frame: number): void {
  const { itemsClipboard } = ClipClipboardStore.getState()
  const clipboard = itemsClipboard && withoutEditedComposition(itemsClipboard)
  if (clipboard) {
    void pasteGraphicClipboard(clipboard, (placeable) => pasteOnNewTracks('PASTE_ITEMS', placeable, frame))
  }
}

/** The copies are selected. */
function pasteOnNewTracks(type: string, source: ClipClipboard, pasteFrame: number): void {
  const { items } = source
  if (items.length === 0) return
  const { tracks, setTracks, _addItems } = ItemsStore.getState()
  const maxOrder = Math.max(-1, ...tracks.map(({ order }) => order))
  const newTracks = items.map((item, index) =>
    makeCopyTrack(
      item,
      source.tracks.find(({ id }) => id === item.trackId),
      maxOrder + index + 1,
    ),
  )
  runHistoryCommand(
    type,
    () => {
      setTracks([...tracks, ...newTracks])
      const brought = bringShaders(source)
      const copies = copyItems(
        brought.items,
        items.map(({ from }, at) => ({ from: Math.max(0, pasteFrame + from), trackId: newTracks[at]!.id })),
      ).map((copy) => ({ ...copy, originId: copy.id }))
      const idOfCopy = new Map(items.map(({ id }, at) => [id, copies[at]!.id]))
      _addItems(copies)
      const { keyframes, setKeyframes } = KeyframesStore.getState()
      const animation = brought.keyframes.flatMap((container) => {
        const copyId = idOfCopy.get(container.itemId)
        return copyId ? cloneItemKeyframes(container, copyId, idOfCopy) : []
      })
      if (animation.length > 0) setKeyframes([...keyframes, ...animation])
      SelectionStore.getState().selectItems(copies.map(({ id }) => id))
    },
    { count: items.length },
  )
}

/** With the switches of the track that the layer comes from. */
function makeCopyTrack({ label, type }: TimelineItem, source: Track | undefined, order: number): Track {
  const track = createTrack({ tracks: [], kind: type === 'audio' ? 'audio' : 'video', order, source })
  return { ...track, name: `${source?.name ?? (label || type)} copy` }
}

import {
  isSameTarget,
  type PointedTargetInput,
  PointedTargetStore,
} from '@/conversation/targets/pointed-targets'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { CaptionSelectionStore } from '../captions/caption-selection'
import { TextRangeStore } from '../text/text-range'

/** Lets the next message point at the line, word or letters that are selected, until the answer is called. */
export function followSelectedPart(): () => void {
  const follow = () => {
    const selectedPart = findSelectedPart()
    if (isSameTarget(selectedPart, PointedTargetStore.getState().selectedPart)) return
    PointedTargetStore.setState({ selectedPart })
  }
  const stores = [SelectionStore, CaptionSelectionStore, TextRangeStore]
  const ends = stores.map((store) => store.subscribe(follow))
  follow()
  return () => {
    for (const end of ends) end()
    PointedTargetStore.setState({ selectedPart: null })
  }
}

function findSelectedPart(): PointedTargetInput | null {
  const { selectedItemIds } = SelectionStore.getState()
  const { range } = TextRangeStore.getState()
  if (range && selectedItemIds.length === 1 && selectedItemIds[0] === range.itemId) {
    return { kind: 'text', ...range }
  }
  const { selected, shownIds } = CaptionSelectionStore.getState()
  if (!selected) return null
  const { captionId: itemId, cueId, wordId } = selected
  const caption = ItemsStore.getState().itemById.get(itemId)
  if (caption?.type !== 'subtitle') return null
  // With nothing selected on the timeline, the line that the editor of captions shows as selected is meant.
  const isMeant =
    selectedItemIds.length === 0
      ? shownIds.includes(itemId)
      : selectedItemIds.some((id) => id === itemId || id === caption.source.clipId)
  return isMeant ? { kind: 'caption', itemId, cueId, ...(wordId && { wordId }) } : null
}

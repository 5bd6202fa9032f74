import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { requestWords } from '@/ui/panels/inspector/words-request'
import { EditorLayoutStore } from './layout-store'

/** Puts the person into the words of the one selected text layer, ready to type over them. */
export function editSelectedWords(): void {
  const [itemId, ...others] = SelectionStore.getState().selectedItemIds
  const item = ItemsStore.getState().itemById.get(itemId ?? '')
  if (item?.type !== 'text' || others.length > 0 || isTrackLocked(item.trackId)) return
  requestWords(item.id, translate('editor.textSection.text'))
  EditorLayoutStore.getState().showInspector()
}

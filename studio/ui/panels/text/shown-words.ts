import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TextItem } from '@/document/records'
import { routeToTextChange, shownTextChange, withTextChange } from '@/document/values/text-changes'
import { nameByWords } from './name-by-words'

/** The words that the layer says at the playhead, and the patch that changes those. */
export function useShownWords(item: TextItem): {
  shown: TextItem
  patchOf(update: Partial<TextItem>): Partial<TextItem>
} {
  const change = useStore(PlaybackStore, ({ currentFrame }) =>
    shownTextChange(item, currentFrame - item.from),
  )
  return {
    shown: withTextChange(item, change),
    patchOf: (update) => nameByWords(item, routeToTextChange(item, change, update)),
  }
}

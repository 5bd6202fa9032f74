import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { watchCuts } from '@/editing/cut-notice'
import { tellRefusal } from '@/editing/refusals'
import type { SourceRange } from '@/storage/records'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { removeWordsFromItems } from '@/text/speech/removal'
import type { CaptionPhrase } from './caption-phrases'
import { CaptionSelectionStore, type SelectedWord } from './caption-selection'
import { removeWord } from './word-keys'

/** The words of one clip that go together. */
interface WordCut extends SourceRange {
  clipId: string
  count: number
  startFrame: number
}

const log = createLogger('WordCuts')

export function wordKey({ captionId, cueId, wordId }: SelectedWord): string {
  return `${captionId} ${cueId} ${wordId}`
}

/** Selects all words from the one where the selection began to this one. */
export function extendSelection(phrases: readonly CaptionPhrase[], to: SelectedWord, from = anchor()): void {
  const keys = phrases.flatMap(({ caption, cue, words }) =>
    words.map(({ id }) => wordKey({ captionId: caption.id, cueId: cue.id, wordId: id })),
  )
  const ends = [from ?? to, to].map((word) => keys.indexOf(wordKey(word)))
  if (ends.includes(-1)) return
  const span = { anchor: from ?? to, keys: new Set(keys.slice(Math.min(...ends), Math.max(...ends) + 1)) }
  CaptionSelectionStore.setState({ selected: null, typing: null, span })
}

function anchor(): SelectedWord | undefined {
  const { selected, span } = CaptionSelectionStore.getState()
  if (span) return span.anchor
  return selected?.wordId ? { ...selected, wordId: selected.wordId } : undefined
}

/** What the selected words are in the footage; captions without a clip have none. */
export function selectedCuts(phrases: readonly CaptionPhrase[], keys: ReadonlySet<string>): WordCut[] {
  const cuts = new Map<string, WordCut>()
  if (keys.size === 0) return []
  for (const { caption, cue, words } of phrases) {
    if (!isTranscriptCaption(caption)) continue
    const { clipId } = caption.source
    for (const { id, startSeconds, endSeconds, startFrame } of words) {
      if (!keys.has(wordKey({ captionId: caption.id, cueId: cue.id, wordId: id }))) continue
      const cut = cuts.get(clipId) ?? { clipId, count: 0, start: startSeconds, end: endSeconds, startFrame }
      cuts.set(clipId, {
        ...cut,
        count: cut.count + 1,
        start: Math.min(cut.start, startSeconds),
        end: Math.max(cut.end, endSeconds),
        startFrame: Math.min(cut.startFrame, startFrame),
      })
    }
  }
  return [...cuts.values()]
}

/** Deletes words: out of the film, or out of captions that belong to no clip. */
export function deleteWords(phrases: readonly CaptionPhrase[], keys: ReadonlySet<string>): void {
  const cuts = selectedCuts(phrases, keys)
  if (cuts.length > 0) {
    cutOut(cuts)
    return
  }
  HistoryStore.getState().group({ type: 'EDIT_CAPTIONS' }, () => {
    for (const { caption, cue, words } of phrases) {
      for (const { id } of words) {
        const place = { captionId: caption.id, cueId: cue.id, wordId: id }
        if (keys.has(wordKey(place))) removeWord(place)
      }
    }
  })
}

/** Cuts the words out of the film with all that is seen and heard meanwhile; the playhead waits at the joint. */
export function cutOut(cuts: readonly WordCut[]): void {
  const clipIds = cuts.map(({ clipId }) => clipId)
  const select = selectionAfterCut(clipIds)
  const tellCuts = watchCuts(clipIds)
  if (removeRanges(cuts) === 0) return
  const count = cuts.reduce((sum, cut) => sum + cut.count, 0)
  if (!tellCuts()) notices.success(translate('transcript.wordsCut', { count }))
  select()
  CaptionSelectionStore.getState().select(null)
  PlaybackStore.getState().setCurrentFrame(Math.min(...cuts.map(({ startFrame }) => startFrame)))
}

/** Answers how many pieces went; tells why where there are none. */
function removeRanges(cuts: readonly WordCut[]): number {
  try {
    const ranges = new Map(cuts.map(({ clipId, start, end }) => [clipId, [{ start, end }]]))
    const removal = removeWordsFromItems(ranges)
    tellRefusal(removal)
    const { removedRangeCount = 0 } = removal
    if (removal.ok && removedRangeCount === 0) notices.info(translate('transcript.toastNothingRemoved'))
    return removedRangeCount
  } catch (error) {
    log.warn('The words could not be cut out', error)
    notices.error(translate('transcript.toastRemoveFailed'))
    return 0
  }
}

/** Selected clips stay selected with all their pieces, or the editor would lose the lines behind the cut. */
function selectionAfterCut(clipIds: readonly string[]): () => void {
  const { itemById: before } = ItemsStore.getState()
  const { selectedItemIds } = SelectionStore.getState()
  const origins = new Set(clipIds.map((id) => before.get(id)?.originId ?? id))
  return () => {
    if (selectedItemIds.length === 0) return
    const { items, itemById } = ItemsStore.getState()
    const pieces = items.filter(({ id, originId }) => !before.has(id) && originId && origins.has(originId))
    SelectionStore.getState().selectItems([
      ...selectedItemIds.filter((id) => itemById.has(id)),
      ...pieces.map(({ id }) => id),
    ])
  }
}

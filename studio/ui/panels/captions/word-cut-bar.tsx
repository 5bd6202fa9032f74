/*
 * Turns the caption selection into cuts and offers to carry them out. The selected word or span
 * comes from CaptionSelectionStore, selectedCuts groups its words by clip, and a click hands these
 * same cuts to cutOut. While the selection yields no cut, the bar shows a hint in place of the
 * count and the button.
 */
import { Scissors } from 'lucide'
import { useMemo } from 'react'
import { drawLater } from '@/base/late-views'
import { useStore } from '@/base/use-store'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import type { CaptionPhrase } from './caption-phrases'
import { CaptionSelectionStore } from './caption-selection'
import { cutOut, selectedCuts, wordKey } from './word-cuts'

const CutIcon = createIcon(Scissors, 'CutIcon')

/** Edits the film like a text: what is selected there can be cut out here. */
export function WordCutBar({ phrases }: { phrases: readonly CaptionPhrase[] }) {
  const translate = useTranslate()
  const selected = useStore(CaptionSelectionStore, (state) => state.selected)
  const span = useStore(CaptionSelectionStore, (state) => state.span)
  const cuts = useMemo(() => {
    // A span goes before this key. A selection without a wordId gives an empty set and so a count
    // of 0.
    const word = selected?.wordId ? [wordKey({ ...selected, wordId: selected.wordId })] : []
    return selectedCuts(phrases, span?.keys ?? new Set(word))
  }, [phrases, selected, span])
  // Must stay below the hooks, which React needs in the same order at each render.
  if (!phrases.some(({ caption, words }) => words.length > 0 && isTranscriptCaption(caption))) return null
  const count = cuts.reduce((sum, cut) => sum + cut.count, 0)
  return (
    <div className="quobrix-caption-cuts">
      <span role="status">
        {translate(count > 0 ? 'transcript.wordsSelected' : 'transcript.selectHint', { count })}
      </span>
      {count > 0 && (
        <Button
          variant="secondary"
          size="xs"
          data-tooltip={translate('transcript.deleteHint')}
          onClick={() => drawLater(() => cutOut(cuts))}
        >
          <CutIcon size={12} />
          {translate('transcript.deleteSelection')}
        </Button>
      )}
    </div>
  )
}

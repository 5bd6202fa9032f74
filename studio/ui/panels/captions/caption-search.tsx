/*
 * Finds the caption lines that say a query and leads through them. The lines are flattened to
 * single words, the matches come back as positions among those words, and each position is turned
 * back into the line it began in. The arrow buttons and Enter then pick the match beside the
 * selected line, select it and move the playhead to its start. The selection is read from the
 * shared store at each step, so a line chosen elsewhere is where the next step sets out from.
 */
import { ChevronDown, ChevronUp } from 'lucide'
import { type KeyboardEvent, useMemo, useState } from 'react'
import { PlaybackStore } from '@/document/core/playback-store'
import { searchTranscript } from '@/text/speech/search'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { SearchField } from '../library/search-field'
import type { CaptionPhrase } from './caption-phrases'
import { CaptionSelectionStore } from './caption-selection'

const STEPS = [
  { step: -1, name: 'transcript.previousMatch', icon: createIcon(ChevronUp, 'PreviousIcon') },
  { step: 1, name: 'transcript.nextMatch', icon: createIcon(ChevronDown, 'NextIcon') },
] as const

/** Leads from one line that holds the words to the next. */
export function CaptionSearch({ phrases }: { phrases: readonly CaptionPhrase[] }) {
  const translate = useTranslate()
  const [query, setQuery] = useState('')
  const wanted = query.trim()
  const found = useMemo(() => phrasesThatSay(phrases, wanted), [phrases, wanted])
  const go = (step: -1 | 1) => {
    // Undefined when nothing matches. Enter can still get here then, since just the buttons are
    // disabled.
    const phrase = matchBeside(phrases, found, step)
    if (!phrase) return
    // Selecting this way also ends typing and drops a span of words, as the store clears both.
    CaptionSelectionStore.getState().select({ captionId: phrase.caption.id, cueId: phrase.cue.id })
    PlaybackStore.getState().setCurrentFrame(phrase.startFrame)
  }
  const handleKey = (event: KeyboardEvent) => {
    // Keys pressed on the arrow buttons bubble up to here too. Without the check for the input,
    // Enter on a button would step once here and once more by its click.
    if (event.key === 'Enter' && (event.target as HTMLElement).matches('input')) go(event.shiftKey ? -1 : 1)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the field inside is the control.
    <div className="quobrix-caption-search" onKeyDown={handleKey}>
      <SearchField value={query} onChange={setQuery} label={translate('transcript.searchPlaceholder')} />
      {wanted && <output>{found.length}</output>}
      {wanted &&
        STEPS.map(({ step, name, icon: Icon }) => (
          <IconButton
            icon={Icon}
            key={name}
            label={translate(name)}
            disabled={found.length === 0}
            onClick={() => go(step)}
          />
        ))}
    </div>
  )
}

/** Words that run on into the next line are found in the first of the two. */
function phrasesThatSay(phrases: readonly CaptionPhrase[], wanted: string): CaptionPhrase[] {
  if (wanted === '') return []
  // Each word keeps its line. With "we go" and "home now", a match that starts at word 1 belongs
  // to the first line, though it ends in the second.
  const words = phrases.flatMap((phrase) => phrase.text.split(/\s+/).map((word) => ({ word, phrase })))
  const { spans } = searchTranscript(
    words.map(({ word }) => word),
    wanted,
  )
  // A line with two matches counts once. Matches must stay in the order of the words, because
  // matchBeside relies on it for what comes first and last.
  return [...new Set(spans.map(({ start }) => words[start]!.phrase))]
}

/** From the selected line on, and round from the end to the start. */
function matchBeside(
  phrases: readonly CaptionPhrase[],
  found: readonly CaptionPhrase[],
  step: -1 | 1,
): CaptionPhrase | undefined {
  const { selected } = CaptionSelectionStore.getState()
  // Gives -1 when nothing is selected or the selected line isn't among these.
  const at = phrases.findIndex(
    ({ caption, cue }) => caption.id === selected?.captionId && cue.id === selected.cueId,
  )
  // Compares by identity, which works because the matches are the very objects in phrases.
  const placeOf = (phrase: CaptionPhrase) => phrases.indexOf(phrase)
  return step === 1
    ? (found.find((phrase) => placeOf(phrase) > at) ?? found[0])
    : (found.findLast((phrase) => placeOf(phrase) < at) ?? found.at(-1))
}

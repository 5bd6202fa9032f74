import { Merge } from 'lucide'
import { type HTMLAttributes, type KeyboardEvent, memo, useEffect, useMemo, useRef } from 'react'
import { drawLater } from '@/base/late-views'
import { useStore } from '@/base/use-store'
import { createIcon } from '@/ui/kit/icon'
import { useSeen } from '@/ui/kit/near-view'
import { useTranslate } from '@/ui/kit/use-translate'
import { neighbourOf } from '../library/library-grid'
import { commitCueEdit } from './caption-edits'
import { type CaptionPhrase, groupPhrases, type PhraseBlock, phraseBounds } from './caption-phrases'
import { CaptionSelectionStore, type SelectedWord } from './caption-selection'
import { PhraseRow } from './phrase-row'
import './phrase-list.css'
import { WordCutBar } from './word-cut-bar'
import { deleteWords, extendSelection, wordKey } from './word-cuts'
import { splitAfter, wordNodes, wordOfNode } from './word-keys'

const MergeIcon = createIcon(Merge, 'MergeIcon')

/** The lines of the captions, to be read and rewritten like a text. */
export function PhraseList({ phrases, fps }: { phrases: readonly CaptionPhrase[]; fps: number }) {
  const blocks = useMemo(() => groupPhrases(phrases), [phrases])
  const startOf = useMemo(() => {
    let count = 0
    return blocks.map((block) => {
      const start = count
      count += block.phrases.length
      return start
    })
  }, [blocks])
  const spanHandlers = useWordSpans(phrases)
  const focusHandlers = useKeptFocus()
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the words inside are the controls.
    <div
      className="quobrix-caption-list"
      tabIndex={-1}
      {...spanHandlers}
      {...focusHandlers}
      onKeyDown={(event) => handleWordKey(event, phrases)}
    >
      <WordCutBar phrases={phrases} />
      {blocks.map((block, at) => (
        <Block key={block.key} block={block} phrases={phrases} start={startOf[at]!} fps={fps} />
      ))}
    </div>
  )
}

/** The list takes the focus of what has gone, or the next key would mean the selected clips. */
function useKeptFocus(): Pick<HTMLAttributes<HTMLElement>, 'onFocus' | 'onBlur'> {
  const list = useRef<HTMLElement>(null)
  // What is typed in goes once this changes, the rest with the lines.
  useStore(CaptionSelectionStore, ({ typing }) => typing)
  useEffect(() => {
    if (document.activeElement === document.body) list.current?.focus({ preventScroll: true })
  })
  return {
    onFocus({ currentTarget }) {
      list.current = currentTarget
    },
    onBlur() {
      list.current = null
    },
  }
}

/** Selects the words that are dragged over, or those up to a press with Shift. */
function useWordSpans(phrases: readonly CaptionPhrase[]): HTMLAttributes<HTMLElement> {
  const drag = useRef<{ from: SelectedWord; to: SelectedWord } | null>(null)
  return {
    onPointerDown({ target }) {
      const word = pressedWord(target)
      drag.current = word && { from: word, to: word }
    },
    onPointerMove({ buttons, target }) {
      const word = pressedWord(target)
      if (buttons !== 1 || !drag.current || !word || wordKey(word) === wordKey(drag.current.to)) return
      drag.current.to = word
      extendSelection(phrases, word, drag.current.from)
    },
    onClickCapture(event) {
      const word = event.shiftKey ? pressedWord(event.target) : null
      if (!word) return
      event.stopPropagation()
      extendSelection(phrases, word)
    },
  }
}

/** None while it is typed over. */
function pressedWord(target: EventTarget): SelectedWord | null {
  const node = target as HTMLElement
  return node.matches('button[data-caption-word]') ? wordOfNode(node) : null
}

interface BlockProps {
  block: PhraseBlock
  phrases: readonly CaptionPhrase[]
  /** The place of its first line. */
  start: number
  fps: number
}

/** An hour of speech has thousands of words: those of a block are built when it comes near the view. */
const Block = memo(function Block({ block, phrases, start, fps }: BlockProps) {
  const [section, isSeen] = useSeen()
  const isWanted = useStore(
    CaptionSelectionStore,
    ({ selected }) =>
      selected !== null &&
      block.phrases.some(
        ({ caption, cue }) => cue.id === selected.cueId && caption.id === selected.captionId,
      ),
  )
  return (
    <section ref={section} data-clip-start={block.isClipStart || undefined}>
      {(isSeen || isWanted) &&
        block.phrases.map((phrase, at) => {
          const index = start + at
          const hasPrevious = phrases[index - 1]?.caption === phrase.caption
          return (
            <div key={phrase.key}>
              {hasPrevious && <MergeBar phrase={phrase} number={index} />}
              <PhraseRow
                phrase={phrase}
                number={index + 1}
                bounds={phraseBounds(phrases, index)}
                hasPrevious={hasPrevious}
                hasNext={phrases[index + 1]?.caption === phrase.caption}
                fps={fps}
              />
            </div>
          )
        })}
    </section>
  )
})

/** Between a line and the one before. */
function MergeBar({ phrase, number }: { phrase: CaptionPhrase; number: number }) {
  const translate = useTranslate()
  const label = translate('captionEditor.mergeLines', { first: number, second: number + 1 })
  return (
    <button
      type="button"
      className="quobrix-caption-merge"
      aria-label={label}
      data-tooltip={label}
      onClick={() =>
        commitCueEdit(phrase.caption.id, phrase.cue.id, { type: 'merge-cue', direction: 'previous' })
      }
    >
      <span>
        <MergeIcon size={12} />
        {translate('captionEditor.merge')}
      </span>
    </button>
  )
}

/**
 * The words answer the keys of a text: arrows lead on, letters write over, Backspace and Delete take words out of the
 * film.
 */
function handleWordKey(event: KeyboardEvent<HTMLElement>, phrases: readonly CaptionPhrase[]): void {
  const node = event.target as HTMLElement
  const word = pressedWord(node)
  const { key } = event
  const isDeletion = key === 'Backspace' || key === 'Delete'
  // The words may just have gone: pressed once more, the key must not take the selected clip.
  if (!word && isDeletion) event.stopPropagation()
  if (!word) return
  // With Control or Alt the keys of a text delete words as well.
  if (!isDeletion && (event.ctrlKey || event.metaKey || event.altKey)) return
  const { select, span } = CaptionSelectionStore.getState()
  const next = neighbourOf(wordNodes(node), node, key)
  if (next) {
    next.focus()
    if (event.shiftKey) extendSelection(phrases, wordOfNode(next) ?? word)
    else next.click()
  } else if (isDeletion) {
    drawLater(() => deleteWords(phrases, span?.keys ?? new Set([wordKey(word)])))
  } else if (span) return
  else if (key === 'Enter' && event.shiftKey) splitAfter(word)
  else if (key === 'F2') select(word, {})
  else if (key.length === 1 && key !== ' ') select(word, { firstKey: key })
  else return
  event.preventDefault()
  event.stopPropagation()
}

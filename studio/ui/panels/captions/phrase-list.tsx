import { Merge } from 'lucide'
import { type KeyboardEvent, memo, useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { createIcon } from '@/ui/kit/icon'
import { useSeen } from '@/ui/kit/near-view'
import { useTranslate } from '@/ui/kit/use-translate'
import { neighbourOf } from '../library/library-grid'
import { commitCueEdit } from './caption-edits'
import { type CaptionPhrase, groupPhrases, type PhraseBlock, phraseBounds } from './caption-phrases'
import { CaptionSelectionStore } from './caption-selection'
import { PhraseRow } from './phrase-row'
import './phrase-list.css'
import { removeWord, splitAfter, wordNodes, wordOfNode } from './word-keys'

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
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the words inside are the controls.
    <div className="quobrix-caption-list" onKeyDown={handleWordKey}>
      {blocks.map((block, at) => (
        <Block key={block.key} block={block} phrases={phrases} start={startOf[at]!} fps={fps} />
      ))}
    </div>
  )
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

/** The words answer the keys of a text: arrows lead on, letters write over, Backspace takes away. */
function handleWordKey(event: KeyboardEvent<HTMLElement>): void {
  const node = event.target as HTMLElement
  const word = node.matches('button[data-caption-word]') ? wordOfNode(node) : null
  if (!word || event.ctrlKey || event.metaKey || event.altKey) return
  const { select } = CaptionSelectionStore.getState()
  const { key } = event
  const next = neighbourOf(wordNodes(node), node, key)
  if (next) {
    next.focus()
    next.click()
  } else if (key === 'Enter' && event.shiftKey) splitAfter(word)
  else if (key === 'Backspace' || key === 'Delete') removeWord(word)
  else if (key === 'F2') select(word, {})
  else if (key.length === 1 && key !== ' ') select(word, { firstKey: key })
  else return
  event.preventDefault()
  event.stopPropagation()
}

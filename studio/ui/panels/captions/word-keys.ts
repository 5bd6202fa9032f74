import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionWord } from '@/document/records'
import { formatDecimals } from '@/ui/kit/number-text'
import { commitCueEdit, cueOfWord } from './caption-edits'
import { CaptionSelectionStore, type CaptionTyping, type SelectedWord } from './caption-selection'

/** The attributes by which a word is found in the list. */
export function wordAttributes({ captionId, cueId, wordId }: SelectedWord) {
  return { 'data-caption': captionId, 'data-cue': cueId, 'data-caption-word': wordId }
}

/** All words of the list that this one stands in. */
export function wordNodes(node: HTMLElement): HTMLElement[] {
  const list = node.closest('.quobrix-caption-list')
  return [...(list?.querySelectorAll<HTMLElement>('[data-caption-word]') ?? [])]
}

export function wordOfNode({ dataset }: HTMLElement): SelectedWord | null {
  const { caption, cue, captionWord } = dataset
  return caption && cue && captionWord ? { captionId: caption, cueId: cue, wordId: captionWord } : null
}

/** The word before or behind, whatever line it stands in. */
export function wordBeside(node: HTMLElement, step: -1 | 1): SelectedWord | null {
  const nodes = wordNodes(node)
  const next = nodes[nodes.indexOf(node) + step]
  return next ? wordOfNode(next) : null
}

/** When it is said in the source. */
export function wordRange({ startSeconds, endSeconds }: CaptionWord): string {
  return `${formatDecimals(startSeconds, 2)}–${formatDecimals(endSeconds, 2)} s`
}

/** Ends the line behind the word; the next line is the selected one then. */
export function splitAfter({ captionId, cueId, wordId }: SelectedWord): void {
  const next = wordsOfPiece(captionId, cueId, wordId)[1]
  if (!next || !commitCueEdit(captionId, cueId, { type: 'split-at-word', wordId: next.id })) return
  selectWord(captionId, next.id)
}

/** The new word is opened for typing. */
export function insertWordAfter({ captionId, cueId, wordId }: SelectedWord): void {
  if (!commitCueEdit(captionId, cueId, { type: 'insert-word', afterWordId: wordId })) return
  const inserted = wordsOfPiece(captionId, cueId, wordId)[1]
  if (inserted) selectWord(captionId, inserted.id, { isNew: true })
}

/** The word before it is selected then, as a caret would stand behind that. */
export function removeWord({ captionId, cueId, wordId }: SelectedWord): void {
  const words = wordsOfPiece(captionId, cueId)
  const at = words.findIndex(({ id }) => id === wordId)
  const neighbour = words[at - 1] ?? words[at + 1]
  commitCueEdit(captionId, cueId, { type: 'remove-word', wordId })
  CaptionSelectionStore.getState().select(neighbour ? { captionId, cueId, wordId: neighbour.id } : null)
}

/** Joins the word with the one before; the first word brings its whole line along. */
export function joinWithPrevious({ captionId, cueId, wordId }: SelectedWord): void {
  const words = wordsOfPiece(captionId, cueId)
  const before = words[words.findIndex(({ id }) => id === wordId) - 1]
  if (before) {
    commitCueEdit(captionId, cueId, { type: 'merge-word', wordId, direction: 'previous' })
    selectWord(captionId, before.id)
  } else if (storedCue(captionId, cueId)?.words?.[0]?.id === wordId) {
    commitCueEdit(captionId, cueId, { type: 'merge-cue', direction: 'previous' })
    selectWord(captionId, wordId)
  }
}

function selectWord(captionId: string, wordId: string, typing?: CaptionTyping): void {
  const cue = cueOfWord(captionId, wordId)
  if (cue) CaptionSelectionStore.getState().select({ captionId, cueId: cue.id, wordId }, typing)
}

/** The words of the line that its clip plays, in the order of the source, from this one on. */
function wordsOfPiece(captionId: string, cueId: string, fromId?: string): readonly CaptionWord[] {
  const words = storedCue(captionId, cueId)?.words ?? []
  const played = words.filter(({ id }) => cueOfWord(captionId, id))
  return played.slice(fromId === undefined ? 0 : played.findIndex(({ id }) => id === fromId))
}

function storedCue(captionId: string, cueId: string): CaptionCue | undefined {
  const caption = ItemsStore.getState().itemById.get(captionId)
  if (caption?.type !== 'subtitle') return undefined
  return (caption.transcript?.cues ?? caption.cues).find(({ id }) => id === cueId)
}

import { ItemsStore } from '@/document/core/items-store'
import type { CaptionWord } from '@/document/records'
import { formatDecimals } from '@/ui/kit/number-text'
import { commitCueEdit } from './caption-edits'
import { CaptionSelectionStore, type SelectedWord } from './caption-selection'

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
  const words = storedWords(captionId, cueId)
  const next = words[words.findIndex(({ id }) => id === wordId) + 1]
  if (!next || !commitCueEdit(captionId, cueId, { type: 'split-at-word', wordId: next.id })) return
  CaptionSelectionStore.getState().select({ captionId, cueId: `${cueId}:split:${next.id}`, wordId: next.id })
}

/** The word before it is selected then, as a caret would stand behind that. */
export function removeWord({ captionId, cueId, wordId }: SelectedWord): void {
  const words = storedWords(captionId, cueId)
  const at = words.findIndex(({ id }) => id === wordId)
  const neighbour = words[at - 1] ?? words[at + 1]
  commitCueEdit(captionId, cueId, { type: 'remove-word', wordId })
  CaptionSelectionStore.getState().select(neighbour ? { captionId, cueId, wordId: neighbour.id } : null)
}

/** Joins the word with the one before; the first word brings its whole line along. */
export function joinWithPrevious({ captionId, cueId, wordId }: SelectedWord): void {
  const { itemById } = ItemsStore.getState()
  const caption = itemById.get(captionId)
  const words = storedWords(captionId, cueId)
  const at = words.findIndex(({ id }) => id === wordId)
  const { select } = CaptionSelectionStore.getState()
  if (at > 0) {
    commitCueEdit(captionId, cueId, { type: 'merge-word', wordId, direction: 'previous' })
    select({ captionId, cueId, wordId: words[at - 1]!.id })
    return
  }
  const cues = caption?.type === 'subtitle' ? (caption.transcript?.cues ?? caption.cues) : []
  const previous = cues[cues.findIndex(({ id }) => id === cueId) - 1]
  if (!previous) return
  commitCueEdit(captionId, cueId, { type: 'merge-cue', direction: 'previous' })
  select({ captionId, cueId: previous.id, wordId })
}

function storedWords(captionId: string, cueId: string): readonly CaptionWord[] {
  const caption = ItemsStore.getState().itemById.get(captionId)
  if (caption?.type !== 'subtitle') return []
  return (caption.transcript?.cues ?? caption.cues).find(({ id }) => id === cueId)?.words ?? []
}

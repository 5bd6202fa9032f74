import { Ellipsis, Merge, Palette, Plus, Trash2 } from 'lucide'
import { useState } from 'react'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionEmphasis } from '@/document/records'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { editCaptionTranscript, updateCaptionWords } from '@/text/captions/commands'
import { splitSpokenText } from '@/text/captions/spoken-text'
import { retimeEditedWords } from '@/text/captions/word-edits'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Input } from '@/ui/kit/input'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { ActionRow } from './action-row'
import { commitCueEdit } from './caption-edits'
import type { PhraseWord } from './caption-phrases'
import { CaptionSelectionStore, type SelectedWord } from './caption-selection'
import { joinWithPrevious, removeWord, wordRange } from './word-keys'

const MenuIcon = createIcon(Ellipsis, 'MenuIcon')
const StyleIcon = createIcon(Palette, 'StyleIcon')
const InsertIcon = createIcon(Plus, 'InsertIcon')
const JoinIcon = createIcon(Merge, 'JoinIcon')
const RemoveIcon = createIcon(Trash2, 'RemoveIcon')

const EMPHASES = ['none', 'primary', 'secondary', 'accent'] as const

interface WordMenuProps {
  word: PhraseWord
  place: SelectedWord
  isOpen: boolean
  onOpenChange(isOpen: boolean): void
}

/** All that can be done with the selected word. */
export function WordMenu({ word, place, isOpen, onOpenChange }: WordMenuProps) {
  const translate = useTranslate()
  const { captionId, cueId, wordId } = place
  const label = translate('captionEditor.wordMenu', { word: word.text })
  const closing = (act: () => void) => () => {
    onOpenChange(false)
    act()
  }
  return (
    <Popover open={isOpen} onOpenChange={onOpenChange}>
      <PopoverTrigger className="quobrix-caption-seam" aria-label={label} data-tooltip={label}>
        <MenuIcon size={12} />
      </PopoverTrigger>
      <PopoverContent aria-label={label} className="quobrix-caption-menu" align="start">
        <header>
          <h3 dir="auto">{word.text}</h3>
          <span>{wordRange(word)}</span>
        </header>
        <EmphasisChoice word={word} captionId={captionId} />
        <ActionRow
          icon={StyleIcon}
          label={translate('captionEditor.styleWord')}
          onClick={closing(() => CaptionSelectionStore.getState().style('word'))}
        />
        <ActionRow
          icon={InsertIcon}
          label={translate('captionEditor.insertWord')}
          onClick={closing(() =>
            commitCueEdit(captionId, cueId, { type: 'insert-word', afterWordId: wordId }),
          )}
        />
        <ActionRow
          icon={JoinIcon}
          label={translate('captionEditor.joinWord')}
          onClick={closing(() => joinWithPrevious(place))}
        />
        <ActionRow
          icon={RemoveIcon}
          label={translate('captionEditor.removeWord')}
          isDestructive
          onClick={closing(() => removeWord(place))}
        />
        <FindAndReplace key={word.text} find={word.text} />
      </PopoverContent>
    </Popover>
  )
}

export function EmphasisChoice({ word, captionId }: { word: PhraseWord; captionId: string }) {
  const translate = useTranslate()
  return (
    <Segmented
      label={translate('captionEditor.emphasisLabel')}
      value={word.emphasis ?? 'none'}
      options={EMPHASES.map((value) => [
        value,
        value === 'none' ? translate('captionEditor.grades.none') : String(EMPHASES.indexOf(value)),
        translate(value === 'none' ? 'captionEditor.grades.none' : `captionEditor.emphasis.${value}`),
      ])}
      onChange={(value) => {
        const emphasis: CaptionEmphasis | null = value === 'none' ? null : value
        updateCaptionWords([{ ...word, itemId: captionId }], { emphasis })
      }}
    />
  )
}

/** In all lines that the editor shows. */
function FindAndReplace({ find: searched }: { find: string }) {
  const translate = useTranslate()
  const [find, setFind] = useState(searched)
  const [replacement, setReplacement] = useState('')
  return (
    <form
      className="quobrix-caption-replace"
      onKeyDown={(event) => event.key !== 'Escape' && event.stopPropagation()}
      onSubmit={(event) => {
        event.preventDefault()
        replaceInCaptions(CaptionSelectionStore.getState().shownIds, find, replacement)
      }}
    >
      <Input
        className="quobrix-compact-field"
        aria-label={translate('captionEditor.findText')}
        value={find}
        onChange={({ target }) => setFind(target.value)}
      />
      <Input
        className="quobrix-compact-field"
        aria-label={translate('captionEditor.replaceText')}
        placeholder={translate('captionEditor.replaceWith')}
        value={replacement}
        onChange={({ target }) => setReplacement(target.value)}
      />
      <Button
        type="submit"
        variant="secondary"
        size="xs"
        disabled={find.trim() === '' || replacement === find}
      >
        {translate('captionEditor.replaceAll')}
      </Button>
    </form>
  )
}

/** In any case of the letters. One undo step; answers how many lines changed. */
function replaceInCaptions(captionIds: readonly string[], find: string, replacement: string): number {
  const wanted = find.trim()
  if (wanted === '' || replacement === find) return 0
  const pattern = new RegExp(wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'giu')
  const now = Date.now()
  let changed = 0
  const replaceIn = (cues: readonly CaptionCue[]) => {
    const next = cues.map((cue) => replaceInCue(cue, pattern, replacement.trim(), now))
    const count = next.filter((cue, at) => cue !== cues[at]).length
    changed += count
    return count > 0 ? { cues: next, updatedAt: now } : null
  }
  runHistoryCommand('EDIT_CAPTIONS', () => {
    for (const id of oneOfEachMedium(captionIds)) editCaptionTranscript(id, replaceIn)
  })
  return changed
}

/** Lines that would be left without words stay as they are. */
function replaceInCue(cue: CaptionCue, pattern: RegExp, replacement: string, now: number): CaptionCue {
  const text = cue.text.replace(pattern, () => replacement).trim()
  if (text === cue.text || text === '') return cue
  const words = cue.words?.map((word) => ({ ...word, text: word.text.replace(pattern, () => replacement) }))
  const isWordByWord =
    words?.every((word) => word.text !== '') && words.map((word) => word.text).join(' ') === text
  return {
    ...cue,
    text,
    textEditedAt: now,
    ...(cue.words && {
      words: isWordByWord ? words : retimeEditedWords(cue, splitSpokenText(text), now),
    }),
  }
}

/** An edit reaches all captions of a medium at once. */
function oneOfEachMedium(captionIds: readonly string[]): string[] {
  const { itemById } = ItemsStore.getState()
  const seen = new Set<string>()
  return captionIds.filter((id) => {
    const caption = itemById.get(id)
    const medium = isTranscriptCaption(caption) ? (caption.source.mediaId ?? id) : id
    if (seen.has(medium)) return false
    seen.add(medium)
    return true
  })
}

/*
 * Offers the actions for one caption word in a popover: emphasis, styling, inserting, joining,
 * removing, and a find and replace over the shown captions. The word actions close the menu and
 * then work through the selection store or the functions of word-keys. Replacing first counts the
 * matches in the cues that are seen, then edits each medium's transcript once within a single
 * history command, and finally reports the count.
 */
import { Ellipsis, Merge, Palette, Plus, Trash2 } from 'lucide'
import { useState } from 'react'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionEmphasis } from '@/document/records'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { changeCues, editCaptionTranscript, updateCaptionWords } from '@/text/captions/commands'
import { wholeWords } from '@/text/captions/spoken-text'
import { rewordCue } from '@/text/captions/word-edits'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CompactInput } from '@/ui/kit/input'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { ActionRow } from './action-row'
import type { PhraseWord } from './caption-phrases'
import { CaptionSelectionStore, type SelectedWord } from './caption-selection'
import { insertWordAfter, joinWithPrevious, removeWord, wordRange } from './word-keys'

const MenuIcon = createIcon(Ellipsis, 'MenuIcon')
const StyleIcon = createIcon(Palette, 'StyleIcon')
const InsertIcon = createIcon(Plus, 'InsertIcon')
const JoinIcon = createIcon(Merge, 'JoinIcon')
const RemoveIcon = createIcon(Trash2, 'RemoveIcon')

/**
 * The order counts: the index is the label of a grade, so primary reads 1, secondary 2 and accent
 * 3, while none at 0 shows a text instead.
 */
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
  const { captionId } = place
  const label = translate('captionEditor.wordMenu', { word: word.text })
  // Asks for the menu to close, then acts. Inserting a word sets typing in the selection store;
  // onCloseAutoFocus finds it there and keeps the focus from returning to the trigger, which would
  // take it from the word being typed.
  const closing = (act: () => void) => () => {
    onOpenChange(false)
    act()
  }
  // FindAndReplace is keyed by the word's text because its state takes the initial value at mount
  // only; another word thus starts with a fresh search.
  return (
    <Popover open={isOpen} onOpenChange={onOpenChange}>
      <PopoverTrigger className="quobrix-caption-seam" aria-label={label} data-tooltip={label}>
        <MenuIcon size={12} />
      </PopoverTrigger>
      <PopoverContent
        aria-label={label}
        className="quobrix-caption-menu"
        align="start"
        onCloseAutoFocus={(event) => CaptionSelectionStore.getState().typing && event.preventDefault()}
      >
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
          onClick={closing(() => insertWordAfter(place))}
        />
        <ActionRow
          icon={JoinIcon}
          label={translate('captionEditor.joinWord')}
          onClick={closing(() => joinWithPrevious(place))}
        />
        <ActionRow
          icon={RemoveIcon}
          label={translate('captionEditor.removeWord')}
          description={translate('captionEditor.removeWordHint')}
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
        // None is the absence of an emphasis, so null is written to clear it.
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
  // May stay empty: replacing with nothing takes the found words out.
  const [replacement, setReplacement] = useState('')
  return (
    <form
      className="quobrix-caption-replace"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // The shown captions are read at the moment of submitting, so the form need not follow the
        // store.
        replaceInCaptions(CaptionSelectionStore.getState().shownIds, find, replacement)
      }}
    >
      <CompactInput
        aria-label={translate('captionEditor.findText')}
        value={find}
        onChange={({ target }) => setFind(target.value)}
      />
      <CompactInput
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

/** Whole words in any case, as one undo step; tells how many of those that are seen changed. */
function replaceInCaptions(captionIds: readonly string[], find: string, replacement: string): void {
  const wanted = find.trim()
  // The same two conditions disable the button.
  if (wanted === '' || replacement === find) return
  // The count below relies on a global pattern: match would otherwise answer the first hit with
  // its groups, and the length would not be the number of hits.
  const pattern = wholeWords(wanted)
  // Taken once, so that all lines changed by this run carry the same time.
  const now = Date.now()
  // Answers the very same object where nothing changes; the count below tells changed lines from
  // others by that identity.
  const replaceIn = (cue: CaptionCue): CaptionCue => {
    // The replacement is given as a function so that typed characters such as $& are inserted as
    // they stand and not read as a replacement pattern. With "so" replaced by nothing, "so we go"
    // becomes "we go", while a line of just "so" would become empty and is kept.
    const text = cue.text.replace(pattern, () => replacement.trim()).trim()
    // Lines that would be left without words stay as they are.
    return text === cue.text || text === '' ? cue : { ...rewordCue(cue, text, now), textEditedAt: now }
  }
  const { itemById } = ItemsStore.getState()
  // Counted before the edit, while the old words are still there. "no no yes" counts 2 when "no"
  // is replaced by "well". A changed line has at least one match, so match cannot be null here;
  // ids without an item add nothing.
  const count = captionIds
    .flatMap((id) => itemById.get(id)?.cues ?? [])
    .reduce((sum, cue) => sum + (replaceIn(cue) === cue ? 0 : cue.text.match(pattern)!.length), 0)
  // Without a hit no command runs, which keeps an empty step out of the history; the notice below
  // still reports 0.
  if (count > 0) {
    runHistoryCommand('EDIT_CAPTIONS', () => {
      for (const id of oneOfEachMedium(captionIds))
        editCaptionTranscript(id, (cues) => changeCues(cues, replaceIn))
    })
  }
  notices.info(translate('captionEditor.replaced', { count }))
}

/** An edit reaches all captions of a medium at once. */
function oneOfEachMedium(captionIds: readonly string[]): string[] {
  // Keeps the first caption of each medium. If A and B share a medium and C has none, A and C
  // remain. Were B edited too, replacing "cat" by "cat food" would run twice over the same
  // transcript and leave "cat food food".
  const { itemById } = ItemsStore.getState()
  const seen = new Set<string>()
  return captionIds.filter((id) => {
    const caption = itemById.get(id)
    // Captions that are no transcript, or whose source names no medium, count as their own medium
    // under their id.
    const medium = isTranscriptCaption(caption) ? (caption.source.mediaId ?? id) : id
    if (seen.has(medium)) return false
    seen.add(medium)
    return true
  })
}

/*
 * Draws one line of captions and lets it be selected, reworded, hidden, retimed or given an emoji.
 * What is selected or typed lives in the shared selection store, so the row works out its own
 * state by comparing ids. While the whole line is typed over, a text field takes the place of the
 * word chips; it previews each change and ends in either a commit or a cancel. Other edits go to
 * the caption edits with the phrase they are meant for.
 */
import { Clock, Eye, EyeOff, Smile } from 'lucide'
import { type KeyboardEvent, memo, useEffect, useMemo, useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { formatFrameDuration } from '@/document/values/timecode'
import { mergeCuePresentation } from '@/text/captions/presentation'
import { resolveCaptionRecipe } from '@/text/captions/recipes'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { CompactTextarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { cancelPreview } from '../inspector/property-edits'
import { commitLineText, commitPhraseEdit, previewLineText } from './caption-edits'
import { type CaptionPhrase, canRetime } from './caption-phrases'
import { CaptionSelectionStore } from './caption-selection'
import { EmojiPicker } from './emoji-picker'
import { PhraseSettings } from './phrase-settings'
import { TimingPanel } from './timing-panel'
import { WordChip } from './word-chip'

/**
 * The picture shows the present state and the label names the action: an open eye on a visible
 * line that can be hidden, a crossed one on a hidden line.
 */
const HideIcon = createIcon(Eye, 'HideIcon')
const ShowIcon = createIcon(EyeOff, 'ShowIcon')
const EmojiIcon = createIcon(Smile, 'EmojiIcon')
const TimingIcon = createIcon(Clock, 'TimingIcon')

interface PhraseRowProps {
  phrase: CaptionPhrase
  /** Counts from 1. */
  number: number
  bounds: { minStartFrame: number; maxEndFrame: number }
  hasPrevious: boolean
  hasNext: boolean
  fps: number
}

/** A line of captions with its words and what can be done with it. */
export const PhraseRow = memo(PhraseRowView, (before, after) => {
  // The cue is compared by identity, the rest by the few values the row draws from, so a new
  // phrase object with the same content does not redraw it. A further field of the phrase or
  // caption that the row comes to use has to be added here, or its changes would not show.
  const isSamePhrase =
    before.phrase.cue === after.phrase.cue &&
    before.phrase.startFrame === after.phrase.startFrame &&
    before.phrase.endFrame === after.phrase.endFrame &&
    before.phrase.words.length === after.phrase.words.length &&
    before.phrase.words[0]?.id === after.phrase.words[0]?.id &&
    before.phrase.caption.captionPresentation === after.phrase.caption.captionPresentation
  // The bounds are compared by their frames, so an equal pair in a new object counts as the same
  // place.
  const isSamePlace =
    before.number === after.number &&
    before.hasPrevious === after.hasPrevious &&
    before.hasNext === after.hasNext &&
    before.bounds.minStartFrame === after.bounds.minStartFrame &&
    before.bounds.maxEndFrame === after.bounds.maxEndFrame
  return isSamePhrase && isSamePlace && before.fps === after.fps
})

function PhraseRowView({ phrase, number, bounds, hasPrevious, hasNext, fps }: PhraseRowProps) {
  const translate = useTranslate()
  const { caption, cue, text, words, startFrame, endFrame } = phrase
  const place = { captionId: caption.id, cueId: cue.id }
  const row = useRef<HTMLElement>(null)
  const isSelected = useStore(
    CaptionSelectionStore,
    ({ selected }) => selected?.cueId === cue.id && selected.captionId === caption.id,
  )
  // Undefined both when another line is selected and when this one is selected as a whole;
  // isSelected tells the two apart.
  const selectedWordId = useStore(CaptionSelectionStore, ({ selected }) =>
    selected?.cueId === cue.id && selected.captionId === caption.id ? selected.wordId : undefined,
  )
  // Typing with a word id belongs to that word's chip. Without one it means the whole line, and
  // the text field opens.
  const isRewording = useStore(
    CaptionSelectionStore,
    ({ typing }) => isSelected && typing !== null && selectedWordId === undefined,
  )
  // The end frame is not part of the line: with frames 30 to 60 it plays from 30 to 59, and a line
  // that starts at 60 takes over without both being marked.
  const isPlaying = useStore(
    PlaybackStore,
    ({ currentFrame }) => startFrame <= currentFrame && currentFrame < endFrame,
  )
  // Kept when the line loses the selection, as long as the row stays mounted. The panel also needs
  // canSetTimes, so it hides with the selection and is back when the line is selected again.
  const [isTimed, setTimed] = useState(false)
  // The look of the caption with the cue's own settings merged in, resolved once for all the
  // words. Null when the caption has no presentation.
  const recipe = useMemo(
    () =>
      caption.captionPresentation
        ? resolveCaptionRecipe(mergeCuePresentation(caption.captionPresentation, cue.presentation))
        : null,
    [caption.captionPresentation, cue.presentation],
  )
  useEffect(() => {
    // With 'nearest' the list does not move if the row is already in view. The effect also runs on
    // mounting, which matters for a selected line in a block that was not built before.
    if (isSelected) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isSelected])

  const { select } = CaptionSelectionStore.getState()
  // Selects the line without a word and moves the playhead to its first frame. A line without
  // words uses this for the first press, and a press on the selected line asks for typing instead.
  const choose = () => {
    select(place)
    PlaybackStore.getState().setCurrentFrame(startFrame)
  }
  // The button shows the start alone, the tooltip start and end.
  const times = [startFrame, endFrame].map((frame) => formatFrameDuration(frame, fps))
  // The selection is tested first, so rows that are not selected skip the look into the items.
  const canSetTimes = isSelected && canRetime(phrase, ItemsStore.getState().itemById)
  return (
    <article
      ref={row}
      className="quobrix-caption-phrase"
      data-selected={isSelected || undefined}
      data-playing={isPlaying || undefined}
      data-hidden={cue.hidden || undefined}
    >
      <button
        type="button"
        className="quobrix-caption-time"
        aria-label={translate('captionEditor.selectCaption', { number })}
        aria-pressed={isSelected}
        data-tooltip={times.join(' – ')}
        onClick={choose}
      >
        {times[0]}
      </button>
      {isRewording ? (
        <LineField phrase={phrase} onDone={() => select(place)} />
      ) : (
        <div className="quobrix-caption-words" dir="auto">
          {words.map((word, at) => (
            <WordChip
              key={word.id}
              word={word}
              place={{ ...place, wordId: word.id }}
              recipe={recipe}
              isSelected={word.id === selectedWordId}
              isLast={at === words.length - 1}
            />
          ))}
          {words.length === 0 && (
            <button
              type="button"
              className="quobrix-caption-word"
              onClick={() => (isSelected ? select(place, {}) : choose())}
            >
              {text}
            </button>
          )}
          {cue.textEditedAt !== undefined && <i data-badge="edited">{translate('captionEditor.edited')}</i>}
          {cue.hidden && <i data-badge="hidden">{translate('captionEditor.hidden')}</i>}
        </div>
      )}
      <div className="quobrix-caption-actions">
        {canSetTimes && (
          <IconButton
            icon={TimingIcon}
            label={translate('captionEditor.timing')}
            aria-pressed={isTimed}
            onClick={() => setTimed(!isTimed)}
          />
        )}
        {isSelected && <EmojiButton phrase={phrase} />}
        {(isSelected || cue.hidden) && (
          <IconButton
            icon={cue.hidden ? ShowIcon : HideIcon}
            label={translate(cue.hidden ? 'captionEditor.show' : 'captionEditor.hide')}
            aria-pressed={cue.hidden ?? false}
            onClick={() => commitPhraseEdit(phrase, { type: 'hidden', hidden: !cue.hidden })}
          />
        )}
        {(isSelected || !cue.hidden) && (
          <PhraseSettings phrase={phrase} hasPrevious={hasPrevious} hasNext={hasNext} onSelect={choose} />
        )}
      </div>
      {canSetTimes && isTimed && (
        <TimingPanel phrase={phrase} bounds={bounds} wordId={selectedWordId} fps={fps} />
      )}
    </article>
  )
}

/** The whole line as a text; the picture follows the typing. */
function LineField({ phrase, onDone }: { phrase: CaptionPhrase; onDone(): void }) {
  const translate = useTranslate()
  const { caption, text } = phrase
  // Starts from the text at the time of opening. Later changes to the phrase do not overwrite what
  // is being typed.
  const [draft, setDraft] = useState(text)
  const cancel = () => {
    cancelPreview([caption.id])
    onDone()
  }
  // A draft of nothing but spaces deletes the cue, so no empty line is left behind. Any other
  // draft is passed on as typed.
  const save = () => {
    if (draft.trim() === '') commitPhraseEdit(phrase, { type: 'delete-cue' })
    else commitLineText(phrase, draft)
    onDone()
  }
  const handleKey = (event: KeyboardEvent) => {
    // Enter alone is left to the textarea as a line break; saving takes Control or Command with
    // it.
    if (event.key === 'Escape') cancel()
    else if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) save()
    else return
    // Reached just for the keys handled here, which must not act on anything further out. The
    // others travel on to the list, which itself holds back Backspace and Delete.
    event.stopPropagation()
  }
  // Takes the preview back when the field goes by another way than its buttons, such as when a
  // different line gets selected. It runs after a save too.
  useEffect(() => () => cancelPreview([caption.id]), [caption.id])
  return (
    <div className="quobrix-caption-line-field">
      <CompactTextarea
        aria-label={translate('captionEditor.phraseText')}
        value={draft}
        rows={2}
        autoFocus
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ target }) => {
          setDraft(target.value)
          previewLineText(phrase, target.value)
        }}
        onKeyDown={handleKey}
      />
      <Button variant="ghost" size="xs" onClick={cancel}>
        {translate('common.cancel')}
      </Button>
      <Button size="xs" onClick={save}>
        {translate('captionEditor.save')}
      </Button>
    </div>
  )
}

function EmojiButton({ phrase }: { phrase: CaptionPhrase }) {
  const translate = useTranslate()
  // Held here rather than in the popover, so that a pick can close it.
  const [isOpen, setOpen] = useState(false)
  const { cue, text } = phrase
  const label = translate(cue.emoji ? 'captionEditor.changeEmoji' : 'captionEditor.addEmoji', { text })
  const pick = (emoji: string | null) => {
    commitPhraseEdit(phrase, { type: 'emoji', emoji })
    setOpen(false)
  }
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <IconButton label={label}>{cue.emoji ?? <EmojiIcon />}</IconButton>
      </PopoverTrigger>
      <PopoverContent aria-label={label} side="right" align="start">
        <EmojiPicker current={cue.emoji} onPick={pick} />
      </PopoverContent>
    </Popover>
  )
}

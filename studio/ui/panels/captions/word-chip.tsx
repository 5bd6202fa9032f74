/*
 * Draws one word of the caption text as a button that can be selected, typed over, cut off from
 * the next or asked for a menu. CaptionSelectionStore decides the form: the selected word gets its
 * menu and seam buttons, and while typing is set a text field takes the button's place. The field
 * previews the draft at each change and settles it once, on a key or on blur, before the selection
 * moves on.
 */
import { SquareSplitHorizontal, WrapText } from 'lucide'
import { type CSSProperties, type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { CaptionRecipe, CaptionWordStyle } from '@/document/records'
import { fontWeights } from '@/document/values/text-spans'
import { updateCaptionWords } from '@/text/captions/commands'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { cancelPreview } from '../inspector/property-edits'
import { commitCueEdit, previewCueEdit } from './caption-edits'
import type { PhraseWord } from './caption-phrases'
import { CaptionSelectionStore, type SelectedWord } from './caption-selection'
import { wordKey } from './word-cuts'
import { joinWithPrevious, removeWord, splitAfter, wordAttributes, wordBeside, wordRange } from './word-keys'
import { WordMenu } from './word-menu'

const SplitIcon = createIcon(SquareSplitHorizontal, 'SplitIcon')
const PageIcon = createIcon(WrapText, 'PageIcon')

/**
 * From the emphasis of a word to the name of its style in the recipe; only primary is named
 * differently there.
 */
const EMPHASIS_ROLES = { primary: 'emphasis', secondary: 'secondary', accent: 'accent' } as const

interface WordChipProps {
  word: PhraseWord
  place: SelectedWord
  recipe: CaptionRecipe | null
  isSelected: boolean
  isLast: boolean
}

export function WordChip({ word, place, recipe, isSelected, isLast }: WordChipProps) {
  // Words that are not selected yield false whatever is typed, so they need not render again when
  // typing starts or ends.
  const isTyping = useStore(CaptionSelectionStore, ({ typing }) => isSelected && typing !== null)
  const key = wordKey(place)
  const isInSpan = useStore(CaptionSelectionStore, ({ span }) => span?.keys.has(key) ?? false)
  const [isMenuOpen, setMenuOpen] = useState(false)
  const chip = useRef<HTMLButtonElement>(null)
  const { select } = CaptionSelectionStore.getState()
  // The focus is taken only when no element holds it, so selecting a word does not pull it out of
  // another field.
  useEffect(() => {
    // The focus of a field that has gone stays in the text.
    if (isSelected && !isTyping && document.activeElement === document.body) chip.current?.focus()
  }, [isSelected, isTyping])
  // This return has to stay below the hooks, which must run in the same order at each render.
  if (isTyping) return <WordField word={word} place={place} />

  const style = word.emphasis && recipe?.wordStyles[EMPHASIS_ROLES[word.emphasis]]
  const choose = () => {
    // A click on the selected word starts typing; the first click selects it and moves the
    // playhead to its start.
    if (isSelected) return select(place, {})
    select(place)
    PlaybackStore.getState().setCurrentFrame(word.startFrame)
  }
  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    // Selecting comes first, as the menu is rendered for the selected word only.
    select(place)
    setMenuOpen(true)
  }
  return (
    <span className="quobrix-caption-word-place" data-selected={isSelected || isInSpan || undefined}>
      <button
        ref={chip}
        type="button"
        className="quobrix-caption-word"
        aria-pressed={isSelected || isInSpan}
        data-page-end={word.breakAfter === 'page' || undefined}
        data-tooltip={wordRange(word)}
        style={isSelected || !style ? undefined : emphasisLook(style)}
        {...wordAttributes(place)}
        onClick={choose}
        onContextMenu={openMenu}
      >
        {word.text}
      </button>
      {isSelected && (
        <>
          {!isLast && <SeamActions word={word} place={place} />}
          <WordMenu word={word} place={place} isOpen={isMenuOpen} onOpenChange={setMenuOpen} />
        </>
      )}
    </span>
  )
}

/** What can be done behind the word. */
function SeamActions({ word, place }: { word: PhraseWord; place: SelectedWord }) {
  const translate = useTranslate()
  const split = translate('captionEditor.splitHere')
  const endPage = translate('captionEditor.pageHere')
  // The page button is a toggle: null takes the break away again.
  const endsPage = word.breakAfter === 'page'
  return (
    <>
      <button
        type="button"
        className="quobrix-caption-seam"
        aria-label={split}
        data-tooltip={split}
        onClick={() => splitAfter(place)}
      >
        <SplitIcon size={12} />
      </button>
      <button
        type="button"
        className="quobrix-caption-seam"
        aria-label={endPage}
        aria-pressed={endsPage}
        data-tooltip={endPage}
        onClick={() =>
          updateCaptionWords([{ ...word, itemId: place.captionId }], { breakAfter: endsPage ? null : 'page' })
        }
      >
        <PageIcon size={12} />
      </button>
    </>
  )
}

/** Typed over in place; the picture follows. */
function WordField({ word, place }: { word: PhraseWord; place: SelectedWord }) {
  const translate = useTranslate()
  const { captionId, cueId, wordId } = place
  // Read once on mount, so later changes in the store do not reset the draft. A first key replaces
  // the word's text; without one the draft begins with the whole word.
  const [{ firstKey, isNew }] = useState(() => CaptionSelectionStore.getState().typing ?? {})
  const [draft, setDraft] = useState(firstKey ?? word.text)
  // A ref, since a blur can follow a key before the next render, and the word must not be
  // committed or removed twice.
  const isSettled = useRef(false)
  const editOf = (text: string) => ({ type: 'word-text', wordId, text }) as const
  const { select } = CaptionSelectionStore.getState()

  const commit = () => {
    if (isSettled.current) return
    isSettled.current = true
    const text = draft.trim()
    // An emptied word is removed. Unchanged text only drops the preview, so that no edit is made
    // for it.
    if (text === '') removeWord(place)
    else if (text === word.text) cancelPreview([captionId])
    else commitCueEdit(captionId, cueId, editOf(text))
  }
  // The neighbour is passed as an argument and thus looked up before commit can remove this word.
  // Without a neighbour, this word stays selected and typing ends.
  const leave = (next: SelectedWord | null, typing?: object) => {
    commit()
    select(next ?? place, next ? typing : undefined)
  }
  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // Keys typed here do not reach the handlers of surrounding elements.
    event.stopPropagation()
    const { key, currentTarget: field } = event
    const { selectionStart, selectionEnd, value } = field
    // Both need a bare caret. In a word of three letters the right arrow leaves from position 3,
    // but while all of it is selected the arrow works as usual within the field.
    const atStart = selectionStart === 0 && selectionEnd === 0
    const atEnd = selectionStart === value.length && selectionEnd === value.length
    if (key === 'Escape') {
      // Settled before anything else, so the blur that follows cannot commit the discarded draft.
      // A word just added goes away with it.
      isSettled.current = true
      cancelPreview([captionId])
      if (isNew) removeWord(place)
      else select(place)
    } else if (key === 'Enter') {
      // The text is written before the line is split. After an emptied draft there is no word left
      // to select.
      commit()
      if (event.shiftKey) splitAfter(place)
      else if (draft.trim() !== '') select(place)
    } else if (key === 'Tab') leave(wordBeside(field, event.shiftKey ? -1 : 1), {})
    else if (key === 'ArrowRight' && atEnd) leave(wordBeside(field, 1), {})
    else if (key === 'ArrowLeft' && atStart) leave(wordBeside(field, -1), {})
    else if (key === 'Backspace' && atStart && value !== '') {
      commit()
      joinWithPrevious(place)
    } else return
    // Reached only by the keys handled above; the others have returned and keep their normal
    // effect.
    event.preventDefault()
  }
  return (
    <input
      className="quobrix-caption-word-field"
      aria-label={translate('captionEditor.editWord', { word: word.text })}
      dir="auto"
      autoComplete="off"
      // biome-ignore lint/a11y/noAutofocus: the person has asked to type here.
      autoFocus
      value={draft}
      style={{ width: `calc(${Math.max(2, draft.length)}ch + 10px)` }}
      {...wordAttributes(place)}
      onFocus={({ currentTarget }) => !firstKey && currentTarget.select()}
      onChange={({ target }) => {
        setDraft(target.value)
        // The preview shows the text as typed, spaces included; trimming waits for the commit.
        previewCueEdit(captionId, cueId, editOf(target.value))
      }}
      onKeyDown={handleKey}
      onBlur={() => {
        if (isSettled.current) return
        commit()
        // A click on another word may already have moved the selection. Only if this word is still
        // being typed is it selected again without typing, which closes the field.
        const { selected, typing } = CaptionSelectionStore.getState()
        if (typing && selected?.wordId === wordId) select(place)
      }}
    />
  )
}

function emphasisLook(style: CaptionWordStyle): CSSProperties {
  const { color = '#d7ff3f', backgroundColor, fontWeight = 'semibold', fontStyle, underline } = style
  // Without a visible plate of its own, the word gets a faint tint of its text colour as
  // background.
  const hasPlate = backgroundColor !== undefined && backgroundColor !== 'transparent'
  return {
    color,
    background: hasPlate ? backgroundColor : `color-mix(in srgb, ${color} 13%, transparent)`,
    fontWeight: fontWeights[fontWeight],
    fontStyle,
    ...(underline && { textDecoration: 'underline 2px', textUnderlineOffset: '2px' }),
  }
}

/*
 * Offers the menu of further actions for a line of captions. Joining lines goes through the cue
 * edits, marks on words through the word commands, and editing or styling through the selection
 * store, which other parts of the panel react to. Most actions close the menu before they run. The
 * menu keeps no copy of the line: its labels and pressed state are worked out from the phrase on
 * each render.
 */
import {
  ArrowDownToLine,
  ArrowUpToLine,
  AtSign,
  Ellipsis,
  Eraser,
  Highlighter,
  MousePointerClick,
  PencilLine,
} from 'lucide'
import { useState } from 'react'
import { isTranscriptCaption, type TranscriptCaption } from '@/text/captions/caption-items'
import { updateCaptionWords } from '@/text/captions/commands'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { hasAssistant } from '@/ui/shell/editor/assistant-place'
import { pointAt } from '../agent/point-at'
import { ActionRow } from './action-row'
import { commitCueEdit } from './caption-edits'
import type { CaptionPhrase } from './caption-phrases'
import { CaptionSelectionStore } from './caption-selection'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')
const EditIcon = createIcon(PencilLine, 'EditIcon')
const JoinUpIcon = createIcon(ArrowUpToLine, 'JoinUpIcon')
const JoinDownIcon = createIcon(ArrowDownToLine, 'JoinDownIcon')
const AskIcon = createIcon(AtSign, 'AskIcon')
const SelectIcon = createIcon(MousePointerClick, 'SelectIcon')
const ClearIcon = createIcon(Eraser, 'ClearIcon')
const EmphasizeIcon = createIcon(Highlighter, 'EmphasizeIcon')

interface PhraseSettingsProps {
  phrase: CaptionPhrase
  hasPrevious: boolean
  hasNext: boolean
  onSelect(): void
}

/**
 * The neighbours decide which joins are offered, so the first line of a caption has no join
 * upwards and the last none downwards.
 */
export function PhraseSettings({ phrase, hasPrevious, hasNext, onSelect }: PhraseSettingsProps) {
  const translate = useTranslate()
  const [isOpen, setOpen] = useState(false)
  const { caption, cue, text, words } = phrase
  const place = { captionId: caption.id, cueId: cue.id }
  const label = translate('captionEditor.settingsFor', { text })
  // Each word is given the id of its caption, as the word command gets a bare list without any
  // other hint of where the words belong.
  const references = words.map((word) => ({ ...word, itemId: caption.id }))
  // The length is tested because every() is true for an empty list. With two of three words
  // emphasized this is false, so a press emphasizes all three, and the next press clears them all.
  const isEmphasized = words.length > 0 && words.every(({ emphasis }) => emphasis === 'primary')
  const merge = (direction: 'previous' | 'next') =>
    commitCueEdit(caption.id, cue.id, { type: 'merge-cue', direction })
  /** The action, after which the popover is of no more use. */
  const closing = (act: () => void) => () => {
    // Closes first, so the action has the last word on selection and typing. Emphasizing does
    // without this wrapper: the menu stays open and the row shows its new pressed state.
    setOpen(false)
    act()
  }
  // A closing popover hands the focus back to its button. That is prevented once typing has begun,
  // or the button would take the focus from the text field that has just opened.
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <IconButton icon={MoreIcon} label={label} />
      </PopoverTrigger>
      <PopoverContent
        aria-label={label}
        className="quobrix-caption-menu"
        align="end"
        onCloseAutoFocus={(event) => CaptionSelectionStore.getState().typing && event.preventDefault()}
      >
        <header>
          <h3>{translate('captionEditor.captionLine')}</h3>
          {cue.hidden && <span>{translate('captionEditor.hidden')}</span>}
        </header>
        <ActionRow
          icon={EditIcon}
          label={translate('captionEditor.editText')}
          onClick={closing(() => CaptionSelectionStore.getState().select(place, {}))}
        />
        {hasPrevious && (
          <ActionRow
            icon={JoinUpIcon}
            label={translate('captionEditor.mergePrevious')}
            onClick={closing(() => merge('previous'))}
          />
        )}
        {hasNext && (
          <ActionRow
            icon={JoinDownIcon}
            label={translate('captionEditor.mergeNext')}
            onClick={closing(() => merge('next'))}
          />
        )}
        <ActionRow
          icon={SelectIcon}
          label={translate('captionEditor.selectLine')}
          onClick={closing(onSelect)}
        />
        {hasAssistant() && isTranscriptCaption(caption) && (
          <ActionRow
            icon={AskIcon}
            label={translate('captionEditor.askAbout')}
            onClick={closing(() => pointAt(spokenPhrase(caption, phrase)))}
          />
        )}
        {words.length > 0 && (
          <>
            <ActionRow
              icon={ClearIcon}
              label={translate('captionEditor.clearMarks')}
              onClick={closing(() => updateCaptionWords(references, { emphasis: null, breakAfter: null }))}
            />
            <ActionRow
              icon={EmphasizeIcon}
              label={translate('captionEditor.emphasizeLine')}
              isPressed={isEmphasized}
              onClick={() => updateCaptionWords(references, { emphasis: isEmphasized ? null : 'primary' })}
            />
          </>
        )}
        <ActionRow
          icon={EditIcon}
          label={translate('captionEditor.styleLine')}
          description={translate('captionEditor.styleLineHint')}
          onClick={closing(() => {
            // The style call names no line, so the selection has to be made before it.
            onSelect()
            CaptionSelectionStore.getState().style('line')
          })}
        />
      </PopoverContent>
    </Popover>
  )
}

/** With the times of the source. */
function spokenPhrase({ source }: TranscriptCaption, { cue, text, words }: CaptionPhrase) {
  // The span runs from the start of the first word to the end of the last, which relies on the
  // words being in order of time. A cue of 12.0 to 13.5 seconds with words from 12.4 to 13.1 gives
  // 12.4 to 13.1; without words it gives 12.0 to 13.5.
  const startSeconds = words[0]?.startSeconds ?? cue.startSeconds
  const endSeconds = words.at(-1)?.endSeconds ?? cue.endSeconds
  return { kind: 'phrase', clipId: source.clipId, text, startSeconds, endSeconds } as const
}

/*
 * Shows the input for one of two kinds of speech and reports each change to the caller. It keeps
 * no state of its own, so a typed script is still there after a switch to the recording and back.
 */
import type { ReactNode } from 'react'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { MediaAssetPicker } from './media-asset-picker'

/**
 * Applied as the textarea's maxLength, which limits what a person enters but does not shorten a
 * text passed in.
 */
const LONGEST_SCRIPT = 5_000

interface AvatarSpeechInputProps {
  speech: 'script' | 'audio'
  /** The picker of the voice that reads the script. */
  voices: ReactNode
  text: string
  onTextChange(text: string): void
  audioId: string | null
  onAudioChange(mediaId: string): void
}

/** What the presenter says: a script in a voice, or a recording. */
export function AvatarSpeechInput(props: AvatarSpeechInputProps) {
  const { speech, voices, text, onTextChange, audioId, onAudioChange } = props
  const translate = useTranslate()
  if (speech === 'audio') {
    return (
      <MediaAssetPicker
        kind="audio"
        value={audioId}
        onChange={onAudioChange}
        label={translate('editor.create.avatar.pickAudio')}
        empty={translate('editor.create.avatar.noAudio')}
      />
    )
  }
  // The voice picker arrives as a finished element and is placed only here, as a recording needs
  // no voice.
  return (
    <>
      {voices}
      <Textarea
        rows={4}
        maxLength={LONGEST_SCRIPT}
        aria-label={translate('editor.create.avatar.script')}
        placeholder={translate('editor.create.avatar.placeholder')}
        value={text}
        onChange={({ target }) => onTextChange(target.value)}
      />
    </>
  )
}

/*
 * Collects a face and its speech for a talking video, shows the price and starts the command. Face
 * and speech each have two sources, and each source keeps its own state, so switching back and
 * forth loses no choice. Every render reduces that state to two groups of command arguments, shown
 * and spoken, and the run block stays disabled until both are there. The choosers for presenter
 * and voice keep only their open state and pass the choice up to the form.
 */
import { avatarCredits, narrationSeconds, voiceoverCredits } from '@quobrix/agent-core/plan/figures'
import { useState } from 'react'
import { newId } from '@/base/ids'
import type { Translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import type { Presenter } from '@/creation/generation/presenters'
import { SERVICE_PRICES } from '@/creation/generation/service-prices'
import type { Voice } from '@/creation/generation/voices'
import { runHandCommand } from '@/executor/core/hand-commands'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button } from '@/ui/kit/button'
import { ChevronDownIcon } from '@/ui/kit/icons'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { AvatarPicker } from '../voices/avatar-picker'
import { Portrait } from '../voices/portrait'
import { voiceLanguages } from '../voices/voice-languages'
import { VoiceSelector } from '../voices/voice-selector'
import { AvatarSpeechInput } from './avatar-speech-input'
import { AvatarVideos } from './avatar-videos'
import { HandCommandRunBlock, useHandCommandRun } from './hand-command'
import { Labelled } from './labelled'
import { MediaAssetPicker } from './media-asset-picker'
import { SegmentedChoice } from './setting-controls'

/**
 * The entries serve as values and as visible labels, and the resolution state takes its type from
 * them.
 */
const RESOLUTIONS = ['480p', '720p'] as const

/** A presenter or a picture speaks a script or a recording. */
export default function AvatarForm() {
  const translate = useTranslate()
  const mediaById = useStore(MediaLibraryStore, (state) => state.mediaById)
  const run = useHandCommandRun()
  const [face, setFace] = useState<'presenter' | 'picture'>('presenter')
  const [presenter, setPresenter] = useState<Presenter | null>(null)
  const [pictureId, setPictureId] = useState<string | null>(null)
  const [speech, setSpeech] = useState<'script' | 'audio'>('script')
  const [voice, setVoice] = useState<Voice | null>(null)
  const [language, setLanguage] = useState<string>('en')
  const [script, setScript] = useState('')
  const [audioId, setAudioId] = useState<string | null>(null)
  const [resolution, setResolution] = useState<(typeof RESOLUTIONS)[number]>('480p')

  // The chosen id outlives a switch of the face, so the mode is checked first: an earlier picture
  // must not count while a presenter is wanted. An id that the library does not hold gives
  // undefined, which makes the form incomplete.
  const picture = face === 'picture' ? mediaById[pictureId ?? ''] : undefined
  const audio = speech === 'audio' ? mediaById[audioId ?? ''] : undefined
  const text = script.trim()
  // Falsy until the chosen kind of face is there. In picture mode without a picture it stays false
  // and does not fall back to a presenter chosen before.
  const shown = picture
    ? { imageAssetId: picture.id }
    : face === 'presenter' && presenter && { actorId: presenter.id }
  // A recording needs only its id, while a script needs text and a voice. Since the text is
  // trimmed, a script of nothing but spaces leaves the form incomplete.
  const spoken = audio
    ? { audioAssetId: audio.id }
    : speech === 'script' && text && voice && { text, voiceId: voice.id, language }
  const isComplete = shown && spoken
  // A recording has a known length; a script has none yet, so its seconds are estimated from the
  // text.
  const seconds = audio ? audio.duration : narrationSeconds(text, 'steady')
  // The video is priced by seconds and resolution. A script adds the price of reading it aloud,
  // which a recording does not need.
  const credits =
    avatarCredits(seconds, resolution, SERVICE_PRICES.avatar) +
    (audio ? 0 : voiceoverCredits(text, SERVICE_PRICES.tts))
  const label = translate('quickTools.tools.avatar.run')

  // The operation id is made inside the callback, so each run gets its own rather than sharing one
  // for the life of the form. Spreading a falsy shown or spoken adds no fields, so this code does
  // not stop an incomplete request; the disabled flag of the run block is there for that.
  const create = () =>
    run.run(() =>
      runHandCommand('avatar make', {
        operationId: newId(),
        resolution,
        ...spoken,
        ...shown,
      }),
    )
  // The price and the ask text depend on isComplete, because the credits mean little before that:
  // in audio mode without a recording, for instance, they are still worked out from the script.
  return (
    <>
      <div className="quobrix-generate-form">
        <SegmentedChoice
          label={translate('quickTools.fields.presenter')}
          value={face}
          options={(['presenter', 'picture'] as const).map((id) => ({
            id,
            label: translate(`editor.create.avatar.faces.${id}`),
          }))}
          onChange={(id) => setFace(id)}
        />
        {face === 'presenter' ? (
          <PresenterChooserButton presenter={presenter} onChoose={setPresenter} />
        ) : (
          <MediaAssetPicker
            kind="image"
            value={pictureId}
            onChange={setPictureId}
            label={translate('editor.create.avatar.pickPicture')}
            empty={translate('editor.create.avatar.noPicture')}
          />
        )}
        <SegmentedChoice
          label={translate('editor.create.avatar.audioField')}
          value={speech}
          options={(['script', 'audio'] as const).map((id) => ({
            id,
            label: translate(`editor.create.avatar.speech.${id}`),
          }))}
          onChange={(id) => setSpeech(id)}
        />
        <AvatarSpeechInput
          speech={speech}
          voices={
            <VoiceChooser voice={voice} language={language} onVoice={setVoice} onLanguage={setLanguage} />
          }
          text={script}
          audioId={audioId}
          onTextChange={setScript}
          onAudioChange={setAudioId}
        />
        <SegmentedChoice
          label={translate('editor.create.avatar.quality')}
          value={resolution}
          options={RESOLUTIONS.map((id) => ({ id, label: id }))}
          onChange={(id) => setResolution(id)}
        />
        <HandCommandRunBlock
          label={
            isComplete
              ? translate('quickTools.priced', {
                  label,
                  price: translate('editor.generate.credits', { count: credits }),
                })
              : label
          }
          disabled={!isComplete}
          run={run}
          onRun={() => void create()}
          ask={
            isComplete
              ? avatarAskText(translate, {
                  name: presenter?.name ?? '',
                  voice: voice?.name ?? '',
                  script: text,
                  audio: audio?.fileName,
                  picture: picture?.fileName,
                })
              : undefined
          }
        />
      </div>
      <AvatarVideos />
    </>
  )
}

function PresenterChooserButton(props: {
  presenter: Presenter | null
  onChoose(presenter: Presenter): void
}) {
  const { presenter, onChoose } = props
  const translate = useTranslate()
  const [isOpen, setOpen] = useState(false)
  // The button is the child of the picker, and the picker reports through onOpenChange, so opening
  // and closing both go through this one state.
  return (
    <AvatarPicker open={isOpen} onOpenChange={setOpen} selectedId={presenter?.id} onPick={onChoose}>
      <Button variant="secondary" className="quobrix-generate-chooser">
        {presenter && <Portrait image={presenter.image} />}
        <span>{presenter?.name ?? translate('editor.create.avatar.choose')}</span>
        <ChevronDownIcon />
      </Button>
    </AvatarPicker>
  )
}

function VoiceChooser(props: {
  voice: Voice | null
  language: string
  onVoice(voice: Voice): void
  onLanguage(language: string): void
}) {
  const { voice, language, onVoice, onLanguage } = props
  const translate = useTranslate()
  const [isOpen, setOpen] = useState(false)
  // The language is passed to the voice selector as well as to the choice below it, so both follow
  // the value held by the form.
  return (
    <>
      <VoiceSelector
        language={language}
        open={isOpen}
        onOpenChange={setOpen}
        selectedId={voice?.id}
        onPick={onVoice}
      >
        <Button variant="secondary" className="quobrix-generate-chooser">
          <span>{voice?.name ?? translate('quickTools.fields.chooseVoice')}</span>
          <ChevronDownIcon />
        </Button>
      </VoiceSelector>
      <Labelled label={translate('composer.chips.kinds.language')}>
        {(labelId) => (
          <CompactChoice
            aria-labelledby={labelId}
            value={language}
            options={voiceLanguages().map(({ code, name }) => [code, name])}
            onChange={onLanguage}
          />
        )}
      </Labelled>
    </>
  )
}

/**
 * Words the same request as a sentence, in one of three forms. The form passes all names it has,
 * even those of a source that is not in use, so the order of the tests decides which of them
 * count.
 */
function avatarAskText(
  translate: Translate,
  form: { name: string; audio?: string; picture?: string; voice: string; script: string },
): string {
  const { name, audio, picture, voice, script } = form
  // The recording is tested first, because a voice and a script may still be filled in from before
  // and do not belong in this sentence. With the recording talk.mp3 and the picture me.png, the
  // presenter is given as me.png; without a picture it is the presenter's name.
  if (audio !== undefined) {
    return translate('editor.create.avatar.askAudio', { presenter: picture ?? name, audio })
  }
  // The picture decides, not the name, since a presenter chosen earlier still has a name in
  // picture mode.
  return picture === undefined
    ? translate('editor.create.avatar.ask', { presenter: name, voice, script })
    : translate('editor.create.avatar.askPicture', { picture, voice, script })
}

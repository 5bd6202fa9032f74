/*
 * Turns a script into speech, lets the person hear it and adds it to the timeline. `useVoices`
 * keeps the list of voices and the chosen one, while `useWork` runs speaking, adding, model
 * loading and learning a voice with shared progress, error and stop. The finished speech is state
 * of the form: a change of script, voice, language or speed drops it, so that what can be added
 * fits the settings on show.
 */
import { LoaderCircle, TextCursorInput } from 'lucide'
import { useCallback, useEffect, useRef, useState } from 'react'
import { firstOf } from '@/base/known-entries'
import { entryWhere } from '@/base/list-entries'
import { keepText, storedChoice } from '@/base/stored-value'
import { errorText, newReason, TextError } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { LocalRuntimeStore } from '@/local-ai/models/runtimes'
import { voiceModelFailure } from '@/local-ai/synthesis/local-voice'
import { SPEECH_LANGUAGES } from '@/local-ai/synthesis/speech-language'
import type { SpeechFile } from '@/local-ai/voice-clone/records'
import { prepareVoiceClone } from '@/local-ai/voice-clone/voice-clone-speech'
import { Button, IconButton } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { formatDecimals } from '@/ui/kit/number-text'
import { Progress } from '@/ui/kit/progress'
import { Segmented } from '@/ui/kit/segmented'
import { Slider } from '@/ui/kit/slider'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { languageNames } from '@/ui/shell/home/spoken-languages'
import { useStoredChoice } from '@/ui/shell/home/stored-choice'
import { addSpeech } from './add-speech'
import { type DeviceVoice, furtherVoices, learnVoice, standardVoices } from './device-voices'
import { DialogChoice } from './dialog-choice'
import { insertTextAtCursor } from './insert-text'
import './speech-form.css'
import { SpeechPreview } from './speech-preview'
import { VoiceRecordingPicker } from './voice-recording-picker'

const LayerTextIcon = createIcon(TextCursorInput, 'LayerTextIcon')
const WorkingIcon = createIcon(LoaderCircle, 'WorkingIcon')

const VOICE_KEY = 'quobrix:speech:voice'
const LANGUAGE_KEY = 'quobrix:speech:language'
/**
 * Goes to `speak` as it stands when no language was picked.
 */
const AUTOMATIC = 'auto'
/**
 * This entry and the next share the voice select with real voices but start an action. `pickVoice`
 * catches both before `chooseVoice`, so neither is remembered as a voice.
 */
const MORE_VOICES = 'more'
const RECORDED_VOICE = 'recorded'
const LONGEST_TEXT = 5_000
const SPEEDS = { min: 0.7, max: 1.5, step: 0.05 }

/**
 * Carries the label of the voice that spoke, which becomes the author in the attribution of the
 * imported file.
 */
type NamedSpeech = SpeechFile & { voice: string }

export default function SpeechForm({ clip, onClose }: { clip: TimelineItem | null; onClose(): void }) {
  const translate = useTranslate()
  const text = (name: TextIn<'localSpeech'>, values?: object) =>
    translate(`localSpeech.${name}`, { ...values })
  const { voices, voice, chooseVoice, addVoices } = useVoices()
  // Only a text clip brings its words along; with another kind of clip the script starts empty,
  // though the voice still goes under that clip by default.
  const [script, setScript] = useState(clip?.type === 'text' ? clip.text : '')
  const [language, setLanguage] = useStoredChoice(LANGUAGE_KEY, [AUTOMATIC, ...SPEECH_LANGUAGES], AUTOMATIC)
  const [speed, setSpeed] = useState(1)
  const [place, setPlace] = useState<'clip' | 'playhead'>(clip ? 'clip' : 'playhead')
  const [speech, setSpeech] = useState<NamedSpeech | null>(null)
  const [isRecordingWanted, setRecordingWanted] = useState(false)
  const { work, run, stop } = useWork()
  // Wraps a setter so that a new value also drops the finished speech. Moving the speed from 1 to
  // 1.2, for instance, removes the preview and the add button, and the main button offers to
  // generate again.
  const change =
    <Value,>(set: (value: Value) => void) =>
    (value: Value) => {
      set(value)
      setSpeech(null)
    }
  const generate = () =>
    run(async (options) => {
      // Dropped before the work starts, so a run that fails or is stopped leaves no earlier speech
      // that could be added by mistake.
      setSpeech(null)
      // Every voice gets language and speed, but the fixed ones take just the text, signal and
      // progress callback from the request.
      const made = await voice.speak({ text: script, language, speed, ...options })
      setSpeech({ ...made, voice: voice.label })
    })
  const add = ({ file, voice: spokenBy }: NamedSpeech) =>
    run(async () => {
      // A null clip sends the sound to the playhead, even if the dialog was opened from a clip.
      await addSpeech(file, spokenBy, place === 'clip' ? clip : null)
      // Not reached when adding fails: the dialog then stays open with the speech still there and
      // the error below it.
      onClose()
    })
  const addModelVoices = () =>
    run(async (options) => {
      await prepareVoiceClone(options).catch((error) => {
        throw voiceModelFailure(error)
      })
      // The list is empty if the voices still cannot be listed, and then the current voice stays.
      // Otherwise the first further voice is chosen at once, since the person asked for more of
      // them.
      const [first] = await addVoices()
      if (first) change(chooseVoice)(first.key)
    })
  const addRecordedVoice = (recording: File) =>
    run(async (options) => {
      const learnt = await learnVoice(recording, options).catch((error) => {
        // `EncodingError` is the name browsers give to audio they cannot decode. It gets a message
        // about the recording, with the first error kept as its cause; other errors pass on
        // unchanged, an abort among them.
        const isUnreadable = (error as Error).name === 'EncodingError'
        throw isUnreadable ? new TextError(newReason('errors.recordingUnread'), { cause: error }) : error
      })
      // The new voice has to be in the list before its key is chosen, because the current voice is
      // looked up there by key. `learnVoice` has already put it among the further voices that are
      // fetched here.
      await addVoices()
      change(chooseVoice)(learnt.key)
      // Comes last, so after a failure the picker is back and another recording can be tried.
      setRecordingWanted(false)
    })
  const pickVoice = (key: string) => {
    // Asking for a recording leaves the chosen voice as it is; the select shows the recording
    // entry and generating is blocked until a recording is learnt or another voice is picked.
    setRecordingWanted(key === RECORDED_VOICE)
    // The key of this entry is not set as the voice, so the select goes on showing the current one
    // while the model is fetched.
    if (key === MORE_VOICES) void addModelVoices()
    else if (key !== RECORDED_VOICE) change(chooseVoice)(key)
  }
  const close = () => {
    // Aborts first, so that work nobody waits for does not run on behind a closed dialog.
    stop()
    onClose()
  }
  // While work runs the fields are disabled and the footer holds just the stop button. The entry
  // for more voices is offered as long as no fixed voice is listed, and language and speed are
  // shown only for voices that heed them.
  return (
    // The playhead can still be moved to where the voice should begin.
    <Dialog open modal={false} onOpenChange={(open) => !open && close()}>
      <DialogContent
        className="quobrix-speech"
        aria-modal={false}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogHeading title={text('title')} description={text('description')} />
        <ScriptField value={script} disabled={work.isRunning} onChange={change(setScript)} />
        <DialogChoice
          id="speech-voice"
          label={text('voice')}
          value={isRecordingWanted ? RECORDED_VOICE : voice.key}
          disabled={work.isRunning}
          options={[
            ...voices.map(({ key, label }): [string, string] => [key, label]),
            ...(voices.some(({ isFixed }) => isFixed) ? [] : [[MORE_VOICES, text('moreVoices')] as const]),
            [RECORDED_VOICE, text('recordedVoice')],
          ]}
          onChange={pickVoice}
        />
        {isRecordingWanted && !work.isRunning && <VoiceRecordingPicker onPick={addRecordedVoice} />}
        {!voice.isFixed && !isRecordingWanted && (
          <>
            <DialogChoice
              id="speech-language"
              label={text('language')}
              value={language}
              disabled={work.isRunning}
              options={[
                [AUTOMATIC, text('detect')],
                ...languageNames(SPEECH_LANGUAGES).map(({ code, name }): [string, string] => [code, name]),
              ]}
              onChange={change(setLanguage)}
            />
            <div className="quobrix-dialog-choice">
              <span>{text('speed')}</span>
              <div className="quobrix-speech-speed">
                <Slider
                  {...SPEEDS}
                  label={text('speed')}
                  value={speed}
                  disabled={work.isRunning}
                  onLiveChange={change(setSpeed)}
                  onCommit={setSpeed}
                />
                <output>{formatDecimals(speed, 2)}×</output>
              </div>
            </div>
          </>
        )}
        {clip ? (
          <Segmented<typeof place>
            label={text('place')}
            value={place}
            options={[
              ['clip', text('underClip', { name: clip.label })],
              ['playhead', text('atPlayhead')],
            ]}
            onChange={setPlace}
          />
        ) : (
          <div className="quobrix-dialog-choice">
            <span>{text('place')}</span>
            <span>{text('atPlayhead')}</span>
          </div>
        )}
        {speech && <SpeechPreview speech={speech} />}
        {work.isRunning && <WorkProgress stage={work.stage} />}
        {work.error !== null && <p role="alert">{work.error}</p>}
        <DialogFooter>
          {work.isRunning ? (
            <Button variant="outline" onClick={stop}>
              {text('stop')}
            </Button>
          ) : (
            <>
              <Button
                variant={speech ? 'outline' : 'default'}
                disabled={!script.trim() || isRecordingWanted}
                onClick={generate}
              >
                {text(speech ? 'again' : 'generate')}
              </Button>
              {speech && <Button onClick={() => add(speech)}>{text('add')}</Button>}
            </>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function ScriptField(props: { value: string; disabled: boolean; onChange(text: string): void }) {
  const { value, disabled, onChange } = props
  const translate = useTranslate()
  const field = useRef<HTMLTextAreaElement>(null)
  const items = useStore(ItemsStore, (state) => state.items)
  // Layers with nothing but white space are left out. `flatMap` keeps the narrowing to text items,
  // so their `text` can be read below.
  const layers = items.flatMap((item) => (item.type === 'text' && item.text.trim() ? [item] : []))
  // Goes through `onChange` as typing does, so inserted words drop a finished speech too.
  const insert = (insertText: string) =>
    insertTextAtCursor({ input: field.current, insertText, setText: onChange, text: value })
  return (
    <div className="quobrix-speech-script">
      <Textarea
        ref={field}
        rows={5}
        maxLength={LONGEST_TEXT}
        aria-label={translate('localSpeech.text')}
        placeholder={translate('localSpeech.placeholder')}
        value={value}
        disabled={disabled}
        onChange={({ target }) => onChange(target.value)}
      />
      {layers.length > 0 && !disabled && (
        <ButtonMenu
          button={<IconButton icon={LayerTextIcon} label={translate('localSpeech.insertLayerText')} />}
          align="end"
          className="quobrix-speech-layers"
          // The field takes the focus, with the caret behind the new words.
          onCloseAutoFocus={(event) => event.preventDefault()}
        >
          {layers.map(({ id, text }) => (
            <DropdownMenuItem key={id} onSelect={() => insert(text.trim())}>
              <span>{text}</span>
            </DropdownMenuItem>
          ))}
        </ButtonMenu>
      )}
    </div>
  )
}

/**
 * The stage is shown for any work, the bar only while a speech runtime is downloading and its size
 * is known.
 */
function WorkProgress({ stage }: { stage: string }) {
  const download = useStore(LocalRuntimeStore, ({ runtimesById }) =>
    Object.values(runtimesById).find(
      ({ feature, loadingPhase }) => feature === 'tts' && loadingPhase === 'downloading',
    ),
  )
  // Without a download both are 0, which hides the bar and keeps the division from meeting a zero.
  // With 30 of 120 bytes loaded it stands at 25; the cap at 100 covers an estimate that was too
  // low.
  const { loadedBytes = 0, estimatedBytes = 0 } = download ?? {}
  return (
    <div className="quobrix-speech-work" role="status">
      <p>
        <WorkingIcon size={14} className="quobrix-spinning" />
        {stage}
      </p>
      {estimatedBytes > 0 && (
        <Progress aria-label={stage} value={Math.min(100, (100 * loadedBytes) / estimatedBytes)} />
      )}
    </div>
  )
}

/**
 * Begins with the standard voices, which are there at once, and adds the further ones when they
 * have been listed.
 */
function useVoices() {
  const [voices, setVoices] = useState(standardVoices)
  // The remembered voice may be a further one that is not listed yet, so the first standard voice
  // is the fallback until `addVoices` asks again.
  const [key, setKey] = useState(() => storedVoice(voices, firstOf(voices).key))
  const addVoices = useCallback(async () => {
    const further = await furtherVoices()
    // Nothing further can be listed: the voices and the choice stay untouched, and the caller gets
    // an empty list.
    if (!further) return []
    // Built anew rather than appended to, so that calling this again after a download or a learnt
    // voice makes no duplicates.
    const all = [...standardVoices(), ...further]
    setVoices(all)
    // Looks for the remembered voice in the longer list, with the current one as the fallback.
    // React applies this together with the new list, so no render sees a key whose voice is
    // absent.
    setKey((current) => storedVoice(all, current))
    return further
  }, [])
  // `void` keeps the promise from being returned, as React takes what an effect returns for its
  // cleanup.
  useEffect(() => void addVoices(), [addVoices])
  const chooseVoice = (next: string) => {
    setKey(next)
    keepText(VOICE_KEY, next)
  }
  return { voices, voice: entryWhere(voices, (voice) => voice.key === key), chooseVoice, addVoices }
}

function storedVoice(voices: readonly DeviceVoice[], standard: string): string {
  const keys = voices.map(({ key }) => key)
  return storedChoice(VOICE_KEY, keys, standard)
}

interface WorkOptions {
  signal: AbortSignal
  onProgress(stage: string): void
}

/** One piece of work at a time, which can be stopped. */
function useWork() {
  const translate = useTranslate()
  // Holds the controller of the latest run, which serves both to stop it and to tell it from
  // earlier ones.
  const running = useRef<AbortController | null>(null)
  const [work, setWork] = useState({ isRunning: false, stage: '', error: null as string | null })
  // Closing the form by any route unmounts it, and that also aborts the work.
  useEffect(() => () => running.current?.abort(), [])
  const run = async (task: (options: WorkOptions) => Promise<void>) => {
    const controller = new AbortController()
    const { signal } = controller
    running.current = controller
    // Only the latest run may write to the state. If a stopped task reports a stage after the next
    // has begun, its controller no longer matches and the report is ignored.
    const show = (next: Partial<typeof work>) =>
      running.current === controller && setWork((shown) => ({ ...shown, ...next }))
    show({ isRunning: true, stage: translate('editor.create.working'), error: null })
    try {
      await task({ signal, onProgress: (stage) => show({ stage }) })
      show({ isRunning: false })
    } catch (error) {
      // Errors end here and become text, so callers need not await or catch. After a stop there is
      // no message, whatever the task threw, because the person wanted it to end.
      show({ isRunning: false, error: signal.aborted ? null : errorText(error as Error) })
    }
  }
  // Stopping just aborts the signal; the work counts as running until the task has settled.
  return { work, run, stop: () => running.current?.abort() }
}

/*
 * Leads from a recording to a cloned voice in three steps: pick or record a sample and trim it,
 * fill in the details, then wait for the service. `useVoiceSample` owns the sample and the error
 * text, and makes a new cut whenever the handles are released; `create` sends the latest cut with
 * the details. Each long task has an abort signal, and a task that was overtaken or cancelled
 * leaves the state alone. State lives in the main component, so a failed or cancelled request
 * comes back to the details as they were.
 */
import { LoaderCircle, Mic, Upload, UserRound } from 'lucide'
import { type DragEvent, useEffect, useRef, useState } from 'react'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { VOICE_CLONE_CREDITS } from '@/creation/generation/service-prices'
import { trimVoiceSample } from '@/creation/generation/voice-sample'
import { createVoiceClone, type Voice } from '@/creation/generation/voices'
import { decodePeaksInWorker } from '@/media/waveform/peak-worker'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading, DialogTitle } from '@/ui/kit/dialog'
import { createIcon } from '@/ui/kit/icon'
import { CompactInput } from '@/ui/kit/input'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { pickPlainFiles } from '../media/import-media'
import { DialogChoice } from '../speech/dialog-choice'
import { CloneSampleRecorder } from './clone-sample-recorder'
import { SampleEditor, type VoiceSample } from './sample-editor'
import type { TrimSelection } from './sample-waveform'
import { UploadConsent } from './upload-consent'
import './voice-clone-dialog.css'
import { voiceLanguages } from './voice-languages'

const UploadIcon = createIcon(Upload, 'UploadIcon')
const PersonIcon = createIcon(UserRound, 'PersonIcon')
const VoiceIcon = createIcon(Mic, 'VoiceIcon')
const WorkingIcon = createIcon(LoaderCircle, 'WorkingIcon')

const MODES = ['upload', 'record'] as const
const GUIDES = ['duration', 'quality', 'speaker'] as const
const GENDERS = ['Female', 'Male'] as const
const LONGEST_NAME = 60
/**
 * Goes to the decoder as its peaks per second, so a sample of 60 s asks for 6000.
 */
const PEAKS_A_SECOND = 100
/** Of what is kept of a long file at first, and of what the handles may keep. */
const FIRST_SECONDS = 60
const MOST_SECONDS = 300

/**
 * `file` is the whole sound, while `cut` holds just the part within `selection`. The two are set
 * together, so what is sent matches what the handles show.
 */
interface CutSample extends VoiceSample {
  selection: TrimSelection
  /** What goes to the service. */
  cut: File
}

interface VoiceCloneDialogProps {
  onClose(): void
  onCreated(voice: Voice): void
}

/** Makes a voice of a recording, once the person has confirmed the right to use it. */
export default function VoiceCloneDialog({ onClose, onCreated }: VoiceCloneDialogProps) {
  const translate = useTranslate()
  const text = (name: TextIn<'voiceClone'>) => translate(`voiceClone.${name}`)
  // Moves on to 'details' by the Continue button, which needs a sample; `create` relies on that. A
  // request that fails or is cancelled returns to 'details', not to the sample.
  const [step, setStep] = useState<'sample' | 'details' | 'creating'>('sample')
  const [mode, setMode] = useState<(typeof MODES)[number]>('upload')
  const { sample, isReading, error, setError, read, trim, clear } = useVoiceSample()
  const [isAllowed, setAllowed] = useState(false)
  const [details, setDetails] = useState<CloneDetails>({ name: '', language: 'en', gender: 'Female' })
  const price = translate('editor.generate.credits', { count: VOICE_CLONE_CREDITS })
  const creating = useRef(new AbortController())
  const create = async () => {
    // An aborted controller stays aborted, so each try needs a fresh one; otherwise a try after a
    // cancel would end at once.
    creating.current = new AbortController()
    const { signal } = creating.current
    setStep('creating')
    setError(null)
    try {
      // A name of blanks alone is trimmed to nothing and gives way to the default one.
      const name = details.name.trim() || text('samples.upload')
      onCreated(await createVoiceClone({ ...details, name, sample: sample!.cut }, signal))
    } catch (failure) {
      // A cancel ends up here too, but is the person's own doing and shows no message.
      if (!signal.aborted) setError(errorText(failure as Error, translate('common.tryAgain')))
      setStep('details')
    }
  }
  // Has to stay below the hooks, which must run on every render. As they belong to this component,
  // the sample and the details outlast the creating view.
  if (step === 'creating') return <CreatingView onCancel={() => creating.current.abort()} />
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent className="quobrix-voice-clone" aria-describedby={undefined}>
        <DialogHeading title={text('title')} />
        {step === 'sample' ? (
          <>
            <ul>
              {GUIDES.map((guide) => (
                <li key={guide}>
                  <strong>{text(`guide.${guide}.label`)}</strong> {text(`guide.${guide}.text`)}
                </li>
              ))}
            </ul>
            <Segmented
              label={text('title')}
              value={mode}
              options={MODES.map((value) => [value, text(`modes.${value}`)])}
              onChange={(next) => {
                setMode(next)
                // Both modes share one sample, so a switch drops it, along with any reading still
                // under way.
                clear()
              }}
            />
            {sample ? (
              <SampleEditor
                key={sample.file.name + sample.file.size}
                sample={sample}
                selection={sample.selection}
                name={text(`samples.${mode}`)}
                help={mode === 'upload' ? text('trimHint') : undefined}
                onTrim={(wanted) => trim(sample, wanted)}
                onRemove={clear}
              />
            ) : isReading ? (
              <div className="quobrix-clone-pick" role="status">
                <WorkingIcon size={20} className="quobrix-spinning" />
              </div>
            ) : mode === 'upload' ? (
              <SamplePicker onPick={(file) => void read(file)} />
            ) : (
              <>
                <blockquote>
                  <strong>{text('scriptTitle')}</strong>
                  {text('script')}
                </blockquote>
                <CloneSampleRecorder
                  onRecordingComplete={(recording) => void read(recording)}
                  onError={setError}
                />
              </>
            )}
            <UploadConsent text={text('consent')} checked={isAllowed} onChange={setAllowed} />
          </>
        ) : (
          <DetailsFields details={details} onChange={setDetails} />
        )}
        {error !== null && <p role="alert">{error}</p>}
        <DialogFooter>
          <Button variant="secondary" onClick={onClose}>
            {text('cancel')}
          </Button>
          {step === 'sample' ? (
            <Button disabled={!sample || isReading || !isAllowed} onClick={() => setStep('details')}>
              {text('continue')}
            </Button>
          ) : (
            <Button onClick={create}>
              {translate('quickTools.priced', { label: text('clone'), price })}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Each way of closing leads to `onCancel`, so Escape aborts the request just as the button does.
 * The view then goes away because `create` fails and sets the step back.
 */
function CreatingView({ onCancel }: { onCancel(): void }) {
  const translate = useTranslate()
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onCancel()}>
      <DialogContent
        className="quobrix-voice-cloning"
        showCloseButton={false}
        role="status"
        aria-describedby={undefined}
      >
        <span>
          <VoiceIcon size={28} />
        </span>
        <DialogTitle>{translate('voiceClone.creating')}</DialogTitle>
        <p>{translate('voiceClone.creatingTime')}</p>
        <p>{translate('voiceClone.creatingHint')}</p>
        <Button variant="secondary" onClick={onCancel}>
          {translate('common.cancel')}
        </Button>
      </DialogContent>
    </Dialog>
  )
}

function SamplePicker({ onPick }: { onPick(file: File): void }) {
  const translate = useTranslate()
  // Keeps the first file and ignores the rest; an empty list, as when text is dropped, does
  // nothing.
  const take = ([file]: readonly File[]) => file && onPick(file)
  const drop = (event: DragEvent) => {
    // Without this the browser would open the dropped file itself. The dragover handler below
    // prevents the default too, since no drop event comes otherwise.
    event.preventDefault()
    take([...event.dataTransfer.files])
  }
  return (
    <button
      type="button"
      className="quobrix-clone-pick"
      onClick={async () => take(await pickPlainFiles({ accept: 'audio/*,video/*', multiple: false }))}
      onDragOver={(event) => event.preventDefault()}
      onDrop={drop}
    >
      <UploadIcon size={20} />
      <span>{translate('voiceClone.pick')}</span>
      <small>{translate('voiceClone.pickTypes')}</small>
    </button>
  )
}

/**
 * `name` is kept as typed, blanks included; `create` trims it.
 */
interface CloneDetails {
  name: string
  language: string
  gender: (typeof GENDERS)[number]
}

/**
 * Holds no state: each field hands back a full copy of the details with its own value changed, so
 * the caller can store it as it is.
 */
function DetailsFields(props: { details: CloneDetails; onChange(details: CloneDetails): void }) {
  const { details, onChange } = props
  const translate = useTranslate()
  const text = (name: TextIn<'voiceClone'>) => translate(`voiceClone.${name}`)
  return (
    <>
      <span className="quobrix-clone-picture">
        <PersonIcon size={28} />
      </span>
      <div className="quobrix-dialog-choice">
        <label htmlFor="clone-name">{text('name')}</label>
        <CompactInput
          id="clone-name"
          maxLength={LONGEST_NAME}
          placeholder={text('namePlaceholder')}
          value={details.name}
          onChange={({ target }) => onChange({ ...details, name: target.value })}
        />
      </div>
      <DialogChoice
        id="clone-language"
        label={text('language')}
        value={details.language}
        options={voiceLanguages().map(({ code, name }) => [code, name] as const)}
        onChange={(language) => onChange({ ...details, language })}
      />
      <DialogChoice
        id="clone-gender"
        label={text('gender')}
        value={details.gender}
        options={GENDERS.map((gender) => [gender, text(`genders.${gender}`)] as const)}
        onChange={(gender) => onChange({ ...details, gender: gender as CloneDetails['gender'] })}
      />
    </>
  )
}

/** A file or take, and the part of it that is kept. A cut that fails leaves the one before. */
function useVoiceSample() {
  const translate = useTranslate()
  const [sample, setSample] = useState<CutSample | null>(null)
  const [isReading, setReading] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // Belongs to the newest reading or cut. Older ones hold signals that are already aborted.
  const work = useRef(new AbortController())
  // Every task that changes the sample begins here, so at most one of them can still write its
  // result.
  const startWork = () => {
    work.current.abort()
    work.current = new AbortController()
    return work.current.signal
  }
  useEffect(() => () => work.current.abort(), [])
  // Decodes the source, then makes the first cut. The dialog calls it for picked files and
  // finished takes alike.
  const read = async (source: Blob) => {
    const signal = startWork()
    setReading(true)
    setError(null)
    try {
      const audio = await decodeSample(source, signal)
      // The browser's own recordings don't tell their length, so that nothing could jump within them.
      const file =
        source instanceof File
          ? source
          : await trimVoiceSample(source, 0, Math.min(audio.duration, MOST_SECONDS))
      // As a share of the length: 240 s gives 60 / 240 = 0.25, while 30 s would give 2 and is held
      // to 1, the whole sample.
      const selection = { start: 0, end: Math.min(1, FIRST_SECONDS / audio.duration) }
      const cut = await trimVoiceSample(file, 0, selection.end * audio.duration)
      // `trimVoiceSample` gets no signal and runs to its end, so an outdated result has to be
      // stopped here.
      if (!signal.aborted) setSample({ file, audio, selection, cut })
    } catch (failure) {
      if (!signal.aborted) setError(errorText(failure as Error, translate('voiceClone.errors.unreadable')))
    } finally {
      // An outdated task must not end the busy state, which by then belongs to the newer one.
      if (!signal.aborted) setReading(false)
    }
  }
  // Never rejects, as failures become the error text, so the editor can always let go of its
  // dragged handles when this ends.
  const trim = async ({ file, audio }: VoiceSample, wanted: TrimSelection) => {
    const signal = startWork()
    const { duration } = audio
    const { start } = wanted
    // Limits the length by moving the end and leaving the start. In a sample of 600 s, 0.25 to 1
    // becomes 0.25 to 0.75, which is 150 s to 450 s.
    const selection = { start, end: Math.min(wanted.end, start + MOST_SECONDS / duration) }
    setReading(true)
    setError(null)
    try {
      // Cuts from the whole file and not from the last cut, so the handles can be drawn apart
      // again.
      const cut = await trimVoiceSample(file, start * duration, selection.end * duration)
      if (!signal.aborted) setSample({ file, audio, selection, cut })
    } catch (failure) {
      // `setSample` wasn't reached, so the former selection and cut still stand and the handles go
      // back to them.
      if (!signal.aborted) setError(errorText(failure as Error))
    } finally {
      if (!signal.aborted) setReading(false)
    }
  }
  const clear = () => {
    // Aborts the task under way. That task then skips its own `setReading(false)`, which is why it
    // is done here.
    startWork()
    setSample(null)
    setReading(false)
    setError(null)
  }
  return { sample, isReading, error, setError, read, trim, clear }
}

async function decodeSample(source: Blob, signal: AbortSignal) {
  const src = URL.createObjectURL(source)
  ObjectUrlRegistry.register(src, source)
  try {
    // The `await` matters: without it `finally` would unregister the address while the worker may
    // still be reading from it.
    return await decodePeaksInWorker({ src, samplesPerSecond: PEAKS_A_SECOND }, signal)
  } finally {
    ObjectUrlRegistry.unregister(src)
  }
}

/*
 * Shows a dialog for recording a voiceover, with its input level, its settings and the choices for
 * a take that is still unsaved. Whether the dialog is open lives in a small store of its own,
 * while status, error, level, settings and take live in VoiceRecorderStore, which the recording
 * functions share with these components. The status decides what is shown: the settings while
 * idle, the time and the pause button otherwise. An unsaved take outlasts the dialog, and while it
 * exists a leave blocker is registered for it.
 */
import { Minus, Pause, Play, Plus } from 'lucide'
import { type ReactNode, useEffect } from 'react'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { formatDurationText } from '@/document/values/timecode'
import {
  cancelVoiceRecording,
  forgetUnsavedTake,
  saveUnsavedTake,
  startMicMonitor,
  startVoiceRecording,
  stopVoiceRecording,
  togglePause,
  VoiceRecorderStore,
} from '@/text/speech/voice-recording'
import { Button, IconButton } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { createIcon } from '@/ui/kit/icon'
import { CompactChoice } from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { registerLeaveBlocker } from '@/ui/shell/home/leave-blockers'
import { saveFileCopy } from '../export/save-copy'
import { useMicrophones } from './use-microphones'
import './voice-recorder.css'

const EarlierIcon = createIcon(Minus, 'EarlierIcon')
const LaterIcon = createIcon(Plus, 'LaterIcon')
const PauseIcon = createIcon(Pause, 'PauseIcon')
const ResumeIcon = createIcon(Play, 'ResumeIcon')

/**
 * Three presses on later, starting from 0, give 30 ms.
 */
const OFFSET_STEP_MS = 10
/** Selects take no empty value. */
const SYSTEM_DEFAULT = 'default'

/**
 * Kept outside the components so that openVoiceRecorder can be called from anywhere; the dialog
 * appears where VoiceRecorder is mounted.
 */
const VoiceRecorderPanelStore = createStore(() => ({ isOpen: false }))

export function openVoiceRecorder(): void {
  VoiceRecorderPanelStore.setState({ isOpen: true })
}

/** Stands over the preview while the person speaks to the film. */
export function VoiceRecorder() {
  const isOpen = useStore(VoiceRecorderPanelStore, (state) => state.isOpen)
  // Watched here and not in the panel, so the blocker stands even when the dialog is closed. As a
  // boolean it doesn't run the effect again when one take replaces another.
  const hasUnsavedTake = useStore(VoiceRecorderStore, (state) => state.unsavedTake !== null)
  useEffect(() => {
    if (!hasUnsavedTake) return
    // What registering returns goes to React as the cleanup, which runs once the take is gone or
    // the component unmounts.
    return registerLeaveBlocker({
      id: 'unsaved-take',
      outlivesSequence: true,
      title: translate('recording.record'),
      description: translate('recording.errors.saveFailed'),
    })
  }, [hasUnsavedTake])
  return isOpen && <VoiceRecorderPanel onClose={() => VoiceRecorderPanelStore.setState({ isOpen: false })} />
}

function VoiceRecorderPanel({ onClose }: { onClose(): void }) {
  const translate = useTranslate()
  const status = useStore(VoiceRecorderStore, (state) => state.status)
  const error = useStore(VoiceRecorderStore, (state) => state.error)
  // While idle, its choices stand in for the record button, so no new take can be started over it
  // from this dialog.
  const unsavedTake = useStore(VoiceRecorderStore, (state) => state.unsavedTake)
  const isIdle = status === 'idle'
  // Shared by the button and the dialog's own request to close. While requesting or recording it
  // gives up the take and leaves the dialog open, and when idle it closes the dialog. While
  // finalizing it does nothing, so a take that is being saved goes on.
  const cancel = () => {
    if (status === 'requesting' || status === 'recording') cancelVoiceRecording()
    else if (isIdle) onClose()
  }
  return (
    <Dialog open modal={false} onOpenChange={(open) => !open && cancel()}>
      <DialogContent
        className="quobrix-voice-recorder"
        aria-modal={false}
        showCloseButton={false}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogHeading
          title={translate('recording.record')}
          description={translate('recording.headphonesHint')}
        />
        <InputLevel />
        {isIdle ? <RecorderSettings /> : <TakeStatus />}
        {error && <p role="alert">{error}</p>}
        <DialogFooter>
          <Button
            variant="outline"
            disabled={status === 'finalizing'}
            title={isIdle ? undefined : translate('recording.cancelTooltip')}
            onClick={cancel}
          >
            {isIdle ? translate('common.close') : translate('recording.cancel')}
          </Button>
          {isIdle && unsavedTake ? (
            <UnsavedTakeChoices file={unsavedTake.file} />
          ) : isIdle ? (
            <Button title={translate('recording.recordTooltip')} onClick={startVoiceRecording}>
              {translate('recording.record')}
            </Button>
          ) : (
            <Button
              disabled={status !== 'recording'}
              title={translate('recording.stopTooltip')}
              onClick={stopVoiceRecording}
            >
              {translate(status === 'finalizing' ? 'recording.saving' : 'recording.stop')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function UnsavedTakeChoices({ file }: { file: File }) {
  const translate = useTranslate()
  const saveCopy = async () => {
    // The take is forgotten after a copy was saved. A falsy answer keeps it, and the choices stay
    // on screen.
    if (await saveFileCopy(file)) forgetUnsavedTake()
  }
  return (
    <>
      <Button variant="ghost" onClick={forgetUnsavedTake}>
        {translate('recording.cancelTooltip')}
      </Button>
      <Button variant="outline" onClick={saveCopy}>
        {translate('recording.saveCopy')}
      </Button>
      <Button onClick={saveUnsavedTake}>{translate('recording.tryAgain')}</Button>
    </>
  )
}

/** Of the chosen microphone, before and during a take. */
function InputLevel() {
  const translate = useTranslate()
  const level = useStore(VoiceRecorderStore, (state) => state.inputLevel)
  const isIdle = useStore(VoiceRecorderStore, (state) => state.status === 'idle')
  // Not used in the render; it makes the effect below run again for another microphone.
  const deviceId = useStore(VoiceRecorderStore, (state) => state.selectedDeviceId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another microphone needs a monitor of its own.
  useEffect(() => {
    // The monitor belongs to the idle state: when a take begins, the cleanup below stops it, and
    // back at idle a new one is started.
    if (!isIdle) return
    let isGone = false
    let stop = () => {}
    // Starting takes time, so the cleanup can run before there is anything to stop. In that case
    // isGone makes the late monitor stop as soon as it arrives; without it, the monitor would run
    // on after the dialog closed or the device changed.
    void startMicMonitor().then((started) => {
      if (isGone) started()
      else stop = started
    })
    return () => {
      isGone = true
      stop()
    }
  }, [isIdle, deviceId])
  return (
    <meter className="quobrix-input-level" aria-label={translate('recording.microphone')} value={level} />
  )
}

function TakeStatus() {
  const translate = useTranslate()
  const isPaused = useStore(VoiceRecorderStore, (state) => state.isPaused)
  // This row also shows while the microphone is requested and while the take is finalized, and
  // pausing is disabled then.
  const isRecording = useStore(VoiceRecorderStore, (state) => state.status === 'recording')
  // Whole seconds are selected, so 1,999 ms reads as 1, and the many changes of elapsedMs within a
  // second give the same value.
  const seconds = useStore(VoiceRecorderStore, (state) => Math.floor(state.elapsedMs / 1000))
  return (
    <div className="quobrix-take" data-paused={isPaused || undefined}>
      <strong>{translate('recording.rec')}</strong>
      <time>{formatDurationText(seconds)}</time>
      <IconButton
        icon={isPaused ? ResumeIcon : PauseIcon}
        label={translate(isPaused ? 'recording.resume' : 'recording.pause')}
        disabled={!isRecording}
        onClick={togglePause}
      />
    </div>
  )
}

function RecorderSettings() {
  const translate = useTranslate()
  // The whole state, because the switches below read their fields from it by name.
  const settings = useStore(VoiceRecorderStore, (state) => state)
  const { selectedDeviceId, syncOffsetMs } = settings
  // A boolean and not the level itself, so the devices are listed again when sound starts or stops
  // and not at every change of level.
  const isHeard = useStore(VoiceRecorderStore, (state) => state.inputLevel > 0)
  // Browsers may list a device whose id is 'default'. It would clash with the option that stands
  // for the system default, so it is left out.
  const microphones = useMicrophones(isHeard).filter(({ deviceId }) => deviceId !== SYSTEM_DEFAULT)
  // Offsets may be negative: from 0, one step earlier gives -10.
  const shift = (step: number) => VoiceRecorderStore.setState({ syncOffsetMs: syncOffsetMs + step })
  // Leads from the store's field to the end of its text key. The two differ for autoGainControl,
  // and the field is also the name under which a change is written back.
  const switches = {
    noiseSuppression: 'noiseSuppression',
    autoGainControl: 'autoGain',
    muteWhileRecording: 'muteWhileRecording',
  } as const
  return (
    <>
      <SettingRow label={translate('recording.microphone')}>
        <CompactChoice
          aria-label={translate('recording.microphone')}
          value={selectedDeviceId ?? SYSTEM_DEFAULT}
          options={[
            [SYSTEM_DEFAULT, translate('recording.systemDefault')],
            ...microphones.map(({ deviceId, label }) => [deviceId, label] as const),
          ]}
          onChange={(id) =>
            VoiceRecorderStore.setState({ selectedDeviceId: id === SYSTEM_DEFAULT ? null : id })
          }
        />
      </SettingRow>
      {Object.entries(switches).map(([field, text]) => (
        <SettingRow key={field} label={translate(`recording.${text}`)}>
          <Switch
            aria-label={translate(`recording.${text}`)}
            checked={settings[field as keyof typeof switches]}
            onCheckedChange={(isOn) => VoiceRecorderStore.setState({ [field]: isOn })}
          />
        </SettingRow>
      ))}
      <SettingRow label={translate('recording.syncOffset')}>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={translate('recording.syncOffsetEarlier')}
          onClick={() => shift(-OFFSET_STEP_MS)}
        >
          <EarlierIcon />
        </Button>
        <output>{syncOffsetMs} ms</output>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={translate('recording.syncOffsetLater')}
          onClick={() => shift(OFFSET_STEP_MS)}
        >
          <LaterIcon />
        </Button>
      </SettingRow>
    </>
  )
}

/**
 * The label is plain text that isn't tied to a control, so the choice, switches and buttons passed
 * in bring an aria-label of their own.
 */
function SettingRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="quobrix-recorder-setting">
      <span>{label}</span>
      <div>{children}</div>
    </div>
  )
}

/*
 * Records one take from the microphone and hands it to the caller as a `Blob`, or reports a
 * translated message when starting or stopping fails. `status` goes from idle through starting to
 * recording and back, and decides what the button does. The recorder itself sits in a ref, since
 * its changes need no render; the running time is polled from it while it records.
 */
import { Mic, Square } from 'lucide'
import { useEffect, useRef, useState } from 'react'
import { MicrophoneRecorder } from '@/text/speech/microphone'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { useMicrophones } from '../speech/use-microphones'

const StartIcon = createIcon(Mic, 'StartIcon')
const StopIcon = createIcon(Square, 'StopIcon')

interface CloneSampleRecorderProps {
  onRecordingComplete(recording: Blob): void
  onError(message: string): void
}

/** A microphone, and one take of it. */
export function CloneSampleRecorder({ onRecordingComplete, onError }: CloneSampleRecorderProps) {
  const translate = useTranslate()
  // 'starting' covers the wait for the microphone. The button is disabled then, so a second press
  // can't open another recorder.
  const [status, setStatus] = useState<'idle' | 'starting' | 'recording'>('idle')
  const [seconds, setSeconds] = useState(0)
  // Undefined until the person picks a microphone; `start` then leaves the field out of the
  // options altogether.
  const [deviceId, setDeviceId] = useState<string>()
  const recorder = useRef<MicrophoneRecorder | null>(null)
  const isRecording = status === 'recording'
  const microphones = useMicrophones(isRecording)
  // Releases a recorder that is still held when the component goes away in the middle of a take.
  useEffect(() => () => recorder.current?.dispose(), [])
  useEffect(() => {
    if (!isRecording) return
    // Reads the recorder's own clock and doesn't count ticks, so a late tick loses no time: 1999
    // ms still shows 1 s, 2000 ms shows 2 s.
    const ticking = setInterval(() => setSeconds(Math.floor((recorder.current?.elapsedMs ?? 0) / 1000)), 200)
    return () => clearInterval(ticking)
  }, [isRecording])

  const start = async () => {
    setStatus('starting')
    setSeconds(0)
    recorder.current = new MicrophoneRecorder()
    try {
      const cleaned = { noiseSuppression: true, autoGainControl: true, onLevel() {} }
      await recorder.current.start({ ...cleaned, ...(deviceId && { deviceId }) })
      setStatus('recording')
    } catch {
      recorder.current?.dispose()
      recorder.current = null
      setStatus('idle')
      onError(translate('voiceClone.errors.microphone'))
    }
  }
  const stop = async () => {
    const take = recorder.current!
    // From here on this call alone owns the take, and has to dispose of it if stopping fails.
    recorder.current = null
    try {
      const { blob } = await take.stop()
      onRecordingComplete(blob)
    } catch {
      take.dispose()
      onError(translate('voiceClone.errors.microphone'))
    }
    setStatus('idle')
  }
  return (
    <div className="quobrix-clone-recorder">
      {microphones.length > 0 && (
        <CompactChoice
          aria-label={translate('voiceClone.microphone')}
          value={deviceId ?? microphones[0]!.deviceId}
          disabled={isRecording}
          options={microphones.map((microphone) => [microphone.deviceId, microphone.label])}
          onChange={setDeviceId}
        />
      )}
      <IconButton
        icon={isRecording ? StopIcon : StartIcon}
        variant={isRecording ? 'destructive' : 'default'}
        size="icon"
        data-recording={isRecording || undefined}
        label={translate(`voiceClone.${isRecording ? 'stop' : 'start'}`)}
        disabled={status === 'starting'}
        onClick={isRecording ? stop : start}
      />
      <p>{isRecording ? elapsedText(seconds) : translate('voiceClone.startHint')}</p>
    </div>
  )
}

/**
 * Minutes run on past an hour: 3725 seconds give 62 and 5, shown as 62:05.
 */
function elapsedText(seconds: number): string {
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')
}

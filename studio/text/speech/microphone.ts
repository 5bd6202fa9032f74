/** Recorded sound; the type is empty when the browser does not tell it. */
export interface VoiceTake {
  blob: Blob
  mimeType: string
  durationMs: number
}

export interface MicrophoneOptions {
  /** The system's default when absent. */
  deviceId?: string
  noiseSuppression: boolean
  autoGainControl: boolean
  /** From 0 to 1, on every frame of the screen. */
  onLevel(level: number): void
}

const RECORDING_TYPES = ['audio/webm;codecs=opus', 'audio/ogg;codecs=opus', 'audio/mp4']
/** What was recorded stays when the browser ends the recording early. */
const PIECE_MS = 1000
const METER_SAMPLES = 1024
const METER_SMOOTHING = 0.5

export function canRecordVoice(): boolean {
  return typeof MediaRecorder !== 'undefined' && navigator.mediaDevices?.getUserMedia !== undefined
}

/** The microphone with its level; answers how to let it go. */
export async function openMicrophone(
  options: MicrophoneOptions,
): Promise<{ stream: MediaStream; close(): void }> {
  const { deviceId, noiseSuppression, autoGainControl, onLevel } = options
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: {
      ...(deviceId && { deviceId: { exact: deviceId } }),
      noiseSuppression,
      autoGainControl,
      // It would take the timeline's sound for an echo, and the voice with it.
      echoCancellation: false,
    },
  })
  const stopMeter = meterInputLevel(stream, onLevel)
  return {
    stream,
    close() {
      stopMeter()
      for (const track of stream.getTracks()) track.stop()
    },
  }
}

/** Records one take. */
export class MicrophoneRecorder {
  private microphone: Awaited<ReturnType<typeof openMicrophone>> | null = null
  private recorder: MediaRecorder | null = null
  private readonly pieces: Blob[] = []
  private recordedMs = 0
  /** Null while the take is paused. */
  private runningSince: number | null = null
  private isDisposed = false

  get elapsedMs(): number {
    return this.recordedMs + (this.runningSince === null ? 0 : performance.now() - this.runningSince)
  }

  async start(options: MicrophoneOptions): Promise<void> {
    this.microphone = await openMicrophone(options)
    if (this.isDisposed) {
      this.microphone.close()
      return
    }
    const mimeType = RECORDING_TYPES.find((type) => MediaRecorder.isTypeSupported(type))
    this.recorder = new MediaRecorder(this.microphone.stream, { mimeType })
    this.recorder.ondataavailable = ({ data }) => this.pieces.push(data)
    this.recorder.start(PIECE_MS)
    this.runningSince = performance.now()
  }

  pause(): void {
    this.recordedMs = this.elapsedMs
    this.runningSince = null
    this.recorder?.pause()
  }

  resume(): void {
    this.recorder?.resume()
    this.runningSince = performance.now()
  }

  async stop(): Promise<VoiceTake> {
    const { recorder, elapsedMs: durationMs } = this
    if (!recorder) throw new Error('The recording has not begun.')
    if (recorder.state !== 'inactive') {
      await new Promise<void>((resolve) => {
        // Comes after a failure too, with what was recorded until then.
        recorder.onstop = () => resolve()
        recorder.stop()
      })
    }
    const { mimeType } = recorder
    this.dispose()
    return { blob: new Blob(this.pieces, { type: mimeType }), mimeType, durationMs }
  }

  dispose(): void {
    this.isDisposed = true
    this.runningSince = null
    if (this.recorder && this.recorder.state !== 'inactive') this.recorder.stop()
    this.microphone?.close()
  }
}

/** Reports the root mean square. Answers the stop. */
function meterInputLevel(stream: MediaStream, onLevel: (level: number) => void): () => void {
  if (typeof AudioContext === 'undefined') return () => {}
  const context = new AudioContext()
  let frame = 0
  try {
    const analyser = context.createAnalyser()
    analyser.fftSize = METER_SAMPLES
    analyser.smoothingTimeConstant = METER_SMOOTHING
    context.createMediaStreamSource(stream).connect(analyser)
    const samples = new Uint8Array(analyser.fftSize)
    const measure = () => {
      analyser.getByteTimeDomainData(samples)
      const power = samples.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0) / samples.length
      onLevel(Math.min(1, Math.sqrt(power)))
      frame = requestAnimationFrame(measure)
    }
    frame = requestAnimationFrame(measure)
  } catch {
    void context.close()
    return () => {}
  }
  return () => {
    cancelAnimationFrame(frame)
    void context.close()
  }
}

import type { SoundPeaks } from './peaks'

export interface PeakRequest {
  src: string
  /** What the page has behind the address, if anything. */
  blob: Blob | null
  /** Peaks a second. */
  samplesPerSecond: number
  /** Seconds; the whole sound without them. */
  range?: { start: number; end: number }
}

export type PeakAnswer = { percent: number } | { sound: SoundPeaks }

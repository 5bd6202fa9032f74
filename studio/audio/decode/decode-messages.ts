import type { SourceFacts } from '@/storage/library/object-urls'

/** Decoded sound is stored and played at this rate. */
export const STORAGE_RATE = 48_000
export const BIN_SECONDS = 10

/** `sequential` gives a decoder a run-up that cannot begin at the window itself. */
export type WindowMode = 'targeted' | 'sequential'

/** A medium as a worker opens it. */
export interface SentSource {
  src: Blob | string
  sourceMetadata?: SourceFacts
  /** Read when the stored file cannot be opened. */
  fallbackBlob?: Blob
}

/** 16-bit samples of two channels. */
export interface PcmBin {
  binIndex: number
  frames: number
  sampleRate: number
  left: ArrayBuffer
  right: ArrayBuffer
}

/** Float samples of two channels; `startTime` is the media's time of the first one. */
export interface DecodedWindow {
  startTime: number
  frames: number
  sampleRate: number
  left: Float32Array<ArrayBuffer>
  right: Float32Array<ArrayBuffer>
}

export type DecodeJob =
  | ({
      type: 'decode'
      mediaId: string
      binDurationSec: number
      storageSampleRate: number
      /** The worker stores the bins itself when it is given the workspace. */
      workspaceRoot: FileSystemDirectoryHandle | null
    } & SentSource)
  | ({
      type: 'decode-window'
      mediaId: string
      startTime: number
      durationSeconds: number
      storageSampleRate: number
      mode?: WindowMode
    } & SentSource)
  | { type: 'assemble-bins'; totalFrames: number; bins: Pick<PcmBin, 'frames' | 'left' | 'right'>[] }

/** `cancel` ends the decode with the same id. */
export type DecodeRequest = (DecodeJob | { type: 'cancel' }) & { requestId: string }

export type DecodeAnswer = { requestId: string } & (
  | ({ type: 'bin'; isStored: boolean } & PcmBin)
  | { type: 'complete'; totalBins: number }
  | ({ type: 'window' } & Omit<DecodedWindow, 'left' | 'right'> & { left: ArrayBuffer; right: ArrayBuffer })
  | { type: 'assembled'; left: ArrayBuffer; right: ArrayBuffer }
  | { type: 'error'; error: string; isAbort: boolean }
)

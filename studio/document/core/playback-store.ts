import { createStore } from '@/base/store'
import type { AudioEqSettings } from '../records'

interface PlaybackState {
  currentFrame: number
  /** What a scrub or hover shows in place of the current frame. */
  previewFrame: number | null
  previewItemId: string | null
  isPlaying: boolean
  /** Below 0 plays backward. */
  playbackRate: number
  /** Set while a scrub interrupts playing that is to resume. */
  playbackScrubResumeTransport: { playbackRate: number } | null
  muted: boolean
  /** Scale of the preview; −1 fits it. */
  zoom: number
  /** Of the open timeline. */
  busAudioEq: AudioEqSettings | undefined
  masterBusDb: number
  setCurrentFrame(frame: number): void
  setPreviewFrame(frame: number | null, itemId?: string): void
  play(): void
  pause(): void
  setPlaybackRate(rate: number): void
  setMuted(on: boolean): void
  setZoom(scale: number): void
  setBusAudioEq(eq: AudioEqSettings | undefined): void
  setMasterBusDb(db: number): void
}

export const PlaybackStore = createStore<PlaybackState>((set) => ({
  currentFrame: 0,
  previewFrame: null,
  previewItemId: null,
  isPlaying: false,
  playbackRate: 1,
  playbackScrubResumeTransport: null,
  muted: false,
  zoom: -1,
  busAudioEq: undefined,
  masterBusDb: 0,
  setCurrentFrame: (frame) => set({ currentFrame: Math.max(0, Math.round(frame)) }),
  setPreviewFrame: (frame, itemId) =>
    set({ previewFrame: frame, previewItemId: frame === null ? null : (itemId ?? null) }),
  play: () => set({ isPlaying: true }),
  pause: () => set({ isPlaying: false }),
  setPlaybackRate: (playbackRate) => set({ playbackRate }),
  setMuted: (muted) => set({ muted }),
  setZoom: (zoom) => set({ zoom }),
  setBusAudioEq: (busAudioEq) => set({ busAudioEq }),
  setMasterBusDb: (masterBusDb) => set({ masterBusDb }),
}))

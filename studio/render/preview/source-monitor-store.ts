import { createStore } from '@/base/store'

interface SourcePlayerMethods {
  play(): void
  pause(): void
  seek(frame: number): void
}

interface SourceMonitorState {
  /** The medium that is open beside the timeline. */
  mediaId: string | null
  /** Frames of that medium; the out point is the frame after the last one. */
  inPoint: number | null
  outPoint: number | null
  /** Where the player goes once it is ready. */
  pendingSeekFrame: number | null
  /** Null while there is no player. */
  playerMethods: SourcePlayerMethods | null
  /** Another medium begins without a range. */
  setMediaId(mediaId: string | null): void
  setInPoint(frame: number | null): void
  setOutPoint(frame: number | null): void
  setPendingSeekFrame(frame: number | null): void
  clearInOutPoints(): void
}

export const SourceMonitorStore = createStore<SourceMonitorState>((set, get) => ({
  mediaId: null,
  inPoint: null,
  outPoint: null,
  pendingSeekFrame: null,
  playerMethods: null,
  setMediaId(mediaId) {
    if (mediaId !== get().mediaId) set({ mediaId, inPoint: null, outPoint: null, pendingSeekFrame: null })
  },
  setInPoint: (inPoint) => set({ inPoint }),
  setOutPoint: (outPoint) => set({ outPoint }),
  setPendingSeekFrame: (pendingSeekFrame) => set({ pendingSeekFrame }),
  clearInOutPoints: () => set({ inPoint: null, outPoint: null }),
}))

/*
 * Keeps the rate, the scroll position, the switches and the unsaved state of the open timeline.
 * Each action replaces only the fields it names, and those that build on the old value read it
 * from the state handed to `set`.
 */
import { createStore } from '@/base/store'

interface TimelineState {
  /** The rate of the open timeline. */
  fps: number
  scrollPosition: number
  snapEnabled: boolean
  /** Clip edits take linked companions along. */
  linkedSelectionEnabled: boolean
  isTimelineLoading: boolean
  isDirty: boolean
  /** Grows with every change of the project. */
  revision: number
  setFps(fps: number): void
  setScrollPosition(px: number): void
  setSnapEnabled(on: boolean): void
  toggleSnap(): void
  setLinkedSelectionEnabled(on: boolean): void
  setTimelineLoading(on: boolean): void
  markDirty(): void
  markClean(): void
}

export const useTimelineStore = createStore<TimelineState>((set) => ({
  fps: 30,
  scrollPosition: 0,
  snapEnabled: true,
  linkedSelectionEnabled: true,
  isTimelineLoading: false,
  isDirty: false,
  revision: 0,
  setFps: (fps) => set({ fps }),
  // Scrolling left of the start stops at 0.
  setScrollPosition: (px) => set({ scrollPosition: Math.max(0, px) }),
  setSnapEnabled: (snapEnabled) => set({ snapEnabled }),
  toggleSnap: () => set((state) => ({ snapEnabled: !state.snapEnabled })),
  setLinkedSelectionEnabled: (linkedSelectionEnabled) => set({ linkedSelectionEnabled }),
  setTimelineLoading: (isTimelineLoading) => set({ isTimelineLoading }),
  // Counts on even when already dirty, so a second change still shows; `markClean` leaves the
  // count as it is.
  markDirty: () => set((state) => ({ isDirty: true, revision: state.revision + 1 })),
  markClean: () => set({ isDirty: false }),
}))

import { createStore } from '@/base/store'

interface TimelineZoomState {
  level: number
  pixelsPerSecond: number
  /** The scale at which clips are laid out; lags while a zoom gesture runs. */
  contentPixelsPerSecond: number
  isZoomInteracting: boolean
  setLevel(level: number): void
  zoomIn(): void
  zoomOut(): void
}

const PIXELS_PER_SECOND_AT_LEVEL_1 = 100
/** A film of three hours fits into a narrow window. */
export const MIN_ZOOM_LEVEL = 0.001
export const MAX_ZOOM_LEVEL = 2
const ZOOM_STEP = 1.25

export const TimelineZoomStore = createStore<TimelineZoomState>((set, get) => ({
  level: 1,
  pixelsPerSecond: PIXELS_PER_SECOND_AT_LEVEL_1,
  contentPixelsPerSecond: PIXELS_PER_SECOND_AT_LEVEL_1,
  isZoomInteracting: false,
  setLevel(wanted) {
    const level = Math.min(MAX_ZOOM_LEVEL, Math.max(MIN_ZOOM_LEVEL, wanted))
    const pixelsPerSecond = level * PIXELS_PER_SECOND_AT_LEVEL_1
    const { isZoomInteracting, contentPixelsPerSecond } = get()
    set({
      level,
      pixelsPerSecond,
      contentPixelsPerSecond: isZoomInteracting ? contentPixelsPerSecond : pixelsPerSecond,
    })
  },
  zoomIn: () => get().setLevel(get().level * ZOOM_STEP),
  zoomOut: () => get().setLevel(get().level / ZOOM_STEP),
}))

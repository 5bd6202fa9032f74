import { createStore } from '@/base/store'
import type { ValueRange } from './graph-rules'

const MOST_ZOOM = 40
const TOP_ROOM_PX = 12

interface GraphValues extends ValueRange {
  /** What shows all keys; the vertical zoom starts from it. */
  fitted: ValueRange
  /** 0 shows the fitted range. */
  zoom: number
  height: number
  fitValues(range: ValueRange): void
  zoomValues(zoom: number): void
  panValues(pixels: number): void
}

/** The values that the graph shows, from its bottom to its top. */
export const GraphValueStore = createStore<GraphValues>((set, get) => ({
  min: 0,
  max: 1,
  fitted: { min: 0, max: 1 },
  zoom: 0,
  height: 1,
  fitValues: (fitted) => set({ ...fitted, fitted, zoom: 0 }),
  zoomValues(zoom) {
    const { min, max, fitted } = get()
    const middle = zoom === 0 ? (fitted.min + fitted.max) / 2 : (min + max) / 2
    const half = (fitted.max - fitted.min) / 2 / MOST_ZOOM ** zoom
    set({ zoom, min: middle - half, max: middle + half })
  },
  panValues(pixels) {
    const { min, max, height } = get()
    const shift = (pixels / Math.max(1, height)) * (max - min)
    set({ min: min - shift, max: max - shift })
  },
}))

export function valueToY(value: number): number {
  const { min, max, height } = GraphValueStore.getState()
  return TOP_ROOM_PX + ((max - value) / (max - min)) * Math.max(1, height - 2 * TOP_ROOM_PX)
}

export function yToValue(y: number): number {
  const { min, max, height } = GraphValueStore.getState()
  return max - ((y - TOP_ROOM_PX) / Math.max(1, height - 2 * TOP_ROOM_PX)) * (max - min)
}

import { createStore } from '@/base/store'
import type { Marker } from '../records'

interface MarkersState {
  /** Of the open timeline, as the two points. */
  markers: Marker[]
  /** With one point set, the other stands for the first or last frame. */
  inPoint: number | null
  outPoint: number | null
  setMarkers(markers: Marker[]): void
  setInOutPoints(inPoint: number | null, outPoint: number | null): void
}

export const MarkersStore = createStore<MarkersState>((set) => ({
  markers: [],
  inPoint: null,
  outPoint: null,
  setMarkers: (markers) => set({ markers }),
  setInOutPoints: (inPoint, outPoint) => set({ inPoint, outPoint }),
}))

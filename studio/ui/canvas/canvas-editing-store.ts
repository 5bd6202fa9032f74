import { createStore } from '@/base/store'

export type CanvasEditing =
  /** `motionSketch` records once the layer is dragged. */
  | { kind: 'path' | 'textPath' | 'puppet' | 'motionSketch'; itemId: string }
  | { kind: 'mask'; itemId: string; maskId: string }
  /** An effect that is shaped by hand: a painting or a mesh. */
  | { kind: 'effect'; itemId: string; effectId: string }
  | { kind: 'trackPick'; itemId: string; pick: 'point' | 'box' }
  /** A named part of a graphic; with null one is still to be picked. */
  | { kind: 'graphicPart'; itemId: string; partId: string | null }
  /** Draws a new shape. */
  | { kind: 'pen' }
  /** Draws the box that a message to the assistant points at. */
  | { kind: 'pointedBox' }

interface CanvasEditingState {
  /** What is being edited on the canvas, one thing at a time. */
  editing: CanvasEditing | null
  selectedPinId: string | null
  selectedVertexIndices: ReadonlySet<number>
  startEditing(editing: CanvasEditing): void
  stopEditing(): void
  selectPin(pinId: string | null): void
  selectVertices(indices: Iterable<number>): void
}

const NOTHING_SELECTED = {
  selectedPinId: null,
  selectedVertexIndices: new Set<number>() as ReadonlySet<number>,
}

export const CanvasEditingStore = createStore<CanvasEditingState>((set) => ({
  editing: null,
  ...NOTHING_SELECTED,
  startEditing: (editing) => set({ ...NOTHING_SELECTED, editing }),
  stopEditing: () => set({ ...NOTHING_SELECTED, editing: null }),
  selectPin: (selectedPinId) => set({ selectedPinId }),
  selectVertices: (indices) => set({ selectedVertexIndices: new Set(indices) }),
}))

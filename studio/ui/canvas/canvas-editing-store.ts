import { createStore } from '@/base/store'
import type { PathVertex } from '@/document/records'

export type CanvasEditing =
  /** `motionSketch` records once the layer is dragged. */
  | { kind: 'path' | 'textPath' | 'puppet' | 'cornerPin' | 'motionSketch'; itemId: string }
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

type DrawnPath = readonly PathVertex[]

interface CanvasEditingState {
  /** What is being edited on the canvas, one thing at a time. */
  editing: CanvasEditing | null
  selectedPinId: string | null
  selectedVertexIndices: ReadonlySet<number>
  /** The path that the pen is drawing, and what undo and redo make of it. */
  drawnPath: DrawnPath
  pathSteps: Record<'undo' | 'redo', readonly DrawnPath[]>
  startEditing(editing: CanvasEditing): void
  stopEditing(): void
  selectPin(pinId: string | null): void
  selectVertices(indices: Iterable<number>): void
  drawPath(path: DrawnPath): void
  stepDrawnPath(direction: 'undo' | 'redo'): void
}

const NOTHING_BEGUN = {
  selectedPinId: null,
  selectedVertexIndices: new Set<number>() as ReadonlySet<number>,
  drawnPath: [],
  pathSteps: { undo: [], redo: [] },
}

export const CanvasEditingStore = createStore<CanvasEditingState>((set, get) => ({
  editing: null,
  ...NOTHING_BEGUN,
  startEditing: (editing) => set({ ...NOTHING_BEGUN, editing }),
  stopEditing: () => set({ ...NOTHING_BEGUN, editing: null }),
  selectPin: (selectedPinId) => set({ selectedPinId }),
  selectVertices: (indices) => set({ selectedVertexIndices: new Set(indices) }),
  drawPath(path) {
    const { drawnPath, pathSteps } = get()
    set({ drawnPath: path, pathSteps: { undo: [...pathSteps.undo, drawnPath], redo: [] } })
  },
  stepDrawnPath(direction) {
    const { drawnPath, pathSteps } = get()
    const path = pathSteps[direction].at(-1)
    if (!path) return
    const back = direction === 'undo' ? 'redo' : 'undo'
    const steps = { [direction]: pathSteps[direction].slice(0, -1), [back]: [...pathSteps[back], drawnPath] }
    set({ drawnPath: path, pathSteps: { ...pathSteps, ...steps } })
  },
}))

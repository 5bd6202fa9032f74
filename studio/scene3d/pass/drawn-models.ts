import type { ModelBounds } from '@/document/values/model-box'

/** A model as the last picture shows it. */
export interface PosedShape {
  bounds: ModelBounds
  /** In the model's own space, nine numbers each. */
  triangles: Float32Array
}

const shapes = new Map<string, () => PosedShape | null>()

/** Whoever draws a model tells how it is posed; the answer forgets it. */
export function noteDrawnModel(key: string, shape: () => PosedShape | null): () => void {
  shapes.set(key, shape)
  return () => {
    if (shapes.get(key) === shape) shapes.delete(key)
  }
}

/** Null for a layer whose model has not been drawn yet, and for one too large to be searched at a click. */
export function posedShapeOf(itemId: string): PosedShape | null {
  return shapes.get(itemId)?.() ?? null
}

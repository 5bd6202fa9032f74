import type { Point, Size } from '@/base/geometry'
import type { LayerEdges } from '../../records'

/** Boxes, moves and sizes are in canvas px. */
export interface ComparedLayer {
  id: string
  label: string
  type: string
  box: LayerEdges
}

export interface LayerComparison extends ComparedLayer {
  status: 'match' | 'differs' | 'outside'
  /** The mean colour difference. */
  deltaE: number
  /** The share of its pixels that differ. */
  differing: number
  /** From where it is drawn to where the reference has it. */
  move?: Point
  resize?: Size
  colours?: { reference: string[]; render: string[] }
}

/** A place that differs where no compared layer lies. */
export interface UncoveredDifference {
  box: LayerEdges
  deltaE: number
  /** Of the reference. */
  colours: string[]
}

export interface ReferenceComparison {
  deltaE: number
  differing: number
  /** The share of the frame that the reference covers. */
  coverage: number
  /** Rendered px for each canvas px. */
  scale: number
  layers: LayerComparison[]
  unexplained: UncoveredDifference[]
}

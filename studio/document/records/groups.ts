import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { ItemTransform } from './placement'

export interface GroupStyle {
  fillColor?: string
  strokeColor?: string
  strokeWidth?: number
  /** Top left, top right, bottom right, bottom left. */
  cornerRadii?: [number, number, number, number]
  /** Top, right, bottom, left. */
  padding?: [number, number, number, number]
  clipContent?: boolean
  compositeAsOne?: boolean
  layout?: ContainerLayout
}

export interface ContainerLayout {
  direction: 'row' | 'column' | 'grid'
  gap?: number
  columns?: number
  align?: 'start' | 'center' | 'end'
  justify?: 'start' | 'center' | 'end' | 'space-between'
  /** The box hugs its layers when absent. */
  sizing?: 'fixed-width' | 'fixed-height' | 'fixed'
}

/** Arrangements of a group's layers and the moves between them; frames of the group. */
export interface GroupStates {
  states: GroupState[]
  changes: GroupStateChange[]
}

export interface GroupState {
  id: string
  name: string
  captureFrame?: number
  /** By item id. */
  layers: Record<string, GroupStateLayer>
}

export interface GroupStateLayer {
  values?: Partial<Pick<ItemTransform, 'x' | 'y' | 'width' | 'height' | 'rotation' | 'opacity'>>
  colors?: Record<string, string>
  hidden?: boolean
}

export interface GroupStateChange {
  id: string
  frame: number
  stateId: string
  durationFrames: number
  easing?: EasingId
}

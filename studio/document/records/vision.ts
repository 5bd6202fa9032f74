import type { FractionPair, MatteStroke } from './placement'

/** Source frames and source pixels. */
export interface MotionTrack {
  id: string
  label: string
  kind: 'point' | 'plane' | 'object' | 'face' | 'hand'
  samples: MotionTrackSample[]
  /** The track knows how its subject turns. */
  leans?: boolean
  mediaId?: string
}

export interface MotionTrackSample {
  frame: number
  /** Centre of the region. */
  x: number
  y: number
  width?: number
  height?: number
  rotation?: number
  /** Clockwise from the top left. */
  corners?: [FractionPair, FractionPair, FractionPair, FractionPair]
}

/** The path of the camera through a shot. */
export interface CameraSolve {
  sourceWidth: number
  sourceHeight: number
  /** Source px. */
  focal: number
  error?: number
  frames: CameraSolveFrame[]
  points: [number, number, number][]
  ground?: CameraGround
  cameraItemId?: string
}

/** From world to camera, the rotation row by row. */
export interface CameraSolveFrame {
  frame: number
  rotation: number[]
  translation: [number, number, number]
}

export interface CameraGround {
  frame: number
  scale: number
  origin: [number, number, number]
  normal: [number, number, number]
}

/** The settings and the camera as measured, frames at `fps`. */
export interface StabilisationRecord extends StabilisationSettings {
  mediaId: string
  sourceWidth: number
  sourceHeight: number
  fps: number
  path: { frame: number; x: number; y: number; angle: number; scale: number }[]
}

export interface StabilisationSettings {
  strength: number
  mode: 'smooth' | 'locked'
  crop: 'auto' | 'none'
}

export interface EyeContactRecord {
  sourceWidth: number
  sourceHeight: number
  samples: EyeSample[]
  /** 0 to 100, 80 when unset. */
  strength?: number
  /** −100 to 100. */
  lift?: number
}

export interface EyeSample {
  /** Source seconds. */
  t: number
  eyes: [EyeShape, EyeShape] | null
}

/** The eye's opening and its pupil, source pixels and radians. */
export interface EyeShape {
  cx: number
  cy: number
  rx: number
  ry: number
  angle: number
  px: number
  py: number
}

/** Depths run from 0 farthest to 1 nearest. */
export interface DepthSettings {
  mode: 'blur' | 'fog' | 'matte'
  focus: number
  range: number
  amount: number
  color?: string
  invert?: boolean
}

/** Work to do on a medium's pictures; its result is found by the key. */
export interface VisionJob {
  mediaId: string
  key: string
  job: VisionWork
}

/** Seconds of the source. */
export type VisionWork =
  | {
      op: 'sam'
      model: string
      start: number
      end: number
      fps: number
      at: number
      box?: [number, number, number, number]
      point?: FractionPair
      candidate?: number
      strokes?: MatteStroke[]
    }
  | { op: 'depth'; model: string; start: number; end: number; fps: number }
  | {
      op: 'matte'
      kind: 'person' | 'subject'
      start: number
      end: number
      point?: FractionPair
      at?: number
    }
  | { op: 'landmarks'; start: number; end: number; fps?: number }
  | { op: 'still' }

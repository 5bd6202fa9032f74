export const STRETCH_WORKLET = 'quobrix-studio-soundtouch-preview'

export interface StretchSettings {
  /** The context's second at which the sound is heard. */
  startTime: number
  /** The stretched sample that sounds then, counted from where the source begins. */
  from: number
  /** The source sample with which the source begins, counted in the order in which they are heard. */
  position: number
  /** How much higher it sounds than the source. */
  pitch: number
  /** How much faster it then plays at its pitch. */
  tempo: number
  /** How much faster it plays in all; this raises the pitch again. */
  rate: number
}

export type StretchMessage =
  | {
      type: 'sound'
      /** The source sample at which it begins, counted as `position`. */
      first: number
      left: Float32Array<ArrayBuffer>
      right: Float32Array<ArrayBuffer>
    }
  | { type: 'dispose' }

export const STRETCH_WORKLET = 'quobrix-studio-soundtouch-preview'

export interface StretchSettings {
  /** The context's second at which the first sample sounds. */
  startTime: number
  /** How much faster than the source it plays at its own pitch. */
  tempo: number
  /** How much faster it then plays in all; this raises the pitch. */
  rate: number
}

/** Samples in the order in which they are to be heard, at the context's rate. */
export type StretchMessage =
  { type: 'sound'; left: Float32Array<ArrayBuffer>; right: Float32Array<ArrayBuffer> } | { type: 'dispose' }

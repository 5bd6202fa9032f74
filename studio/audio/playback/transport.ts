/** How a timeline runs: one of its frames, and the context's second at which it is heard. */
export interface Transport {
  frame: number
  time: number
  /** Below 0 backward. */
  rate: number
  fps: number
}

export function timeOfFrame({ frame, time, rate, fps }: Transport, wanted: number): number {
  return time + (wanted - frame) / (fps * rate)
}

export function frameAtTime({ frame, time, rate, fps }: Transport, wanted: number): number {
  return frame + (wanted - time) * fps * rate
}

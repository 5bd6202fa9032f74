export function secondsToFrames(seconds: number, fps: number): number {
  return Math.round(seconds * fps)
}

/** For what is to be seen or heard: one frame at least. */
export function lengthInFrames(seconds: number, fps: number): number {
  return Math.max(1, secondsToFrames(seconds, fps))
}

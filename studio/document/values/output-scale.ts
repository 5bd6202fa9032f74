/** Drawn size over authored size. Every authored length is multiplied by it once. */
export function outputScale(canvas: {
  width: number
  height: number
  logicalWidth?: number
  logicalHeight?: number
}): { x: number; y: number; uniform: number } {
  const x = canvas.logicalWidth ? canvas.width / canvas.logicalWidth : 1
  const y = canvas.logicalHeight ? canvas.height / canvas.logicalHeight : 1
  return { x, y, uniform: Math.min(x, y) }
}

interface RulerTickInterval {
  type: 'frame' | 'second' | 'multi-second' | 'minute'
  intervalInSeconds: number
  /** Parts into which minor ticks divide the interval. */
  minorTicks: number
}

/** The scale from which on each interval is used. */
const INTERVALS: readonly [pixelsPerSecond: number, RulerTickInterval][] = [
  [180, { type: 'frame', intervalInSeconds: 15 / 30, minorTicks: 3 }],
  [120, { type: 'frame', intervalInSeconds: 25 / 30, minorTicks: 3 }],
  [80, { type: 'second', intervalInSeconds: 1, minorTicks: 4 }],
  [50, { type: 'multi-second', intervalInSeconds: 2, minorTicks: 2 }],
  [24, { type: 'multi-second', intervalInSeconds: 5, minorTicks: 2 }],
  [12, { type: 'multi-second', intervalInSeconds: 10, minorTicks: 2 }],
  [4, { type: 'multi-second', intervalInSeconds: 30, minorTicks: 3 }],
  [2, { type: 'minute', intervalInSeconds: 60, minorTicks: 3 }],
  [1, { type: 'minute', intervalInSeconds: 120, minorTicks: 2 }],
  [0.5, { type: 'minute', intervalInSeconds: 300, minorTicks: 2 }],
  [0.2, { type: 'minute', intervalInSeconds: 600, minorTicks: 3 }],
]
const WIDEST: RulerTickInterval = { type: 'minute', intervalInSeconds: 1800, minorTicks: 2 }

/** The ticks that the ruler draws and that edges snap to. */
export function rulerTickInterval(pixelsPerSecond: number): RulerTickInterval {
  return INTERVALS.find(([scale]) => pixelsPerSecond >= scale)?.[1] ?? WIDEST
}

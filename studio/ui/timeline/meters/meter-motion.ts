/** One side of a meter as it is drawn; 0 to 100. */
export interface MeterChannel {
  displayPercent: number
  peakPercent: number
  /** Until the peak mark begins to fall. */
  peakHoldSeconds: number
}

export interface MeterLevels {
  left: number
  right: number
  /** Sound plays, though it may be silent now. */
  active: boolean
}

const RISE_PER_SECOND = 28
const FALL_PER_SECOND = 76
const PEAK_FALL_PER_SECOND = 54
const PEAK_HOLD_SECONDS = 0.22

/** Some thirty steps a second are enough for the eye. */
const SHORTEST_STEP_MS = 25
const LONGEST_STEP_MS = 50
const RESTING_PERCENT = 0.1

/** Rises at once, falls steadily. */
export function stepMeterChannel(channel: MeterChannel, target: number, seconds: number): void {
  const { displayPercent } = channel
  channel.displayPercent =
    target >= displayPercent
      ? displayPercent + (target - displayPercent) * (1 - Math.exp(-RISE_PER_SECOND * seconds))
      : Math.max(target, displayPercent - FALL_PER_SECOND * seconds)
  if (channel.displayPercent >= channel.peakPercent) {
    channel.peakPercent = channel.displayPercent
    channel.peakHoldSeconds = PEAK_HOLD_SECONDS
  } else if (channel.peakHoldSeconds > 0) {
    channel.peakHoldSeconds = Math.max(0, channel.peakHoldSeconds - seconds)
  } else {
    channel.peakPercent = Math.max(
      channel.displayPercent,
      channel.peakPercent - PEAK_FALL_PER_SECOND * seconds,
    )
  }
}

/**
 * Draws with each `step`, and by itself for as long as there is more to show. Whoever calls `step` as the playhead moves
 * spares the browser from composing the page once more for the meter.
 */
export function createMeterLoop(
  readLevels: () => MeterLevels,
  draw: (left: MeterChannel, right: MeterChannel) => void,
): { step(): void; stepSoon(): void; stop(): void } {
  const left: MeterChannel = { displayPercent: 0, peakPercent: 0, peakHoldSeconds: 0 }
  const right: MeterChannel = { displayPercent: 0, peakPercent: 0, peakHoldSeconds: 0 }
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastTime = Number.NEGATIVE_INFINITY

  const isRaised = ({ displayPercent, peakPercent }: MeterChannel) =>
    displayPercent > RESTING_PERCENT || peakPercent > RESTING_PERCENT
  const stop = () => clearTimeout(timer)
  const stepSoon = () => {
    stop()
    timer = setTimeout(step, LONGEST_STEP_MS)
  }
  const step = () => {
    const time = performance.now()
    if (time - lastTime < SHORTEST_STEP_MS) return
    const seconds = Math.min(LONGEST_STEP_MS, time - lastTime) / 1000
    lastTime = time
    const levels = readLevels()
    stepMeterChannel(left, levels.left, seconds)
    stepMeterChannel(right, levels.right, seconds)
    draw(left, right)
    const isSounding = levels.active || levels.left > RESTING_PERCENT || levels.right > RESTING_PERCENT
    if (isSounding || isRaised(left) || isRaised(right)) stepSoon()
    else stop()
  }
  return { step, stepSoon, stop }
}

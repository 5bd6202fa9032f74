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

const FIRST_STEP_SECONDS = 1 / 60
const LONGEST_STEP_SECONDS = 0.05
/** Some thirty steps a second are enough for the eye. */
const SHORTEST_STEP_MS = 30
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

/** Draws for as long as there is something to show. */
export function createMeterLoop(
  readLevels: () => MeterLevels,
  draw: (left: MeterChannel, right: MeterChannel) => void,
): { wake(): void; stop(): void } {
  const left: MeterChannel = { displayPercent: 0, peakPercent: 0, peakHoldSeconds: 0 }
  const right: MeterChannel = { displayPercent: 0, peakPercent: 0, peakHoldSeconds: 0 }
  let pendingFrame = 0
  let lastTime = 0

  const isRaised = ({ displayPercent, peakPercent }: MeterChannel) =>
    displayPercent > RESTING_PERCENT || peakPercent > RESTING_PERCENT
  const step = (time: number) => {
    if (time - lastTime < SHORTEST_STEP_MS) {
      pendingFrame = requestAnimationFrame(step)
      return
    }
    const seconds = lastTime ? Math.min(LONGEST_STEP_SECONDS, (time - lastTime) / 1000) : FIRST_STEP_SECONDS
    const levels = readLevels()
    stepMeterChannel(left, levels.left, seconds)
    stepMeterChannel(right, levels.right, seconds)
    draw(left, right)
    const isSounding = levels.active || levels.left > RESTING_PERCENT || levels.right > RESTING_PERCENT
    const goesOn = isSounding || isRaised(left) || isRaised(right)
    lastTime = goesOn ? time : 0
    pendingFrame = goesOn ? requestAnimationFrame(step) : 0
  }
  return {
    wake() {
      if (!pendingFrame) pendingFrame = requestAnimationFrame(step)
    },
    stop() {
      cancelAnimationFrame(pendingFrame)
      pendingFrame = 0
      lastTime = 0
    },
  }
}

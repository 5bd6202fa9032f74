/** Gains lie on lines between points at this distance. */
export const GAIN_STEP_SECONDS = 0.01

/** Short fades cross pieces of one sound over, so the last step is exactly that before the end. */
export function nextGainTime(time: number, end: number): number {
  const next = time + GAIN_STEP_SECONDS
  const lastStep = end - GAIN_STEP_SECONDS
  if (time < lastStep) return Math.min(next, lastStep)
  return time < end ? end : next
}

/** Sets a value that changes over time ahead of the sound, as straight lines between points. */
export class PlannedParam {
  private last: { time: number; value: number } | null = null
  private isLevel = false

  constructor(readonly param: AudioParam) {}

  /** Points come in order of time; a second one at the same time is a jump. */
  addPoint(time: number, value: number): void {
    if (!this.last || time === this.last.time) this.param.setValueAtTime(value, time)
    else if (value === this.last.value) this.isLevel = true
    else {
      if (this.isLevel) this.param.setValueAtTime(this.last.value, this.last.time)
      this.param.linearRampToValueAtTime(value, time)
      this.isLevel = false
    }
    this.last = { time, value }
  }

  /** Forgets what is planned from now on; the next point is reached smoothly. */
  restart(now: number): void {
    const { value } = this.param
    this.param.cancelScheduledValues(now)
    this.param.setValueAtTime(value, now)
    this.last = { time: now, value }
    this.isLevel = false
  }
}

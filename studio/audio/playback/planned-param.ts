/** Sets a value that changes over time ahead of the sound, as straight lines between points. */
export class PlannedParam {
  private last: { time: number; value: number } | null = null
  private isLevel = false

  constructor(readonly param: AudioParam) {}

  /** Points come in order of time. */
  addPoint(time: number, value: number): void {
    if (!this.last) this.param.setValueAtTime(value, time)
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

const TOLERATED_LOSSES = 1

/** Switches custom shaders off after the graphics device was lost twice. */
class DeviceLossBreaker {
  private losses = 0

  get tripped(): boolean {
    return this.losses > TOLERATED_LOSSES
  }

  recordLoss(): void {
    this.losses++
  }

  reset(): void {
    this.losses = 0
  }
}

/** One a page or worker. */
export const deviceLossBreaker = new DeviceLossBreaker()

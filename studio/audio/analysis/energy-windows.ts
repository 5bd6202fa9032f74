/** Adds up the energy of a sound that comes piece by piece, in windows of so many frames. */
export class EnergyWindows {
  /** Of all channels together; the last window may be shorter. */
  readonly energies: number[] = []
  private lastFrames: number

  constructor(private readonly size: number) {
    this.lastFrames = size
  }

  push(channels: readonly Float32Array[]): void {
    const length = channels[0]?.length ?? 0
    for (let start = 0; start < length; ) {
      if (this.lastFrames === this.size) {
        this.energies.push(0)
        this.lastFrames = 0
      }
      const end = Math.min(length, start + this.size - this.lastFrames)
      let energy = 0
      for (const samples of channels) for (let at = start; at < end; at++) energy += samples[at]! ** 2
      this.energies[this.energies.length - 1]! += energy
      this.lastFrames += end - start
      start = end
    }
  }

  framesOf(window: number): number {
    return window === this.energies.length - 1 ? this.lastFrames : this.size
  }
}

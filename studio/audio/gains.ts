const SILENT_VOLUME_DB = -60
const SMALLEST_AMPLITUDE = 1e-10
/** The level that the lowest mark of a meter stands for; full scale is its highest. */
const METER_FLOOR_DB = -60

export function decibelsToGain(db: number): number {
  return 10 ** (db / 20)
}

/** −200 dB for silence. */
export function gainToDecibels(amplitude: number): number {
  return 20 * Math.log10(Math.max(amplitude, SMALLEST_AMPLITUDE))
}

/** 0 to 100 on the scale of the meters. */
export function meterPercent(amplitude: number): number {
  return Math.max(0, Math.min(100, 100 * (1 - gainToDecibels(amplitude) / METER_FLOOR_DB)))
}

/** The linear gain of a clip's or track's volume, whose fader is shut at its lowest mark. */
export function volumeGain(db: number): number {
  return db <= SILENT_VOLUME_DB ? 0 : decibelsToGain(db)
}

/** Balance from −1 (left) to 1 (right) with each side's own gain; both sides are at unity in the centre. */
export function stereoGains(pan: number, leftDb: number, rightDb: number): [left: number, right: number] {
  const left = Math.max(0, Math.min(1, 1 - pan))
  const right = Math.max(0, Math.min(1, 1 + pan))
  return [left * decibelsToGain(leftDb), right * decibelsToGain(rightDb)]
}

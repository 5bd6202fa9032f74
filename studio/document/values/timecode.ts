/** `frames` counts within the second. Hours run on past 24. */
export interface Timecode {
  hours: number
  minutes: number
  seconds: number
  frames: number
  dropFrame: boolean
}

/** The NTSC rates, whose timecode leaves out numbers to keep up with the clock. */
const DROP_FRAME_RATES = [
  { fps: 30_000 / 1001, nominalFps: 30, dropFrames: 2 },
  { fps: 60_000 / 1001, nominalFps: 60, dropFrames: 4 },
]
const RATE_TOLERANCE = 0.005

/** Drop-frame at 29.97 and 59.94. Throws for a rate that is none. */
export function formatTimecode(frame: number, fps: number): Timecode {
  if (!(fps > 0 && Number.isFinite(fps))) throw new RangeError(`${fps} is no frame rate.`)
  const count = Math.max(0, Math.floor(frame) || 0)
  const drop = DROP_FRAME_RATES.find((rate) => Math.abs(rate.fps - fps) < RATE_TOLERANCE)
  if (!drop) return splitFrames(count, Math.max(1, Math.round(fps)), false)
  const { nominalFps, dropFrames } = drop
  const framesPerMinute = nominalFps * 60 - dropFrames
  const framesPerTenMinutes = nominalFps * 600 - 9 * dropFrames
  const tens = Math.floor(count / framesPerTenMinutes)
  const rest = count % framesPerTenMinutes
  const minutes = Math.floor(Math.max(0, rest - dropFrames) / framesPerMinute)
  return splitFrames(count + dropFrames * (9 * tens + minutes), nominalFps, true)
}

/** All of it: 00:01:12:05, with a semicolon for drop-frame. */
export function timecodeText(frame: number, fps: number): string {
  const { hours, minutes, seconds, frames, dropFrame } = formatTimecode(frame, fps)
  return `${[hours, minutes, seconds].map(twoDigits).join(':')}${dropFrame ? ';' : ':'}${twoDigits(frames)}`
}

/** 1:15, or 12.3s with a step below 1. */
export function formatDurationText(seconds: number, step = 1): string {
  const length = Math.max(0, seconds || 0)
  const showsTenths = step < 1
  const rounded = showsTenths ? Math.round(length * 10) / 10 : Math.floor(length)
  if (showsTenths && rounded < 60) return `${rounded}s`
  const hours = Math.floor(rounded / 3600)
  const minutes = Math.floor((rounded % 3600) / 60)
  const rest = Math.round((rounded % 60) * 10) / 10
  const restText = Number.isInteger(rest) ? twoDigits(rest) : rest.toFixed(1).padStart(4, '0')
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${restText}` : `${minutes}:${restText}`
}

/** The length of a trimmed clip: 00:01:12, with hours where it has any. */
export function formatFrameDuration(frames: number, fps: number): string {
  const { hours, minutes, seconds, frames: rest } = formatTimecode(frames, fps)
  const parts = hours > 0 ? [hours, minutes, seconds, rest] : [minutes, seconds, rest]
  return parts.map(twoDigits).join(':')
}

/** How far an edge or a clip has moved, with its sign. */
export function formatFrameDelta(frames: number, fps: number): string {
  const sign = frames > 0 ? '+' : frames < 0 ? '-' : ''
  return `${sign}${formatFrameDuration(Math.abs(frames), fps)}`
}

function splitFrames(count: number, rate: number, dropFrame: boolean): Timecode {
  return {
    hours: Math.floor(count / (rate * 3600)),
    minutes: Math.floor(count / (rate * 60)) % 60,
    seconds: Math.floor(count / rate) % 60,
    frames: count % rate,
    dropFrame,
  }
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}

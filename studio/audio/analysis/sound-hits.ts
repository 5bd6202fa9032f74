import { PlayedLoudness } from '../loudness/loudness-meter'
import { EnergyWindows } from './energy-windows'
import { mixDown, powerToLevel } from './sound-frames'

/** Seconds. */
interface SoundHit {
  onsetSeconds: number
  peakSeconds: number
}

export interface SourceStretch {
  startSeconds: number
  endSeconds: number
}

/** When a sound strikes and when it is loudest, and how loud it is. */
export interface SoundMeasure {
  /** Seconds of the whole source; null in silence. */
  onsetSeconds: number | null
  peakSeconds: number | null
  /** Where the strike is heard, from its rise to the end of its decay. */
  heard: SourceStretch | null
  momentaryLufs: number | null
  integratedLufs: number | null
}

const HOP_SECONDS = 0.005
const SMOOTHED_HOPS = 5
const SILENT_PEAK_DB = -65
/** The first moment within this of the loudest one is the hit. */
const HIT_RANGE_DB = 6
const REACH_HOPS = 6
/** The sound before an onset lies so far below it, or dips in between. */
const ONSET_DROP_DB = 15
const DIP_DROP_DB = 9
const DIP_RISE_DB = 3
const MOMENTARY_SECONDS = 0.4
/** A sound is over when it stays so far below its peak. */
const DECAY_DB = 45
const LOWEST_HEARD_DB = -70
const PAUSE_SECONDS = 0.25
const DECAY_ROOM_SECONDS = 0.05

/** Hears when a sound strikes and how loud it plays, piece by piece from a second of its source on. */
export class HitMeter {
  private readonly levels: LevelTrace
  private readonly loudness: PlayedLoudness

  constructor(
    private readonly sampleRate: number,
    channelCount: number,
    private readonly startSeconds = 0,
  ) {
    this.levels = new LevelTrace(sampleRate)
    this.loudness = new PlayedLoudness(sampleRate, channelCount)
  }

  push(channels: readonly Float32Array[]): void {
    this.levels.push(channels)
    this.loudness.push(channels)
  }

  finish(): SoundMeasure {
    const { startSeconds } = this
    const hit = this.levels.findHit()
    const { maxMomentaryLufs, integratedLufs, durationSeconds } = this.loudness.summary()
    const heard = hit && this.levels.soundAround(hit)
    return {
      onsetSeconds: hit && startSeconds + hit.onsetSeconds,
      peakSeconds: hit && startSeconds + hit.peakSeconds,
      heard: heard && {
        startSeconds: startSeconds + heard.startSeconds,
        endSeconds: startSeconds + Math.min(durationSeconds, heard.endSeconds),
      },
      momentaryLufs: maxMomentaryLufs ?? this.shortLoudness(durationSeconds),
      integratedLufs,
    }
  }

  /** Of a sound that is over before the meter has its first value. */
  private shortLoudness(seconds: number): number | null {
    const missing = Math.ceil(MOMENTARY_SECONDS * this.sampleRate) - Math.round(seconds * this.sampleRate)
    if (missing <= 0) return null
    const silence = new Float32Array(missing)
    this.loudness.push([silence])
    return this.loudness.summary().maxMomentaryLufs
  }
}

/** How loud a sound is each 5 ms; it comes piece by piece. */
export class LevelTrace {
  private readonly hop: number
  private readonly windows: EnergyWindows

  constructor(private readonly sampleRate: number) {
    this.hop = Math.max(1, Math.round(HOP_SECONDS * sampleRate))
    this.windows = new EnergyWindows(this.hop)
  }

  push(channels: readonly Float32Array[]): void {
    this.windows.push([mixDown(channels)])
  }

  /** Null in silence. */
  findHit(): SoundHit | null {
    const levels = this.levels()
    const smoothed = levels.map((_, index) => {
      const reach = (SMOOTHED_HOPS - 1) / 2
      const near = levels.slice(Math.max(0, index - reach), index + reach + 1)
      return near.reduce((sum, level) => sum + level, 0) / near.length
    })
    const peakLevel = smoothed.reduce((most, level) => Math.max(most, level), Number.NEGATIVE_INFINITY)
    if (peakLevel <= SILENT_PEAK_DB) return null
    const peak = smoothed.indexOf(peakLevel)
    let hit = smoothed.findIndex((level) => level >= peakLevel - HIT_RANGE_DB)
    while (hit < peak && smoothed[hit + 1]! >= smoothed[hit]!) hit++

    let strongest = hit
    for (let at = Math.max(0, hit - REACH_HOPS); at <= Math.min(levels.length - 1, hit + REACH_HOPS); at++) {
      if (levels[at]! > levels[strongest]!) strongest = at
    }
    const top = levels[strongest]!
    let onset = strongest
    while (onset > 0) {
      const before = levels[onset - 1]!
      const isDip = before < top - DIP_DROP_DB && (levels[onset - 2] ?? before) > before + DIP_RISE_DB
      if (before < top - ONSET_DROP_DB || isDip) break
      onset--
    }
    const toSeconds = (index: number) => Math.round(this.secondsAt(index) * 10_000) / 10_000
    return { onsetSeconds: toSeconds(onset), peakSeconds: toSeconds(peak) }
  }

  /** The stretch around a hit in which it is heard, from its rise to the end of its decay. */
  soundAround({ onsetSeconds, peakSeconds }: SoundHit): SourceStretch {
    const levels = this.levels()
    const toIndex = (seconds: number) =>
      Math.min(levels.length - 1, Math.round((seconds * this.sampleRate) / this.hop))
    const peak = toIndex(peakSeconds)
    const threshold = Math.max(LOWEST_HEARD_DB, levels[peak]! - DECAY_DB)
    const pause = Math.round(PAUSE_SECONDS / HOP_SECONDS)
    const edgeFrom = (start: number, step: 1 | -1) => {
      let edge = start
      for (let at = start; at >= 0 && at < levels.length && Math.abs(at - edge) <= pause; at += step) {
        if (levels[at]! >= threshold) edge = at
      }
      return edge
    }
    return {
      startSeconds: this.secondsAt(edgeFrom(toIndex(onsetSeconds), -1)),
      endSeconds: this.secondsAt(edgeFrom(peak, 1) + 2) + DECAY_ROOM_SECONDS,
    }
  }

  /** Each value covers two hops. */
  private levels(): number[] {
    const { energies } = this.windows
    return energies.map((energy, hop) => {
      const isLast = hop === energies.length - 1
      const frames = this.windows.framesOf(hop) + (isLast ? 0 : this.windows.framesOf(hop + 1))
      return powerToLevel((energy + (energies[hop + 1] ?? 0)) / frames)
    })
  }

  private secondsAt(hop: number): number {
    return (hop * this.hop) / this.sampleRate
  }
}
